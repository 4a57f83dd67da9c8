import { useIsShown, useWrites } from "@core";
import { useLayoutEffect, useRef, useState } from "react";
import { catchUp, type SavedText, saveText, settle, type TextKeeper, type Writing } from "./save-text";

/** Where an unsaved text outlasts its screen and a crash. */
export interface TextDraft<T, S extends T> {
  read: () => Writing<T, S> | null;
  keep: (writing: Writing<T, S> | null) => void;
}

export interface SavedTextOptions<T, S extends T> {
  keeper: TextKeeper<T, S>;
  /** What the engine has, once that is known. */
  stored: S | undefined;
  /** The engine has it no more: nothing that is written counts as saved. */
  hasGone?: boolean;
  draft?: TextDraft<T, S>;
  /** Puts an older draft together with what others have stored since as soon as it is opened. */
  catchesUp?: boolean;
}

/** A text that others may change as well, from the first word to its saving. */
export function useSavedText<T, S extends T>(options: SavedTextOptions<T, S>) {
  const { keeper, stored, hasGone = false, draft, catchesUp = false } = options;
  const [writing, setWriting] = useState(() => draft?.read() ?? null);
  const [clashAt, setClashAt] = useState<number | null>(null);
  const writes = useWrites();
  const latest = useRef(writing);
  const isShown = useIsShown();
  const isBehind = useRef(catchesUp);

  const take = (next: Writing<T, S> | null, kept = next) => {
    latest.current = next;
    setWriting(next);
    draft?.keep(kept);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what the engine has decides it
  useLayoutEffect(() => {
    if (!stored) return;
    const written = latest.current;
    // Only blanks, say: nothing that would have to be put together with what the engine has now.
    const isNothing = written && !written.sent && keeper.isSame(written.text, written.base);
    // A save may have ended after its screen was left, or the program.
    let left = written && !isNothing ? settle(keeper, written, stored) : null;
    if (left && isBehind.current) left = catchUp(keeper, left, stored);
    isBehind.current = false;
    if (left !== latest.current) take(left);
  }, [stored]);

  const begun = (): Writing<T, S> | null => latest.current ?? (stored ? { text: stored, base: stored } : null);
  const change = (text: T) => {
    const before = begun();
    if (!before) return;
    const next = { ...before, text };
    const isStored = stored !== undefined && !hasGone && keeper.isSame(text, stored);
    // What counts as the same is still as it was typed: a word may follow the blank.
    take(next, isStored ? null : next);
  };
  /** `explain` is told of a failure, also after the screen was left, and gives what to say of it. */
  const save = (onSaved: (saved: SavedText<S>) => void, explain = (failure: unknown) => failure) => {
    const from = begun();
    if (!from) return;
    setClashAt(null);
    // Left and opened again, the text may have been written on: then its draft knows.
    const now = () => (isShown.current ? latest.current : (draft?.read() ?? null));
    const send = () =>
      saveText(keeper, from, now, take).catch((failure: unknown) => {
        throw explain(failure);
      });
    void writes.write("save", send, (saved) => {
      setClashAt(saved.clashAt);
      onSaved(saved);
    });
  };
  const discard = () => {
    take(null);
    setClashAt(null);
  };

  return {
    ...writes,
    /** Absent until it is loaded. */
    text: writing?.text ?? stored,
    change,
    save,
    discard,
    /** Whether anything is still to be saved by now. */
    isWhole: () => latest.current === null,
    isUnsaved: hasGone || Boolean(writing && stored && !keeper.isSame(writing.text, stored)),
    saving: writes.running("save"),
    /** Where others changed the same lines: both versions stand there. */
    clashAt,
  };
}
