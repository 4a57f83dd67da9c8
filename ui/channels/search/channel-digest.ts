/*
 * Reads channel digests from a server answer and defines the time windows that one can be asked
 * for. Bad fields fall back to empty values, but a digest without a text id is dropped, and an
 * answer without a list gives no digests.
 */
import { z } from "zod";

const text = z.string().catch("");
const count = z.number().catch(0);

function parsedJson(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}

/** A list that comes as its JSON text. What is no such list counts as empty. */
const jsonList = <T>(entry: z.ZodType<T>) => z.preprocess(parsedJson, z.array(entry).catch([]));

/**
 * A topic may be a bare word or a word with its count; both end up in the same shape.
 */
const topic = z.union([
  z.string().transform((word) => ({ word, count: "" })),
  z.object({ word: z.string(), count: z.union([z.number(), z.string()]).catch("") }),
]);

const channelDigest = z.object({
  id: z.string(),
  digest_type: text,
  period_start: text,
  period_end: text,
  summary: text,
  message_count: count,
  active_users: count,
  tasks_completed: count,
  tasks_created: count,
  highlights: jsonList(z.string()),
  decisions: jsonList(z.string()),
  topics: jsonList(topic),
});

/** What went on in a channel over some time. */
export type ChannelDigest = z.infer<typeof channelDigest>;

export const parseDigests = (answer: unknown): ChannelDigest[] => {
  // Entries stay unknown at this step, so one bad digest cannot reject its neighbours.
  const digests = z.object({ digests: z.array(z.unknown()) }).safeParse(answer).data?.digests ?? [];
  return digests.flatMap((digest) => channelDigest.safeParse(digest).data ?? []);
};

/**
 * Hours as text, since they are option values; 168 is 7 × 24.
 */
export const DIGEST_WINDOWS = [
  { value: "6", label: "Last 6h" },
  { value: "12", label: "Last 12h" },
  { value: "24", label: "Last 24h" },
  { value: "48", label: "Last 48h" },
  { value: "168", label: "Last 7 days" },
] as const;
export type DigestWindow = (typeof DIGEST_WINDOWS)[number]["value"];
