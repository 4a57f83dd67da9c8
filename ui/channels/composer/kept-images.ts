import { draftPictures } from "@core";
import { draftPictureName, draftsWithPictures, notePictures } from "../drafts";
import { imageFrom, type PendingImage, writtenImage } from "./pending-image";

const names = new WeakMap<PendingImage, string>();

/** Under which the host has an image of a draft already: the page stands still while it hands one over. */
export const keptName = (image: PendingImage): string | undefined => names.get(image);

/** The images of one draft as the host keeps them, by their places. */
export function imagesKeptFor(key: string) {
  const handed: PendingImage[] = [];
  let wanted: readonly PendingImage[] = [];
  let isLoaded = false;
  let handing = Promise.resolve();
  const nameOf = (place: number) => draftPictureName(key, place);
  const release = (image: PendingImage | undefined, place: number) => {
    if (image && names.get(image) === nameOf(place)) names.delete(image);
  };

  /** One after the other, so that the page can be used in between. */
  async function handOver(): Promise<void> {
    for (;;) {
      const place = wanted.findIndex((image, place) => image !== handed[place]);
      const image = wanted[place];
      if (!image) break;
      release(handed[place], place);
      handed[place] = image;
      const isKept = await draftPictures.set(nameOf(place), writtenImage(image));
      if (isKept && handed[place] === image) names.set(image, nameOf(place));
    }
    // Last, so that whoever quits in between finds one twice rather than one too few.
    while (handed.length > wanted.length) {
      release(handed.pop(), handed.length);
      await draftPictures.set(nameOf(handed.length), null);
    }
  }

  return {
    isLoading: () => !isLoaded && draftsWithPictures().includes(key),
    /** Gives each as soon as it is there. */
    async load(add: (image: PendingImage, loaded: readonly PendingImage[]) => void): Promise<void> {
      for (;;) {
        const written = await draftPictures.get(nameOf(handed.length));
        if (!written) break;
        const image = imageFrom(written);
        add(image, handed);
        names.set(image, nameOf(handed.length));
        handed.push(image);
      }
      isLoaded = true;
    },
    change(images: readonly PendingImage[]): void {
      wanted = images;
      if (images.length || isLoaded) notePictures(key, images.length > 0);
      // They would take the place of those that are still on their way from the disk.
      if (!isLoaded) return;
      handing = handing.then(handOver);
    },
    whenHanded: () => handing,
  };
}
