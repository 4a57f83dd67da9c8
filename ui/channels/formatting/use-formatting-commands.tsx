import { isComposingKeyEvent, localStore } from "@core";
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { AddLinkDialog } from "./add-link-dialog";
import { commitEdit } from "./commit-edit";
import { formatKindForShortcut } from "./format-shortcuts";
import { activeFormats, applyFormat, type FormatKind, type TextFormat } from "./format-text";
import { buildMarkdownLink } from "./link";
import type { TextEdit } from "./text-edit";

export const FORMAT_BAR_KEY = "qor.composer.formatBar";

const NONE: ReadonlySet<FormatKind> = new Set();

export interface FormattingOptions {
  box: RefObject<HTMLTextAreaElement | null>;
  /** What stands in it. */
  text: string;
  /** Changes the text of a box that cannot be typed into. */
  setText: (edit: TextEdit) => void;
  composing: RefObject<boolean>;
  enabled: boolean;
  disabled: boolean;
}

export interface FormattingCommands {
  showBar: boolean;
  setShowBar: (show: boolean) => void;
  /** The formats that the selection has. */
  pressed: ReadonlySet<FormatKind>;
  apply: (kind: TextFormat) => void;
  openLink: () => void;
  /** True when the keys were those of a format. */
  onShortcut: (event: KeyboardEvent) => boolean;
  linkDialog: ReactNode;
  commit: (edit: TextEdit) => void;
  current: () => TextEdit | null;
}

const isSame = (a: ReadonlySet<FormatKind>, b: ReadonlySet<FormatKind>) =>
  a.size === b.size && [...a].every((kind) => b.has(kind));

/** Formats of a message that is written as plain text. */
export function useFormattingCommands(options: FormattingOptions): FormattingCommands {
  const { box, text, setText, composing, enabled, disabled } = options;
  const [showBar, setBar] = useState(() => localStore.get(FORMAT_BAR_KEY) !== "off");
  const [pressed, setPressed] = useState(NONE);
  const shown = useRef(NONE);
  const [linked, setLinked] = useState<TextEdit | null>(null);

  const current = (): TextEdit | null =>
    box.current && { value: box.current.value, start: box.current.selectionStart, end: box.current.selectionEnd };

  const showPressed = () => {
    const edit = current();
    if (!edit) return;
    const active = activeFormats(edit);
    // React gives up on a window that hangs when each of many waiting keys leaves it a change, and loses one of them.
    if (isSame(shown.current, active)) return;
    shown.current = active;
    setPressed(active);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a text that was not typed moves the caret without an event
  useEffect(() => {
    if (!enabled || !showBar) return;
    const refresh = () => {
      if (document.activeElement === box.current) showPressed();
    };
    refresh();
    document.addEventListener("selectionchange", refresh);
    return () => document.removeEventListener("selectionchange", refresh);
  }, [enabled, showBar, box, text]);

  const commit = (edit: TextEdit) => {
    if (!box.current) return;
    commitEdit(box.current, edit, (unwritten) => flushSync(() => setText(unwritten)));
    if (enabled) showPressed();
  };

  const refuses = () => !enabled || disabled || isComposingKeyEvent({}, composing);

  const apply = (kind: TextFormat) => {
    const edit = current();
    if (edit && !refuses()) commit(applyFormat(edit, kind));
  };
  const openLink = () => {
    if (!refuses()) setLinked(current());
  };

  const onShortcut = (event: KeyboardEvent) => {
    if (!enabled || isComposingKeyEvent(event.nativeEvent, composing)) return false;
    const kind = formatKindForShortcut(event.nativeEvent);
    if (!kind) return false;
    event.preventDefault();
    if (kind === "link") openLink();
    else apply(kind);
    return true;
  };

  const saveLink = (label: string, url: string) => {
    // First the dialog goes, which keeps the box from being focused.
    flushSync(() => setLinked(null));
    const now = current();
    const edit = now && linked && buildMarkdownLink({ ...now, start: linked.start, end: linked.end }, label, url);
    if (edit) commit(edit);
  };

  return {
    showBar,
    setShowBar: (show) => {
      setBar(show);
      localStore.set(FORMAT_BAR_KEY, show ? "on" : "off");
    },
    pressed: enabled ? pressed : NONE,
    apply,
    openLink,
    onShortcut,
    linkDialog: linked && (
      <AddLinkDialog
        initialText={linked.value.slice(linked.start, linked.end)}
        onSave={saveLink}
        onClose={() => setLinked(null)}
      />
    ),
    commit,
    current,
  };
}
