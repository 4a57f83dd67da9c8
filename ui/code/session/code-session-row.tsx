/*
 * Draws one session of the list as a row with its title, a label for its status and, where it may
 * be removed, a button for that. The status comes from the entry's controller through a hook;
 * opening and removing are left to the caller.
 */
import { IconButton, Row, StateLabel } from "@core";
import { Terminal, X } from "lucide-react";
import type { CodeSessionEntry } from "./session-list";
import { CODE_SESSION_STATUS_LABELS, CODE_SESSION_STATUS_TONES } from "./session-status";
import { useCodeSessionStatus } from "./use-code-sessions";

export interface CodeSessionRowProps {
  entry: CodeSessionEntry;
  active: boolean;
  onOpen: () => void;
  onRemove: () => void;
}

export function CodeSessionRow({ entry, active, onOpen, onRemove }: CodeSessionRowProps) {
  const { title, ctl } = entry;
  const status = useCodeSessionStatus(ctl);
  // Undefined for "new" and "ready", so those rows show no label. "plain", as for "ended", shows
  // one without a tone.
  const tone = CODE_SESSION_STATUS_TONES[status];
  return (
    <Row
      icon={Terminal}
      label={title}
      title={`Claude Code: ${title}`}
      active={active}
      data-testid="code-session-row"
      trailing={
        tone && <StateLabel tone={tone === "plain" ? undefined : tone}>{CODE_SESSION_STATUS_LABELS[status]}</StateLabel>
      }
      actions={
        // One that runs has to be ended first.
        (status === "new" || status === "ended") && (
          <IconButton icon={X} tooltip="Remove from the list" label={`Remove session ${title}`} onClick={onRemove} />
        )
      }
      onClick={onOpen}
    />
  );
}
