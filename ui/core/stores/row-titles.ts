const TITLE_LIMIT = 200;

/** A title as the user has entered it, ready to be saved; null when there is nothing to save. */
export function normaliseRenameTitle(text: string, current: string): string | null {
  const title = text.replace(/\s+/g, " ").trim().slice(0, TITLE_LIMIT);
  return title === "" || title === current ? null : title;
}

/** Where the focus goes when a row is taken out of its list: to the next one, else to the one before. */
export function pickNeighbourId(ids: readonly string[], id: string): string | null {
  const at = ids.indexOf(id);
  return at < 0 ? null : (ids[at + 1] ?? ids[at - 1] ?? null);
}
