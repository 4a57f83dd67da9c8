/*
 * Chooses between a message about the folder and the session view, and gives that view its texts
 * and its way to start. The phase comes from the entry's controller and the folder from the root
 * handle. The two are compared only while the session is idle; once it has begun, it stays on
 * screen whatever becomes of the binding. The intro also holds the trust question, whose answer is
 * stored by root id and so holds for later panes of that folder.
 */
import { EmptyState, StateLabel, writeOn } from "@core";
import { SlidersHorizontal, Terminal } from "lucide-react";
import { useState } from "react";
import { CodeFolderStateCard } from "../files/code-folder-state-card";
import { markTrustAsked, wasTrustAsked } from "../folder/code-root";
import type { CodeRootHandle } from "../folder/use-code-root";
import { type CodeRootMode, codeRootModeOf, TRUST_MODE_TEXTS } from "../session/root-modes";
import { type CodeSessionEntry, titleCodeSession } from "../session/session-list";
import { useCodeSessionState } from "../session/use-code-sessions";
import { CodeSessionView } from "./code-session-view";
import { CodeTrustCard } from "./code-trust-card";

const MODE_CHIP_LABELS: Record<CodeRootMode, string> = {
  untrusted: "Your Claude settings",
  trusted: "Repo Claude setup",
  isolated: "Isolated",
};

const NO_FLAGS = { isolated: false, trusted: false };

export interface CodeSessionPaneProps {
  /** Of a project or a channel. */
  projectId: string;
  entry: CodeSessionEntry;
  root: CodeRootHandle;
}

/** One session of a project in the new look. Another session needs another pane. */
export function CodeSessionPane({ projectId, entry, root }: CodeSessionPaneProps) {
  const { ctl, key, rootId } = entry;
  const { phase, mode, label: startedIn } = useCodeSessionState(ctl);
  const folder = root.state;
  // A session belongs to the folder it was made for. An entry for "root" does not match a ready
  // folder "other", and the pane then offers no text box.
  const isBoundHere = folder.kind === "ready" && folder.rootId === rootId;

  if (phase === "idle" && !isBoundHere) {
    if (folder.kind === "ready")
      return (
        <EmptyState icon={Terminal}>
          The project folder changed. Start a new Claude Code session for {folder.label}.
        </EmptyState>
      );
    // Loading and error are passed on as they are; the kinds left, none and off, both become
    // "no-binding".
    return (
      <CodeFolderStateCard
        state={folder.kind === "error" || folder.kind === "loading" ? folder : { kind: "no-binding" }}
        onPick={() => void root.pick()}
        onRetry={() => void root.reload()}
      />
    );
  }

  // The mode reported by the session goes first, because the folder's flags may have changed since
  // it started. They decide only while it reports none.
  const shownMode = mode ?? codeRootModeOf(folder.kind === "ready" ? folder : NO_FLAGS);
  const label = folder.kind === "ready" ? folder.label : startedIn;
  // The title is set without waiting for the start, so the entry has its name while the session is
  // still starting.
  const start = (text: string) => {
    titleCodeSession(key, text);
    return ctl.start(projectId, rootId, text);
  };
  return (
    <CodeSessionView
      place={`${rootId}/${key}`}
      ctl={ctl}
      onStart={start}
      intro={
        <>
          <EmptyState icon={Terminal} title={`Claude Code in ${label}`}>
            Every file edit and every command waits for your Approve or Deny. The transcript stays on this computer and
            is lost when QOR closes.
          </EmptyState>
          <TrustQuestion key={rootId} rootId={rootId} label={label} root={root} />
        </>
      }
      first={{
        label: "First message for a new session",
        placeholder: `Ask Claude Code to change something in ${label}…`,
        button: "Start",
      }}
      livePlaceholder="Reply to Claude Code…"
      ended="This session has ended. Start a new Claude Code session from the project."
      mode={
        <StateLabel icon={SlidersHorizontal} title={TRUST_MODE_TEXTS[shownMode].line} data-testid="code-mode">
          {MODE_CHIP_LABELS[shownMode]}
        </StateLabel>
      }
    />
  );
}

/** Once for a folder that loads neither its own settings nor none. */
function TrustQuestion({ rootId, label, root }: { rootId: string; label: string; root: CodeRootHandle }) {
  // Read from storage once per mount. The key by root id, set where this is rendered, makes
  // another folder read its own answer.
  const [isAsked, setAsked] = useState(() => wasTrustAsked(rootId));
  const [busy, setBusy] = useState(false);
  const [note, setNote] = useState<string | null>(null);
  const { state, setFlag } = root;
  const isOpen = !isAsked && state.kind === "ready" && !state.trusted && !state.isolated;
  // The stored mark serves later panes, and the state closes this card at once, since a write to
  // storage alone causes no render.
  const settle = () => {
    writeOn(document.activeElement);
    markTrustAsked(rootId);
    setAsked(true);
  };
  // Only null counts as success. With a failure text nothing is marked, so the card stays and the
  // user can try again or decline.
  const trust = async () => {
    setBusy(true);
    setNote(null);
    const failure = await setFlag("trusted", true);
    setBusy(false);
    setNote(failure);
    if (!failure) settle();
  };
  // The note stands outside the card's condition, so it does not depend on the card being open.
  return (
    <>
      {isOpen && <CodeTrustCard label={label} busy={busy} onKeep={settle} onTrust={() => void trust()} />}
      {note && (
        <p className="code-trust-note" role="status">
          {note}
        </p>
      )}
    </>
  );
}
