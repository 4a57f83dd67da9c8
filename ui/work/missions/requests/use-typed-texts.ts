import { useKeptTexts } from "@core";
import type { ChangeEvent } from "react";

/**
 * The texts of a form, which are there again when somebody leaves the screen and comes back. `field` gives each one's
 * field what it needs; `onTyping` hears of every change.
 */
export function useTypedTexts<Texts extends Record<string, string>>(
  purpose: string,
  empty: Texts,
  onTyping: () => void,
) {
  const { fields: texts, change, clear } = useKeptTexts(purpose, empty);
  const field = (name: keyof Texts & string, disabled: boolean) => ({
    value: texts[name],
    disabled,
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      change({ [name]: target.value });
      onTyping();
    },
  });
  return { texts, field, clear };
}
