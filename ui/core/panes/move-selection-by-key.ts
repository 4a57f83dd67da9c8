/** The entry that a key leads to from the current one; null for another key, and in an empty list. */
export function moveSelectionByKey(ids: readonly string[], current: string | null, key: string): string | null {
  const at = current === null ? -1 : ids.indexOf(current);
  const last = ids.length - 1;
  const targets: Record<string, number> = {
    ArrowDown: Math.min(at + 1, last),
    ArrowUp: Math.max(at - 1, 0),
    Home: 0,
    End: last,
  };
  return ids[targets[key] ?? -1] ?? null;
}
