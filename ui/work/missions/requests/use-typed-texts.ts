import { type ChangeEvent, useEffect, useState } from "react";
import type { StoreApi } from "zustand/vanilla";

/**
 * The texts of a form. `field` gives each one's field what it needs; `onTyping` hears of every change. With `kept` they
 * are there again when somebody leaves the screen and comes back.
 */
export function useTypedTexts<Texts extends Record<string, string>>(
  empty: Texts,
  onTyping: () => void,
  kept?: StoreApi<Texts>,
) {
  const [texts, setTexts] = useState(() => kept?.getState() ?? empty);
  useEffect(() => kept?.setState(texts, true), [kept, texts]);
  const field = (name: keyof Texts, disabled: boolean) => ({
    value: texts[name],
    disabled,
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setTexts((before) => ({ ...before, [name]: target.value }));
      onTyping();
    },
  });
  const clear = () => {
    setTexts(empty);
    // The answer may come when the form has gone.
    kept?.setState(empty, true);
  };
  return { texts, field, clear };
}
