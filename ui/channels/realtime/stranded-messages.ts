import {
  askConfirm,
  bridge,
  cutText,
  perUser,
  RequestError,
  recordOf,
  requestJson,
  safePath,
  userStorage,
} from "@core";
import { listSavedDrafts } from "../drafts";
import type { Channel } from "../record";
import { openChannel } from "./channel-on-screen";
import { discardSend } from "./discarded-sends";
import { begunInFormer, namesakesOfFormer, namesOfFormer, putAsideFormer } from "./former-channels";
import { type HalfWritten, halfWrittenIn } from "./half-written";

/** Those that the user has been told of since the page began; what they leave is told again with the next start. */
const told = perUser(new Set<string>());

/** One question after the other. */
let asked: Promise<unknown> = Promise.resolve();

const wasDeleted = (slug: string) => `#${slug} was deleted.`;

/** Why nothing can be written there any more; null when that is not so. */
export async function reasonOf(slug: string): Promise<string | null> {
  try {
    const parse = (answer: unknown) => recordOf(recordOf(answer)["channel"]);
    const { status, is_member } = await requestJson(safePath`/api/channels/${slug}`, { parse });
    if (status === "archived") return `#${slug} was archived.`;
    return is_member === 0 ? `You are no longer a member of #${slug}.` : null;
  } catch (failure) {
    return failure instanceof RequestError && failure.status === 404 ? wasDeleted(slug) : null;
  }
}

/** A canvas may be a book: the question shows how it begins. */
const SHOWN_LENGTH = 600;

/** Gives the user back what they wrote in a channel that has closed to them before it could be sent. */
export async function giveBackStranded(slug: string): Promise<void> {
  // Asked now: the channel may go from the screen at any moment.
  const isOpen = openChannel() === slug;
  const halfWritten = halfWrittenIn(slug);
  const kept = await bridge()
    ?.getUnsentMessages?.(slug)
    .catch(() => []);
  // Another channel has the name now, and takes the rest.
  const ofGone = kept?.filter((message) => message.isChannelGone && !told.has(message.clientRequestId)) ?? [];
  const begunInGone = begunInFormer(slug).filter(({ key }) => !told.has(key));
  const isReplaced = ofGone.length + begunInGone.length > 0;
  const unsent = (isReplaced ? ofGone : (kept ?? [])).map(
    ({ clientRequestId, content, pictures, isUnanswered }): HalfWritten => ({
      key: clientRequestId,
      isUnanswered,
      content: content || pictures.map(({ fileName }) => fileName).join("\n"),
      hold: () => bridge()?.holdMessage?.(slug, clientRequestId),
      drop: () => discardSend(slug, clientRequestId),
    }),
  );
  const begun = isReplaced ? begunInGone : await halfWritten;
  if (!unsent.length && !begun.length) return;
  const reason = isReplaced ? wasDeleted(slug) : await reasonOf(slug);
  if (!reason) return;
  // Who looks elsewhere finds what is half written when they are back, but nobody comes back to a deleted channel.
  const isLost = isOpen || reason === wasDeleted(slug);
  const news = [...unsent, ...(isLost ? begun : [])].filter(({ key, content }) => content.trim() && !told.has(key));
  if (!news.length) return;
  for (const { key } of news) told.add(key);
  // Once somebody has read that it was not sent, it may not go out by itself.
  await Promise.all(news.map(({ hold }) => hold?.())).catch(() => undefined);
  const text = news.map(({ content }) => content).join("\n\n");
  const shown = text.length > SHOWN_LENGTH ? `${cutText(text, SHOWN_LENGTH)}…` : text;
  const [what, was] = news.length === 1 ? ["Your message", "was"] : [`${news.length} messages`, "were"];
  const title = `${what} ${news.some(({ isUnanswered }) => isUnanswered) ? "may not have been" : `${was} not`} sent`;
  const question = {
    title: news.every(({ isChange }) => isChange) ? "Your changes were not saved" : title,
    message: `${reason} What you wrote:\n\n${shown}`,
    confirmLabel: "Copy text",
    cancelLabel: "Later",
    act: () => navigator.clipboard.writeText(text),
  };
  const answered = asked.then(() => askConfirm(question));
  asked = answered;
  if (!(await answered)) return;
  for (const { drop } of news) drop();
}

/** The user is in this channel now. What they had begun in a deleted one of the same name is given back to them. */
export function meetChannel(channel: Pick<Channel, "slug" | "id">): void {
  if (putAsideFormer(channel)) void giveBackStranded(channel.slug);
}

/** Gives back what was begun in channels that were deleted while their author was away: none of the lists has them. */
export function giveBackUnlisted(listed: readonly Channel[]): void {
  for (const channel of namesakesOfFormer(listed)) putAsideFormer(channel);
  const begun = listSavedDrafts(userStorage()).map(({ target }) => target.slug);
  const unlisted = begun.filter((slug) => listed.every((channel) => channel.slug !== slug));
  for (const slug of new Set([...namesOfFormer(), ...unlisted])) void giveBackStranded(slug);
}
