import { canActAsAdmin, RequestError, requestAsAdmin, useVisibleInterval } from "@core";
import { useEffect, useState } from "react";
import { z } from "zod";

const EVERY_MS = 60_000;

const inboxCounts = z.object({ counts: z.object({ bot_draft: z.number().positive() }) });

const parseCount = (answer: unknown): number => Math.floor(inboxCounts.safeParse(answer).data?.counts.bot_draft ?? 0);

/** How many teammates agents have proposed and nobody has decided on. */
export function useProposedBotsCount(): number {
  const [count, setCount] = useState(0);
  const isAdmin = canActAsAdmin();
  const refresh = () =>
    requestAsAdmin("/api/admin/inbox", { parse: parseCount }).then(setCount, (failure) => {
      // Without an answer nobody knows better than before.
      const isRefused = failure instanceof RequestError && failure.body !== undefined;
      if (isRefused) setCount(0);
    });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that the user becomes administrator
  useEffect(() => {
    if (isAdmin) void refresh();
  }, [isAdmin]);
  useVisibleInterval(refresh, EVERY_MS, isAdmin);
  return count;
}
