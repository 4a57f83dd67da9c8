import { useCallback } from "react";
import { useStore } from "zustand";
import { createUserStore, readStoredJson, recordOf, writeStoredJson } from "../session";

type Texts = Readonly<Record<string, string>>;

const KEY = "qor:being-written";
/** Some are never ended: somebody else has answered the question that they were for. */
const MOST_KEPT = 100;

const readTexts = (): Texts =>
  Object.fromEntries(
    Object.entries(recordOf(readStoredJson(KEY))).flatMap(([purpose, text]) =>
      typeof text === "string" ? [[purpose, text]] : [],
    ),
  );

/** By what they are for. */
const texts = createUserStore(readTexts);

/** An empty text ends it. */
function keepTexts(changes: Texts): void {
  // Another window may have kept its own since.
  const others = Object.entries(readTexts()).filter(([purpose]) => !(purpose in changes));
  const written = Object.entries(changes).filter(([, text]) => text);
  const all = Object.fromEntries([...others, ...written].slice(-MOST_KEPT));
  texts.setState(all, true);
  writeStoredJson(KEY, all);
}

/**
 * A text that is being written, such as an answer: whoever looks something up elsewhere first finds it again, on every
 * screen that asks for the same, and after a crash. It ends when it is emptied.
 */
export function useKeptText(purpose: string): [text: string, write: (text: string) => void] {
  const text = useStore(texts, (all) => all[purpose] ?? "");
  const write = useCallback((next: string) => keepTexts({ [purpose]: next }), [purpose]);
  return [text, write];
}
