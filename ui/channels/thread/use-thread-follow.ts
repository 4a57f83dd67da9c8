import { fetchWithTimeout, safePath, useBrief } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";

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

/** Of one thread. `ownReplies` counts what the user has written in it: the engine lets those who reply follow. */
export function useThreadFollow(slug: string, rootId: string, enabled: boolean, ownReplies: number): ThreadFollow {
  const path = safePath`/api/channels/${slug}/threads/${rootId}/follow`;
  const [following, setFollowing] = useState<boolean | null>(null);
  const [pending, setPending] = useState(false);
  const [error, showError] = useBrief<string>(3_500);
  const asking = useRef<AbortController>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another own reply may have changed it
  useEffect(() => {
    if (!enabled) return;
    const leave = new AbortController();
    asking.current = leave;
    fetchFollowing(path, leave.signal).then(
      (known) => {
        if (!leave.signal.aborted) setFollowing((before) => known ?? before);
      },
      // Without an answer the control stays as it was: at first, away.
      () => undefined,
    );
    return () => leave.abort();
  }, [path, enabled, ownReplies]);

  const toggle = useCallback(async () => {
    if (following === null || pending) return;
    const next = !following;
    asking.current?.abort();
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
