import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { showToast } from "../look/toast";
import { createUserStore, readStoredJson, recordOf, writeStoredJson } from "../session";
import { mergeChanges } from "./merge-changes";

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
function keepText(purpose: string, text: string): void {
  // Another window may have kept its own since.
  const others = Object.entries(readTexts()).filter(([other]) => other !== purpose);
  const all = Object.fromEntries([...others, ...(text ? [[purpose, text]] : [])].slice(-MOST_KEPT));
  texts.setState(all, true);
  writeStoredJson(KEY, all);
}

/** Ends a text that was sent. What has been written on meanwhile, perhaps after a look elsewhere, stays. */
function endText(purpose: string, sent = ""): void {
  if ((texts.getState()[purpose] ?? "") === sent) keepText(purpose, "");
}

/**
 * A text that is being written, such as an answer: whoever looks something up elsewhere first finds it again, on every
 * screen that asks for the same, and after a crash. It ends when it is emptied; `end` leaves what was written since.
 */
export function useKeptText(purpose: string): [text: string, write: (text: string) => void, end: () => void] {
  const text = useStore(texts, (all) => all[purpose] ?? "");
  const write = useCallback((next: string) => keepText(purpose, next), [purpose]);
  return [text, write, () => endText(purpose, text)];
}

const fieldsIn = (kept: string | undefined) => recordOf(kept ? JSON.parse(kept) : null);

const fieldsOf = (kept: string | undefined): Texts =>
  Object.fromEntries(Object.entries(fieldsIn(kept)).map(([name, text]) => [name, String(text)]));

/**
 * The same for the texts of a form. `field` gives each one's field what it needs; `onTyping` hears of every change;
 * `clear` leaves what was written since.
 */
export function useKeptTexts<Fields extends Texts>(purpose: string, empty: Fields, onTyping?: () => void) {
  const kept = useStore(texts, (all) => all[purpose]);
  const fields = useMemo(() => ({ ...empty, ...fieldsOf(kept) }), [kept, empty]);
  const change = useCallback(
    (changes: Texts) => {
      const next = { ...fieldsOf(texts.getState()[purpose]), ...changes };
      const isWritten = Object.entries(next).some(([name, text]) => text !== (empty[name] ?? ""));
      keepText(purpose, isWritten ? JSON.stringify(next) : "");
    },
    [purpose, empty],
  );
  const clear = () => endText(purpose, kept);
  const field = (name: keyof Fields & string, disabled = false) => ({
    value: fields[name],
    disabled,
    onChange({ target }: { target: { value: string } }) {
      change({ [name]: target.value });
      onTyping?.();
    },
  });
  return { fields, field, change, clear };
}

/** Whether a text is kept, by itself or in a form. */
export const isKeptText = (text: string): boolean =>
  Object.values(texts.getState()).some((kept) => kept === text || kept.includes(JSON.stringify(text)));

/** For a writer who gives it up. */
export const dropKeptText = (purpose: string): void => keepText(purpose, "");

/** Gives what was written there. */
export function dropKeptTexts(isOver: (purpose: string) => boolean): string[] {
  const over = Object.entries(texts.getState()).filter(([purpose]) => isOver(purpose));
  for (const [purpose] of over) keepText(purpose, "");
  return over.map(([, text]) => text);
}

/** The form as it was left, brought up to what it has become since. */
function formAgain<Form extends object>(start: Form, kept: Record<string, unknown>) {
  const [from, now] = [recordOf(kept["from"]), recordOf(start)];
  const merged = Object.entries(recordOf(kept["changes"])).map(
    ([name, mine]) => [name, mergeChanges(from[name], mine, now[name])] as const,
  );
  const isNews = (name: string, value: unknown) => JSON.stringify(value) !== JSON.stringify(now[name]);
  const changes = Object.fromEntries(
    merged.flatMap(([name, { value }]) => (isNews(name, value) ? [[name, value]] : [])),
  );
  return { form: { ...start, ...changes }, changes, isClash: merged.some(([, { isClash }]) => isClash) };
}

/**
 * A form of any kind whose changes outlast its screen and a crash. They are dropped when it is closed, or all is saved.
 * What others have changed in what it is about stays, unless it is the same. Without a purpose nothing is kept.
 */
export function useKeptForm<Form extends object>(
  purpose: string | null,
  begin: () => Form,
): [form: Form, change: (changes: Partial<Form>) => void] {
  const [{ start, again }] = useState(() => {
    const now = begin();
    return { start: now, again: formAgain(now, fieldsIn(purpose ? texts.getState()[purpose] : undefined)) };
  });
  const [form, setForm] = useState(again.form);
  const changed = useRef<object>(again.changes);
  const from = useRef(start);
  useEffect(() => {
    if (Object.keys(again.changes).length === 0) return;
    const clash = " Somebody else has changed the same: what you save takes its place.";
    showToast(`Your unsaved changes are back.${again.isClash ? clash : ""}`);
  }, [again]);
  const change = (changes: Partial<Form>) => {
    setForm((before) => ({ ...before, ...changes }));
    if (!purpose) return;
    if (!texts.getState()[purpose]) {
      // All was saved, and goes on from there.
      from.current = form;
      changed.current = {};
    }
    changed.current = { ...changed.current, ...changes };
    const names = Object.keys(changed.current);
    const before = Object.fromEntries(Object.entries(from.current).filter(([name]) => names.includes(name)));
    keepText(purpose, JSON.stringify({ changes: changed.current, from: before }));
  };
  return [form, change];
}
