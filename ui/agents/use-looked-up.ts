import { useEffect, useState } from "react";
import type { UserLookup } from "./user-lookup";

/** What a key stands for, as soon as it is known. Null until then, and when there is nothing. */
export function useLookedUp<T>({ known, find }: UserLookup<T>, key: string): T | null {
  const [found, setFound] = useState<{ key: string; value: T | null } | null>(null);
  useEffect(() => {
    if (known(key) !== undefined) return;
    let shown = true;
    void find(key).then((value) => shown && setFound({ key, value }));
    return () => {
      shown = false;
    };
  }, [known, find, key]);
  return known(key) ?? (found?.key === key ? found.value : null);
}
