import { localStore, userStorage } from "@core";
import { createStore, type StoreApi } from "zustand/vanilla";
import { clearDraft, DRAFT_KEY_PREFIX, notifyDraftsChanged, saveDraft } from "../drafts";
import type { Skin } from "../record";
import { imagesKeptFor } from "./kept-images";
import { attachableImages, type PendingImage, readImage } from "./pending-image";

export interface DraftContent {
  text: string;
  images: readonly PendingImage[];
}

/**
 * What is written and not sent yet. It outlives its composer: a send that fails after the user has gone to another
 * channel puts everything back here, and a text that storage did not take is still there on the way back.
 */
export interface ComposerDraft {
  content: StoreApi<DraftContent>;
  setText: (text: string, skin: Skin) => void;
  changeImages: (change: (images: readonly PendingImage[]) => readonly PendingImage[]) => void;
  isBringingImages: () => boolean;
  /** With what is still on its way from the disk. */
  allImages: () => Promise<readonly PendingImage[]>;
  /** The same, and empties the list. */
  takeImages: () => Promise<readonly PendingImage[]>;
  /** Until its images would be there again after a restart. */
  whenKept: () => Promise<void>;
  /** Adds those of the files that can be attached. */
  attach: (files: Iterable<File>) => void;
  /** Takes over what another window or the drafts view has done to the stored text. */
  refresh: () => void;
}

function storedText(key: string): string | null {
  try {
    return userStorage().getItem(DRAFT_KEY_PREFIX + key) ?? "";
  } catch {
    return null;
  }
}

/** False when the storage is full or blocked. The classic look notes no time and tells nobody. */
function store(key: string, text: string, skin: Skin): boolean {
  if (skin !== "new") return localStore.set(DRAFT_KEY_PREFIX + key, text || null);
  try {
    return saveDraft(userStorage(), key, text);
  } catch {
    return false;
  }
}

/** Without a key nothing is stored, and the draft ends with its composer. */
function createDraft(key?: string): ComposerDraft {
  // The text as storage had it when it was last read or written. Only another one means that somebody else changed it.
  let known = "";
  const content = createStore<DraftContent>(() => ({ text: "", images: [] }));
  const keeper = key === undefined ? null : imagesKeptFor(key);
  const changeImages: ComposerDraft["changeImages"] = (change) => {
    const images = change(content.getState().images);
    content.setState({ images });
    keeper?.change(images);
  };
  // They come before those that have been chosen meanwhile.
  const bringImage = (image: PendingImage, brought: readonly PendingImage[]) =>
    content.setState(({ images }) => ({
      images: images.toSpliced(images.filter((other) => brought.includes(other)).length, 0, image),
    }));
  const opening = keeper?.load(bringImage).then(() => keeper.change(content.getState().images));
  /** Files that are being read. */
  let reading: Promise<void> | null = null;
  /** In the order in which they were chosen, one by one: the page stands still while the browser hands one over. */
  const read = async (files: readonly File[]) => {
    await reading;
    for (const file of files) {
      // A file that only claims to be an image is left out, like any other.
      const image = await readImage(file).catch(() => null);
      if (image) changeImages((before) => [...before, image]);
    }
  };
  const allImages = async () => {
    await opening;
    while (reading) await reading;
    return content.getState().images;
  };
  return {
    content,
    setText(text, skin) {
      content.setState({ text });
      if (key === undefined || text === known || !store(key, text, skin)) return;
      known = text;
      if (skin === "new") notifyDraftsChanged();
    },
    changeImages,
    isBringingImages: () => reading !== null || (keeper?.isLoading() ?? false),
    allImages,
    async takeImages() {
      await allImages();
      // Whoever else asks meanwhile gets none of them.
      const { images } = content.getState();
      changeImages(() => []);
      return images;
    },
    async whenKept() {
      await allImages();
      await keeper?.whenHanded();
    },
    attach(files) {
      const all = read(attachableImages(files)).then(() => {
        if (reading === all) reading = null;
      });
      reading = all;
    },
    refresh() {
      const text = key === undefined ? null : storedText(key);
      if (text === null || text === known) return;
      known = text;
      content.setState({ text });
    },
  };
}

const drafts = new Map<string, ComposerDraft>();
window.addEventListener("pagehide", (event) =>
  event.waitUntil?.(Promise.all([...drafts.values()].map((draft) => draft.whenKept()))),
);

export function openComposerDraft(key?: string): ComposerDraft {
  if (key === undefined) return createDraft();
  const draft = drafts.get(key) ?? createDraft(key);
  drafts.set(key, draft);
  return draft;
}

/** Nobody wants it any more, with its pictures. */
export function dropDraft(key: string): void {
  void openComposerDraft(key).takeImages();
  if (clearDraft(userStorage(), key)) notifyDraftsChanged();
}
