import { bridge, fetchWithTimeout, perUser, RequestError, requestJson, safePath } from "@core";
import type { UnsentMessage } from "@shared/bridge";
import { attachmentIdsOf, withoutAttachmentTokens } from "../record";
import { discardSend } from "./discarded-sends";
import { putInBox } from "./put-in-box";
import { closureOf } from "./stranded-messages";

/** By the reply's key: several parts of the page hear of the same refusal. */
const asked = perUser(new Map<string, Promise<boolean>>());

/** One after the other, so that they come back in the order of writing. */
let last: Promise<unknown> = Promise.resolve();

export async function isMessageGone(slug: string, id: string): Promise<boolean> {
  const isMissing = await requestJson(safePath`/api/channels/${slug}/messages/${id}`).then(
    () => false,
    (failure: unknown) => failure instanceof RequestError && failure.status === 404,
  );
  // What was written in a channel that has closed is told of as a whole.
  return isMissing && (await closureOf(slug)) === null;
}

/** Its pictures, which the engine has already, as they were chosen; null when they can't be had. */
async function picturesOf(content: string): Promise<File[] | null> {
  const load = async (id: string) => {
    const response = await fetchWithTimeout(safePath`/api/channels/attachment/${id}`);
    const picture = await response.blob();
    const [, kind] = /^image\/(\w+)/.exec(picture.type) ?? [];
    if (!response.ok || !kind) throw new Error(`No picture (${response.status})`);
    return new File([picture], `picture.${kind}`, { type: picture.type });
  };
  return Promise.all(attachmentIdsOf(content).map(load)).catch(() => null);
}

async function giveBack(slug: string, key: string): Promise<boolean> {
  const isAsked = (one: UnsentMessage) => one.clientRequestId === key && one.refused;
  const unsent = await bridge()
    ?.getUnsentMessages?.(slug)
    .catch(() => []);
  const reply = unsent?.find(isAsked);
  if (!reply?.parentId || !(await isMessageGone(slug, reply.parentId))) return false;
  const pictures = await picturesOf(reply.content);
  // Sent as it is, the text brings them all the same.
  const text = pictures ? withoutAttachmentTokens(reply.content).trim() : reply.content;
  putInBox(slug, "The message that you were answering was deleted.", text, pictures ?? []);
  discardSend(slug, key);
  return true;
}

/**
 * A reply that the engine has refused because the message that it answers is deleted stands in a thread that nobody can
 * open any more: it goes back to its author. False when it was refused for another reason.
 */
export function giveBackReply(slug: string, clientRequestId: string): Promise<boolean> {
  const known = asked.get(clientRequestId);
  if (known) return known;
  const answer = last.then(() => giveBack(slug, clientRequestId)).catch(() => false);
  last = answer;
  asked.set(clientRequestId, answer);
  // Asked again later, the engine may know better.
  void answer.then(() => asked.delete(clientRequestId));
  return answer;
}
