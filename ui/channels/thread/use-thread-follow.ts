import { fetchWithTimeout, useBrief } from "@core";
import { useCallback, useEffect, useState } from "react";

export interface ThreadFollow {
  /** Null while unknown: then there is nothing to switch. */
  following: boolean | null;
  pending: boolean;
  error: string | null;
  toggle: () => void;
}

async function fetchFollowing(path: string, signal: AbortSignal): Promise<boolean | null> {
  const response = await fetchWithTimeout(path, { signal });
  const answer: { following?: unknown } = response.ok ? await response.json() : {};
  return typeof answer.following === "boolean" ? answer.following : null;
}

export function useThreadFollow(slug: string, rootId: string, enabled: boolean): ThreadFollow {
  const path = `/api/channels/${encodeURIComponent(slug)}/threads/${encodeURIComponent(rootId)}/follow`;
  const [following, setFollowing] = useState<boolean | null>(null);
  const [pending, setPending] = useState(false);
  const [error, showError] = useBrief<string>(3_500);

  useEffect(() => {
    setFollowing(null);
    if (!enabled) return;
    const leave = new AbortController();
    fetchFollowing(path, leave.signal).then(
      (known) => {
        if (!leave.signal.aborted) setFollowing(known);
      },
      // Without an answer the control stays away.
      () => undefined,
    );
    return () => leave.abort();
  }, [path, enabled]);

  const toggle = useCallback(async () => {
    if (following === null || pending) return;
    const next = !following;
    setPending(true);
    setFollowing(next);
    const isDone = await fetchWithTimeout(path, {
      method: "PUT",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ following: next }),
    }).then(
      (response) => response.ok,
      () => false,
    );
    setPending(false);
    if (isDone) return;
    setFollowing(!next);
    showError(`Could not ${next ? "follow" : "unfollow"} this thread. Try again.`);
  }, [following, pending, path, showError]);

  return { following, pending, error, toggle };
}
