import {
  type AgentConfig,
  bridge,
  listAppRailItems,
  OPEN_APP_EVENT,
  recordOf,
  takePendingApp,
  textOf,
  windowStore,
} from "@core";
import { useEffect, useRef } from "react";
import type { Skin } from "../../../channels";
import {
  AGENT_LINK_EVENT,
  type AgentConversationLink,
  followAgentLink,
  parseAgentLink,
  readAgentLink,
} from "./agent-link";
import { readChannelRequest, takeChannelLink } from "./channel-link";
import { isChannel } from "./channel-lists";
import type { ChannelLists } from "./use-channel-lists";
import type { ShellSelection } from "./use-shell-selection";
import { useWindowEvents } from "./use-window-events";

const PENDING_TASK = "qor:pendingCwlTask";
const PENDING_TASK_FLAG = "qor:pendingCwlNav";
const PENDING_ACTIVITY = "qor:pendingActivity";

interface HandOffs {
  shell: ShellSelection;
  agents: readonly AgentConfig[];
  ossen: AgentConfig;
  lists: ChannelLists;
  skin: Skin;
}

/** Opens what other screens and the host ask for: by an event while the shell is there, by the window's store before. */
export function useShellHandOffs({ shell, agents, ossen, lists, skin }: HandOffs) {
  const { openTask, openAgentAt } = shell;
  const isNew = skin === "new";
  const openApp = (appId: string | null | undefined) => {
    if (listAppRailItems().some((item) => item.appId === appId)) shell.openViewAlone(`app:${appId}`);
  };
  const openActivity = () => {
    windowStore.set(PENDING_ACTIVITY, null);
    shell.openHome();
    shell.openActivity();
  };
  const followLink = (link: AgentConversationLink) =>
    followAgentLink(link, {
      agents,
      openAgentAt,
      openOssenAt(id) {
        if (!isNew) return openAgentAt(ossen, id);
        // Home shows Ossen only until the agent is known that the user talked to last.
        shell.openOssen();
        shell.openOssenSession(id, "");
      },
    });

  useWindowEvents({
    "qor:select-channel": (detail) => {
      const link = readChannelRequest(detail);
      if (!link) return;
      // A task room that was just made is in no list yet.
      if (!lists.channels.rows?.some(({ slug }) => slug === link.slug)) lists.channels.reload();
      void shell.openChannelBySlug(link.slug, link);
    },
    "qor:channel-left": (detail) => {
      shell.closeChannel(textOf(recordOf(detail)["slug"]) ?? "");
      lists.channels.reload();
    },
    "qor:channel-joined": (detail) => {
      lists.channels.reload();
      const slug = textOf(recordOf(detail)["slug"]);
      const { view, activity, channel } = shell.selection;
      // Whoever has gone on before the engine answered stays there, maybe writing.
      const isShown = view === "channels" && !activity && channel?.channel.slug === slug;
      if (slug && isShown) void shell.openChannelBySlug(slug);
    },
    "qor:open-dm": (detail) => {
      const { dm } = recordOf(detail);
      if (!isChannel(dm)) return;
      lists.dms.add(dm);
      shell.openChannel(dm);
    },
    [OPEN_APP_EVENT]: (detail) => {
      takePendingApp();
      openApp(textOf(recordOf(detail)["appId"]));
    },
    "qor:open-activity": openActivity,
    [AGENT_LINK_EVENT]: (detail) => followLink(parseAgentLink(detail)),
  });

  const latest = useRef(followLink);
  latest.current = followLink;

  useEffect(() => {
    const qor = bridge();
    const subscriptions = [
      // The classic look has its boards in the console, where the host's links lead by themselves.
      isNew ? qor?.onNavigateCrewlineTask?.(openTask) : undefined,
      qor?.onNavigateAgentConversation?.((link) => latest.current(link)),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe?.();
    };
  }, [isNew, openTask]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the shell appears
  useEffect(() => {
    const link = takeChannelLink();
    if (link) void shell.openChannelBySlug(link.slug, link);
    openApp(takePendingApp());
    if (isNew && windowStore.get(PENDING_TASK_FLAG)) {
      windowStore.set(PENDING_TASK_FLAG, null);
      openTask(windowStore.get(PENDING_TASK) ?? "");
    }
    if (windowStore.get(PENDING_ACTIVITY)) openActivity();
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a link may wait for an agent that is listed only now
  useEffect(() => {
    const link = readAgentLink();
    if (link.slug) followLink(link);
  }, [agents]);
}
