import type { Composer } from "./use-composer";

/** The browser's dialog for files, which buttons and commands open. */
export const ImageChooser = ({ composer: { fileInput, attach } }: { composer: Composer }) => (
  <input
    ref={fileInput}
    type="file"
    accept="image/*"
    multiple
    hidden
    onChange={({ target }) => {
      attach([...(target.files ?? [])]);
      // Else the same file could not be chosen again.
      target.value = "";
    }}
  />
);
