import { z } from "zod";

const inChannelResult = z.object({
  id: z.string(),
  author_name: z.string().catch("Unknown"),
  author_type: z.string().catch("user"),
  content: z.string().catch(""),
  created_at: z.string().catch(""),
  /** The thread's root for a reply. */
  parent_id: z.string().nullable().catch(null),
});

/** A message that a search inside one channel has found. */
export type InChannelSearchResult = z.infer<typeof inChannelResult>;

export const parseInChannelResults = (results: readonly unknown[]): InChannelSearchResult[] =>
  results.flatMap((result) => inChannelResult.safeParse(result).data ?? []);
