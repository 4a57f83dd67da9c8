import { useEffect, useState } from "react";

const PAUSE_MS = 300;

/** What is typed, and what is searched for once the typing pauses. */
export function useConversationSearch() {
  const [text, setText] = useState("");
  const [query, setQuery] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => setQuery(text.trim()), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  const change = (next: string) => {
    setText(next);
    if (next === "") setQuery("");
  };
  return { text, query, change };
}
