import { readStoredJson, recordOf, textOf, writeStoredJson } from "@core";
import { openComposerDraft } from "../composer/composer-draft";
import { keepUnsentText, returnedKey, takeChannelDraft, unsentNames, unsentText } from "../drafts";
import type { Channel } from "../record";
import { begunIn, FORMER, type HalfWritten } from "./half-written";
import { addToBox } from "./put-in-box";

type Named = Pick<Channel, "slug" | "id">;

/** What is half written goes by a channel's name; this says which channel had the name when the user was last there. */
const CHANNEL_IDS = "qor:channel-ids";

const readIds = () => recordOf(readStoredJson(CHANNEL_IDS));

/** Those that have the name of one in which the user has been. */
export function namesakesOfFormer(channels: readonly Named[]): Named[] {
  const ids = readIds();
  return channels.filter(({ slug, id }) => (textOf(ids[slug]) ?? id) !== id);
}

/**
 * Notes that the user is in this channel. What they had begun in a deleted one of the same name is not for the people here
 * and is put aside; true when there was something.
 */
export async function putAsideFormer({ slug, id }: Named): Promise<boolean> {
  const ids = readIds();
  const former = textOf(ids[slug]);
  if (former === id) return false;
  writeStoredJson(CHANNEL_IDS, { ...ids, [slug]: id });
  if (!former) return false;
  // It may have come back while an input method was building a word, and still wait for that.
  addToBox(slug, takeChannelDraft(returnedKey(slug)) ?? "");
  const begun = begunIn(slug);
  const moved = begun.map(async ({ key, content, draftKey, drop }) => {
    const name = `${FORMER}${slug}:${former}:${key}`;
    keepUnsentText(name, content);
    const images = draftKey === undefined ? null : openComposerDraft(draftKey).takeImages();
    drop();
    const taken = (await images) ?? [];
    openComposerDraft(name).changeImages(() => taken);
  });
  takeChannelDraft(slug);
  const box = openComposerDraft(slug);
  box.refresh();
  void box.takeImages();
  await Promise.all(moved);
  return begun.length > 0;
}

/** What was put aside of deleted channels that had this name. */
export const begunInFormer = (slug: string): HalfWritten[] =>
  unsentNames(`${FORMER}${slug}:`).map((name) => ({
    key: name,
    content: unsentText(name) ?? "",
    draftKey: name,
    drop() {
      keepUnsentText(name, null);
      void openComposerDraft(name).takeImages();
    },
  }));

export const namesOfFormer = (): string[] => unsentNames(FORMER).map((name) => name.split(":")[1] ?? "");
