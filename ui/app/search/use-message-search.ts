import { useEffect, useState } from "react";
import { type MessageSearchHit, searchMessagesAcrossChannels } from "../../channels";
import type { MessageAvailability } from "./search-rows";

const PAUSE_MS = 250;
const HITS_ASKED_FOR = 8;

interface MessageSearch {
  status: "idle" | "loading" | "ok" | "error";
  query: string | null;
  hits: readonly MessageSearchHit[];
}

const begun = (query: string | null): MessageSearch => ({
  status: query === null ? "idle" : "loading",
  query,
  hits: [],
});

/** Searches the messages of all channels as soon as the user pauses. Null searches for nothing. */
export function useMessageSearch(wanted: string | null) {
  const [search, setSearch] = useState(() => begun(null));
  const [availability, setAvailability] = useState<MessageAvailability>("unknown");
  // An engine that has no such search is not asked again.
  const query = availability === "unavailable" ? null : wanted;

  useEffect(() => {
    if (query === null) return;
    const leave = new AbortController();
    const run = async () => {
      setSearch((before) => (before.query === query ? { ...before, status: "loading" } : begun(query)));
      const outcome = await searchMessagesAcrossChannels({ q: query, limit: HITS_ASKED_FOR }, leave.signal);
      if (leave.signal.aborted) return;
      if (outcome.kind === "ok" || outcome.kind === "unavailable") setAvailability(outcome.kind);
      if (outcome.kind === "ok") setSearch({ status: "ok", query, hits: outcome.page.hits });
      else setSearch({ status: "error", query, hits: [] });
    };
    // It rejects only when it was called off.
    const timer = setTimeout(() => void run().catch(() => undefined), PAUSE_MS);
    return () => {
      clearTimeout(timer);
      leave.abort();
    };
  }, [query]);

  // What is kept is of the last search, until the user pauses again.
  return { ...(search.query === query ? search : begun(query)), availability };
}
