import { recordOf, textOf, useKeptText } from "@core";
import type { ChangeEvent } from "react";

function readTexts(kept: string): Record<string, string> {
  const entries = Object.entries(recordOf(kept ? JSON.parse(kept) : null));
  return Object.fromEntries(entries.map(([name, text]) => [name, textOf(text) ?? ""]));
}

/**
 * The texts of a form, which are there again when somebody leaves the screen and comes back. `field` gives each one's
 * field what it needs; `onTyping` hears of every change.
 */
export function useTypedTexts<Texts extends Record<string, string>>(
  purpose: string,
  empty: Texts,
  onTyping: () => void,
) {
  const [kept, keep] = useKeptText(purpose);
  const texts = { ...empty, ...readTexts(kept) };
  const field = (name: keyof Texts, disabled: boolean) => ({
    value: texts[name],
    disabled,
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      keep(JSON.stringify({ ...texts, [name]: target.value }));
      onTyping();
    },
  });
  return { texts, field, clear: () => keep("") };
}
