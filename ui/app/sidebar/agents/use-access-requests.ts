/*
 * Sends requests for access and remembers by slug what was asked for. A slug is marked before the
 * answer comes, which stops a second request.
 */
import { requestJson, safePath, useWrites } from "@core";
import { useState } from "react";

/** Asks for agents that the user may not use yet. */
export function useAccessRequests() {
  const [requested, setRequested] = useState<ReadonlySet<string>>(new Set());
  const { error, write } = useWrites();

  const request = async (slug: string) => {
    if (requested.has(slug)) return;
    setRequested((before) => new Set(before).add(slug));
    const path = safePath`/api/user/agents/${slug}/request`;
    const send = () => requestJson(path, { method: "POST", json: {}, failure: "Could not request access." });
    if (await write(slug, send)) return;
    // Filters the latest set, so that slugs marked during the wait stay marked.
    setRequested((before) => new Set([...before].filter((other) => other !== slug)));
  };

  return { requested, request, error };
}
