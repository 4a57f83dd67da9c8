import { randomUUID } from "node:crypto";
import type { MessagePicture } from "../../../shared/bridge";
import { isRecord } from "../../../shared/is-record";
import { discardBody } from "../../egress/discard-body";
import { netFetch } from "../../egress/egress";
import { readRecordOrNothing } from "../../egress/engine-requests";
import {
  type OfflineQueueRow,
  refuseOfflineMessage,
  settlePictures,
  storedUserId,
  wholePicture,
} from "../../store/local-store";
import { pushToWindows } from "../../windows/push-to-windows";
import type { PoolSession } from "./pool-session";

const UPLOAD_TIMEOUT_MS = 60_000;
/** In bytes a millisecond: on such a line a large picture still arrives. A dead one is noticed by the channel's socket. */
const SLOWEST_LINE = 10;
/** With these the engine may still take the same picture later. */
const PASSING = [401, 408, 425, 429];

/** What is uploaded already, should one of the others have to be tried again. */
const uploaded = new WeakMap<MessagePicture, string>();

/** Null when the engine does not take the picture. Raises when that is not known. */
async function upload({ base, token }: PoolSession, slug: string, picture: MessagePicture): Promise<string | null> {
  const known = uploaded.get(picture);
  if (known) return known;
  const whole = wholePicture(picture);
  if (!whole) throw new Error("its content can't be read");
  const body = JSON.stringify(whole);
  const response = await netFetch(`${base}/api/channels/${encodeURIComponent(slug)}/attachments`, {
    method: "POST",
    headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
    body,
    signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS + Math.ceil(body.length / SLOWEST_LINE)),
  });
  const { ok, status } = response;
  if (!ok) {
    discardBody(response);
    if (status >= 500 || PASSING.includes(status)) throw new Error(`the upload was answered with ${status}`);
    return null;
  }
  const { attachment } = await readRecordOrNothing(response);
  if (!isRecord(attachment) || typeof attachment.id !== "string") throw new Error("the answer names no attachment");
  uploaded.set(picture, attachment.id);
  return attachment.id;
}

/**
 * Uploads the pictures of a queued message, one after the other, and puts them into its text. Those that the engine does
 * not take wait for their author, and the rest goes out as written; null when nothing is left.
 */
export async function uploadPictures(session: PoolSession, row: OfflineQueueRow): Promise<OfflineQueueRow | null> {
  const { pictures = [], ...message } = row;
  const tokens: string[] = [];
  const refused: number[] = [];
  const author = storedUserId();
  for (const [index, picture] of pictures.entries()) {
    // The session is the next user's by now, and so would the picture be.
    if (storedUserId() !== author) throw new Error("its author has signed out");
    const id = await upload(session, row.channel_slug, picture);
    if (id) tokens.push(`[attachment:${id}]`);
    else refused.push(index);
  }
  const content = [row.content, tokens.join(" ")].filter(Boolean).join("\n");
  const keptAs = content ? randomUUID() : row.id;
  const left = pictures.filter((_, index) => refused.includes(index));
  if (content) message.content = settlePictures(row.id, content, left.length ? { id: keptAs, pictures: left } : null);
  else refuseOfflineMessage(row.id);
  if (refused.length)
    pushToWindows("qor:channel-event", {
      slug: row.channel_slug,
      type: "pictures_refused",
      clientRequestId: row.id,
      pictures: refused,
      keptAs,
    });
  return content ? message : null;
}
