import { type ChangeEvent, useState } from "react";

/** The texts of a form. `field` gives each one's field what it needs; `onTyping` hears of every change. */
export function useTypedTexts<Texts extends Record<string, string>>(empty: Texts, onTyping: () => void) {
  const [texts, setTexts] = useState(empty);
  const field = (name: keyof Texts, disabled: boolean) => ({
    value: texts[name],
    disabled,
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setTexts((before) => ({ ...before, [name]: target.value }));
      onTyping();
    },
  });
  return { texts, field, clear: () => setTexts(empty) };
}
