import { useCallback, useMemo } from "react";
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

const fieldsOf = (kept: string | undefined): Texts => {
  const fields = Object.entries(recordOf(kept ? JSON.parse(kept) : null));
  return Object.fromEntries(fields.map(([name, text]) => [name, String(text)]));
};

/** The same for the texts of a form, by field. */
export function useKeptTexts<Fields extends Texts>(purpose: string, empty: Fields) {
  const kept = useStore(texts, (all) => all[purpose]);
  const fields = useMemo(() => ({ ...empty, ...fieldsOf(kept) }), [kept, empty]);
  const change = useCallback(
    (changes: Texts) => {
      const next = { ...fieldsOf(texts.getState()[purpose]), ...changes };
      keepTexts({ [purpose]: Object.values(next).some(Boolean) ? JSON.stringify(next) : "" });
    },
    [purpose],
  );
  const clear = useCallback(() => keepTexts({ [purpose]: "" }), [purpose]);
  return { fields, change, clear };
}
