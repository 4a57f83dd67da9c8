import { useEffect, useState } from "react";
import { windowStore } from "./page-storage";

/**
 * What is chosen in a screen, and is so again when the page was loaded anew or has crashed under it. Whoever leaves the
 * screen finds it as it begins. `read` gets what was kept, if anything.
 */
export function useReloadedState<T extends string | undefined>(key: string, read: (kept: string | null) => T) {
  const [value, setValue] = useState(() => read(windowStore.get(key)));
  useEffect(() => {
    windowStore.set(key, value);
  }, [key, value]);
  useEffect(() => () => void windowStore.set(key, null), [key]);
  return [value, setValue] as const;
}
