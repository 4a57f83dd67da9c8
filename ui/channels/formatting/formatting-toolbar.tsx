import { IconButton, useRoving } from "@core";
import { Fragment, type MouseEvent, useState } from "react";
import { FORMAT_BUTTON_GROUPS, FORMAT_BUTTONS } from "./format-buttons";
import { shortcutHint, spokenShortcut } from "./format-shortcuts";
import type { FormatKind, TextFormat } from "./format-text";
import "./formatting.css";

/** A press that leaves the focus, and with it the selection, in the text box. */
export const keepFocus = (event: MouseEvent) => event.preventDefault();

export interface FormattingToolbarProps {
  id: string;
  pressed: ReadonlySet<FormatKind>;
  disabled: boolean;
  onApply: (kind: TextFormat) => void;
  onLink: () => void;
}

export function FormattingToolbar({ id, pressed, disabled, onApply, onLink }: FormattingToolbarProps) {
  const [stop, setStop] = useState<FormatKind>("bold");
  const roving = useRoving<FormatKind>({
    values: FORMAT_BUTTONS.map(({ kind }) => kind),
    disabled: FORMAT_BUTTONS.map(() => disabled),
    current: stop,
    onMove: setStop,
  });
  return (
    <div id={id} role="toolbar" aria-label="Formatting" aria-orientation="horizontal" className="format-bar">
      {FORMAT_BUTTON_GROUPS.map((group, at) => (
        <Fragment key={group[0]?.kind}>
          {at > 0 && <span className="sep" />}
          {group.map(({ kind, label, icon, keys }) => (
            <IconButton
              key={kind}
              icon={icon}
              label={label}
              tooltip={`${label} (${shortcutHint(keys)})`}
              aria-keyshortcuts={spokenShortcut(keys)}
              aria-pressed={kind === "link" ? undefined : pressed.has(kind)}
              disabled={disabled}
              onMouseDown={keepFocus}
              onFocus={() => setStop(kind)}
              onClick={() => (kind === "link" ? onLink() : onApply(kind))}
              {...roving(kind)}
            />
          ))}
        </Fragment>
      ))}
    </div>
  );
}
