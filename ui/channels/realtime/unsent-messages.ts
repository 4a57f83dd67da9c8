import { z } from "zod";
import { keepUnsentText, unsentText } from "../drafts";
import { type ChannelMessage, isOptimisticId } from "../record";

const rows = z.array(
  z.object({
    id: z.string().refine(isOptimisticId),
    authorId: z.string(),
    authorName: z.string(),
    content: z.string(),
    createdAt: z.string(),
    parentId: z.string().nullable(),
    clientRequestId: z.string(),
    alsoSend: z.literal(true).optional(),
    sendStatus: z.enum(["sending", "failed"]),
  }),
);

const nameOf = (slug: string) => `messages:${slug}`;

export const isUnsent = ({ id, sendStatus }: ChannelMessage): boolean =>
  isOptimisticId(id) && (sendStatus === "sending" || sendStatus === "failed");

/** Keeps what the engine has not confirmed: the user may go to another channel, or close the program, before it does. */
export function keepUnsentMessages(slug: string, messages: readonly ChannelMessage[]): void {
  const unsent = messages.filter(isUnsent);
  keepUnsentText(nameOf(slug), unsent.length ? JSON.stringify(unsent) : null);
}

export function unsentMessages(slug: string): ChannelMessage[] {
  try {
    const stored = rows.parse(JSON.parse(unsentText(nameOf(slug)) ?? "[]"));
    return stored.map((row) => ({ ...row, authorType: "user", mentions: [], replyCount: 0 }));
  } catch {
    return [];
  }
}
