/*
 * Shows which mode the running session has and which one the next will get, and lets somebody
 * switch a folder's two flags. A click sends the opposite of the flag to the host, puts the
 * outcome in a notice and tells the caller. The flags are props and are not changed here, so the
 * buttons turn round only when the caller passes new ones.
 */
import { Button, bridge, StateLabel } from "@core";
import { SlidersHorizontal } from "lucide-react";
import { useState } from "react";
import { answerOf } from "../folder/code-root";
import { codeErrorText } from "../session/code-error-text";
import {
  type CodeRootFlags,
  type CodeRootMode,
  codeRootModeOf,
  MODE_CHANGE_NOTE,
  TRUST_MODE_TEXTS,
} from "../session/root-modes";

export interface CodeModeBarProps {
  projectId: string;
  rootId: string;
  flags: CodeRootFlags;
  /** That of the session that runs. */
  sessionMode: CodeRootMode | null;
  /** An action has ended, whether it changed something or not. */
  onChanged: () => void;
}

/**
 * The same chip serves both modes; the prefix alone tells them apart. The longer line about the
 * mode is its tooltip.
 */
const CodeModeChip = ({ mode, prefix }: { mode: CodeRootMode; prefix: "session" | "next" }) => (
  <StateLabel icon={SlidersHorizontal} title={TRUST_MODE_TEXTS[mode].line}>
    {prefix === "session" ? "This session" : "Next session"}: {TRUST_MODE_TEXTS[mode].label}
  </StateLabel>
);

/** What of a folder's own settings its sessions load, and the way to change that. */
export function CodeModeBar({ projectId, rootId, flags, sessionMode, onChanged }: CodeModeBarProps) {
  const [busy, setBusy] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  // Worked out from the folder's flags, not from the running session, so the two chips can differ
  // after a change.
  const next = codeRootModeOf(flags);

  // `done` is chosen by the button from the flags as they were at the click: with `trusted` set,
  // the call sends false and the text is "Trust revoked."
  const change = async (flag: keyof CodeRootFlags, done: string) => {
    // One action at a time, for both buttons together, as they share `busy`.
    if (busy) return;
    setBusy(true);
    setNotice(null);
    const set = flag === "trusted" ? bridge()?.codeRootTrust : bridge()?.codeRootIsolation;
    // Without a bridge or without this method, `set` is undefined and no call is made. That case
    // then counts as a failure below.
    const answer = await answerOf<{ ok: true } | { ok: false; code: string }>(set?.(projectId, rootId, !flags[flag]));
    // There are three outcomes: success shows the prepared text, a refusal the text for its code,
    // and no usable answer the text for null.
    setNotice(answer?.ok ? done : codeErrorText(answer?.ok === false ? answer.code : null));
    setBusy(false);
    // Runs after a failure too, so the caller can read again what the flags really are.
    onChanged();
  };

  return (
    <div className="code-mode-bar">
      <div className="acts">
        {sessionMode && <CodeModeChip mode={sessionMode} prefix="session" />}
        <CodeModeChip mode={next} prefix="next" />
        <span className="grow" />
        <Button
          small
          disabled={busy}
          onClick={() => void change("trusted", flags.trusted ? "Trust revoked." : "Trust granted.")}
        >
          {flags.trusted ? "Revoke trust" : "Request trust"}
        </Button>
        <Button
          small
          disabled={busy}
          onClick={() =>
            void change("isolated", flags.isolated ? "Isolated mode turned off." : "Isolated mode turned on.")
          }
        >
          {flags.isolated ? "Turn Isolated off" : "Turn Isolated on"}
        </Button>
      </div>
      <p className="meta">
        {TRUST_MODE_TEXTS[next].line} {MODE_CHANGE_NOTE}
      </p>
      {notice && <p role="status">{notice}</p>}
    </div>
  );
}
