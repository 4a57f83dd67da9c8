import {
  askConfirm,
  bridge,
  localStore,
  perUser,
  RequestError,
  recordOf,
  requestJson,
  safePath,
  userStorage,
} from "@core";
import { clearDraft, DRAFT_KEY_PREFIX, notifyDraftsChanged } from "../drafts";
import { channelOnScreen } from "./channel-on-screen";
import { discardSend } from "./discarded-sends";

/** Those that the user has been told of since the page began; what they leave is told again with the next start. */
const told = perUser(new Set<string>());

/** One question after the other. */
let asked: Promise<unknown> = Promise.resolve();

/** Why nothing can be written there any more; null when that is not so. */
export async function reasonOf(slug: string): Promise<string | null> {
  try {
    const parse = (answer: unknown) => recordOf(recordOf(answer)["channel"]);
    const { status, is_member } = await requestJson(safePath`/api/channels/${slug}`, { parse });
    if (status === "archived") return `#${slug} was archived.`;
    return is_member === 0 ? `You are no longer a member of #${slug}.` : null;
  } catch (failure) {
    return failure instanceof RequestError && failure.status === 404 ? `#${slug} was deleted.` : null;
  }
}

/** What is half written in the channel that the user looks at. Elsewhere it waits for the day on which they are back. */
const halfWritten = (slug: string) => (channelOnScreen() === slug && localStore.get(DRAFT_KEY_PREFIX + slug)) || "";

/** Gives the user back what they wrote in a channel that has closed to them before it could be sent. */
export async function giveBackStranded(slug: string): Promise<void> {
  // Now: the channel may go from the screen at any moment.
  const draft = { key: `draft:${slug}`, content: halfWritten(slug) };
  const kept = await bridge()
    ?.getUnsentMessages?.(slug)
    .catch(() => []);
  const unsent = (kept ?? []).map(({ clientRequestId, content, pictures }) => ({
    key: clientRequestId,
    content: content || pictures.map(({ fileName }) => fileName).join("\n"),
  }));
  const news = [...unsent, draft].filter(({ key, content }) => content.trim() && !told.has(key));
  if (!news.length) return;
  for (const { key } of news) told.add(key);
  const reason = await reasonOf(slug);
  if (!reason) {
    for (const { key } of news) told.delete(key);
    return;
  }
  const text = news.map(({ content }) => content).join("\n\n");
  const question = {
    title: news.length === 1 ? "Your message was not sent" : `${news.length} messages were not sent`,
    message: `${reason} What you wrote:\n\n${text}`,
    confirmLabel: "Copy text",
    cancelLabel: "Later",
    act: () => navigator.clipboard.writeText(text),
  };
  const answered = asked.then(() => askConfirm(question));
  asked = answered;
  if (!(await answered)) return;
  for (const { key } of news) {
    if (key !== draft.key) discardSend(slug, key);
    else if (clearDraft(userStorage(), slug)) notifyDraftsChanged();
  }
}
