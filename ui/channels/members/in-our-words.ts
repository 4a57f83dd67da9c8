import { wasAnswered } from "@core";
import { z } from "zod";

const refusalBody = z.object({ error: z.string().min(1) });

/**
 * Tells a refusal in the engine's words, or in ours where it gives none or they are not wanted. A request that got no
 * answer says itself what is wrong.
 */
export function inOurWords(failure: unknown, ours: (status: number) => string, withReason = true): unknown {
  if (!wasAnswered(failure)) return failure;
  const reason = withReason ? refusalBody.safeParse(failure.body).data?.error : undefined;
  return new Error(reason ?? ours(failure.status));
}
