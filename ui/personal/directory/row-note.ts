import { useCallback, useState } from "react";

/** What became of an action, told in the row that it was made in. */
export interface RowNote {
  tone: "err" | "info" | "ok";
  text: string;
}

export function useRowNotes() {
  const [notes, setNotes] = useState<ReadonlyMap<string, RowNote>>(new Map());
  /** Without a text the row's note goes. */
  const note = useCallback((key: string, tone: RowNote["tone"] = "info", text = "") => {
    setNotes((before) => {
      const next = new Map(before);
      if (text) next.set(key, { tone, text });
      else next.delete(key);
      return next;
    });
  }, []);
  return { notes, note };
}
