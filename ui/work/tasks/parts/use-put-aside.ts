import { perUser } from "@core";
import { useState } from "react";

const aside = perUser(new Set<string>());

/** Whether its writer has left with Escape what is kept under this name: it waits for them, but doesn't open by itself. */
export function usePutAside(keptAs: string): [isAside: boolean, setAside: (isAside: boolean) => void] {
  const [isAside, show] = useState(() => aside.has(keptAs));
  const setAside = (next: boolean) => {
    if (next) aside.add(keptAs);
    else aside.delete(keptAs);
    show(next);
  };
  return [isAside, setAside];
}
