import { useCallback } from "react";
import { useStore } from "zustand";
import { createUserStore } from "../session";

/** By what they are for. */
const texts = createUserStore((): Readonly<Record<string, string>> => ({}));

/**
 * A text that is being written, such as an answer: whoever looks something up elsewhere first finds it again, on every
 * screen that asks for the same. It ends when it is emptied.
 */
export function useKeptText(purpose: string): [text: string, write: (text: string) => void] {
  const text = useStore(texts, (all) => all[purpose] ?? "");
  const write = useCallback(
    (next: string) =>
      texts.setState(({ [purpose]: _, ...others }) => (next ? { ...others, [purpose]: next } : others), true),
    [purpose],
  );
  return [text, write];
}
