import { focusSoon } from "@core";
import { useEffect, useState } from "react";
import type { Artifact } from "../../agents";
import { useStableCallback } from "../list";
import type { AgentSession } from "../realtime";
import { useSearchPaneRequest } from "../search";
import { sidePaneKey, useSidePaneStack, useSplitPaneLayout } from "../side-panes";
import type { ChannelTabKey } from "../top-bar";

export interface PaneRowOptions {
  slug: string;
  isNew: boolean;
  isMember: boolean;
  tab: ChannelTabKey;
  deletedIds: ReadonlySet<string>;
}

/** As `view.css` has it: in less room an artifact or a session's details hide the thread. */
const ROOM_FOR_BOTH = 1300;

/** What stands beside a channel's tab: a thread, a search, people, or the details of what an agent made or does. */
export function usePaneRow({ slug, isNew, isMember, tab, deletedIds }: PaneRowOptions) {
  const panes = useSidePaneStack(isNew);
  const isThreadGone = deletedIds.has(panes.thread?.id ?? "");
  const closePane = panes.close;
  useEffect(() => {
    if (isThreadGone) closePane("thread");
  }, [isThreadGone, closePane]);

  const [artifact, setArtifact] = useState<Artifact | null>(null);
  /** As it was when its details were opened. */
  const [openedSession, setSession] = useState<AgentSession | null>(null);
  const session = isMember ? openedSession : null;
  const closeDetails = useStableCallback(() => {
    setArtifact(null);
    setSession(null);
  });
  // Members, a profile or a search that is opened now would not show beside it.
  useEffect(() => {
    if (panes.top && panes.top.kind !== "thread") closeDetails();
  }, [panes.top, closeDetails]);

  const showsThread = panes.thread !== undefined && tab === "messages";
  const isTopHidden = panes.top?.kind === "thread" && !showsThread;
  const detailKey = artifact ? "artifact" : session && `session:${session.id}`;
  const layout = useSplitPaneLayout(isNew, detailKey ?? (isTopHidden ? null : sidePaneKey(panes.top)));
  useSearchPaneRequest(slug, isNew, (query, all) => {
    panes.open({ kind: "search", query, all: all || !isMember });
    // The search that asks for it gives the focus back to what had it before.
    focusSoon(() => layout.rowRef.current?.querySelector<HTMLElement>(".thread-panel:not(:focus-within)"));
  });
  /** In a small window a pane stands in the place of the tab. */
  const coversTab = layout.mode === "replace";

  return {
    panes,
    layout,
    showsThread,
    artifact,
    openArtifact: setArtifact,
    closeArtifact: () => setArtifact(null),
    session,
    openSession: setSession,
    closeSession: () => setSession(null),
    /** A thread that is opened now is what its reader wants to see. */
    uncoverThread() {
      if ((layout.rowRef.current?.clientWidth ?? 0) < ROOM_FOR_BOTH) closeDetails();
    },
    /** Makes room for another tab, or for the list of messages. */
    uncoverTab() {
      if (!coversTab) return;
      closeDetails();
      // A thread belongs to the messages and waits there.
      if (panes.top?.kind !== "thread") panes.close();
    },
    closeCovering() {
      if (coversTab) panes.close();
    },
  };
}
