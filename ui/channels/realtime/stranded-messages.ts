import { askConfirm, bridge, cutText, perUser, RequestError, recordOf, requestJson, safePath } from "@core";
import { saveBlob } from "../blocks/save-file";
import { openComposerDraft } from "../composer/composer-draft";
import { fileFrom } from "../composer/pending-image";
import type { Channel } from "../record";
import { openChannel } from "./channel-on-screen";
import { discardSend } from "./discarded-sends";
import { begunInFormer, namesakesOfFormer, namesOfFormer, putAsideFormer } from "./former-channels";
import { channelsWithHalfWritten, type HalfWritten, halfWrittenIn } from "./half-written";

/** Those that the user has been told of since the page began; what they leave is told again with the next start. */
const told = perUser(new Set<string>());

/** One question after the other. */
let asked: Promise<unknown> = Promise.resolve();

interface Closure {
  reason: string;
  /** None of the user's lists has the channel any more, and nothing leads back to what they had begun there. */
  isGone: boolean;
}

const deletion = (slug: string): Closure => ({ reason: `#${slug} was deleted.`, isGone: true });

/** Why nothing can be written there any more; null when that is not so. */
export async function closureOf(slug: string): Promise<Closure | null> {
  try {
    const parse = (answer: unknown) => recordOf(recordOf(answer)["channel"]);
    const { status, type, is_member, is_private } = await requestJson(safePath`/api/channels/${slug}`, { parse });
    if (status === "archived") return { reason: `#${slug} was archived.`, isGone: true };
    if (is_member !== 0) return null;
    const isGone = Boolean(is_private) || type === "task_room";
    return { reason: `You are no longer a member of #${slug}.`, isGone };
  } catch (failure) {
    return failure instanceof RequestError && failure.status === 404 ? deletion(slug) : null;
  }
}

/** A canvas may be a book: the question shows how it begins. */
const SHOWN_LENGTH = 600;

/**
 * Gives the user back what they wrote in a channel that has closed to them before it could be sent. `isOpen` is asked at
 * once: the channel may go from the screen at any moment.
 */
export async function giveBackStranded(slug: string, isOpen = openChannel() === slug): Promise<void> {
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
      content,
      pictures: pictures.map(({ fileName, fileType, content: url }) => fileFrom(url, fileName, fileType)),
      hold: () => bridge()?.holdMessage?.(slug, clientRequestId),
      drop: () => discardSend(slug, clientRequestId),
    }),
  );
  const begun = isReplaced ? begunInGone : await halfWritten;
  if (!unsent.length && !begun.length) return;
  const closure = isReplaced ? deletion(slug) : await closureOf(slug);
  if (!closure) return;
  const { reason, isGone } = closure;
  // Who looks elsewhere finds what is half written when they are back, where they can come back.
  const all = [...unsent, ...(isOpen || isGone ? begun : [])];
  const withPictures = async ({ pictures = [], draftKey, ...words }: HalfWritten) => {
    const images = draftKey === undefined ? [] : await openComposerDraft(draftKey).allImages();
    return { ...words, pictures: [...pictures, ...images.map(({ file }) => file)] };
  };
  const news = (await Promise.all(all.map(withPictures))).filter(
    ({ key, content, pictures }) => (content.trim() || pictures.length) && !told.has(key),
  );
  if (!news.length) return;
  for (const { key } of news) told.add(key);
  // Once somebody has read that it was not sent, it may not go out by itself.
  await Promise.all(news.map(({ hold }) => hold?.())).catch(() => undefined);
  const text = news.flatMap(({ content }) => (content.trim() && content) || []).join("\n\n");
  const shown = text.length > SHOWN_LENGTH ? `${cutText(text, SHOWN_LENGTH)}…` : text;
  const [what, was] = news.length === 1 ? ["Your message", "was"] : [`${news.length} messages`, "were"];
  const title = `${what} ${news.some(({ isUnanswered }) => isUnanswered) ? "may not have been" : `${was} not`} sent`;
  const question = {
    title: news.every(({ isChange }) => isChange) ? "Your changes were not saved" : title,
    message: `${reason} What you wrote:\n\n${shown}`,
    confirmLabel: "Copy text",
    cancelLabel: "Later",
    isUnasked: true,
    act: () => navigator.clipboard.writeText(text),
  };
  const answered = asked.then(async () => {
    if (text && !(await askConfirm(question))) return;
    for (const { pictures, drop } of news) if (await areSaved(pictures, reason)) drop();
  });
  asked = answered;
  await answered;
}

/** Each is asked for by itself: the browser saves one file for one press. */
async function areSaved(pictures: readonly File[], reason: string): Promise<boolean> {
  for (const picture of pictures) {
    const isSaved = await askConfirm({
      title: "Your picture was not sent",
      message: `${reason} What you attached: ${picture.name}`,
      confirmLabel: "Save picture",
      cancelLabel: "Later",
      act: async () => saveBlob(picture, picture.name),
    });
    if (!isSaved) return false;
  }
  return true;
}

/** The user is in this channel now. What they had begun in a deleted one of the same name is given back to them. */
export function meetChannel(channel: Pick<Channel, "slug" | "id">): void {
  void putAsideFormer(channel).then((hadBegun) => (hadBegun ? giveBackStranded(channel.slug) : undefined));
}

/** Gives back what was begun in channels that have gone while its author was away: none of the lists has them. */
export async function giveBackUnlisted(listed: readonly Channel[]): Promise<void> {
  await Promise.all(namesakesOfFormer(listed).map(putAsideFormer));
  const begun = [...(await channelsWithHalfWritten())];
  const unlisted = begun.filter((slug) => listed.every((channel) => channel.slug !== slug));
  for (const slug of new Set([...namesOfFormer(), ...unlisted])) void giveBackStranded(slug);
}
