/** How many of the rail's items are shown; where some do not fit, one place is left for "More". */
export function visibleRailItems(count: number, groupHeight: number, rowHeight: number): number {
  if (count <= 0) return 0;
  if (groupHeight <= 0 || rowHeight <= 0 || count * rowHeight <= groupHeight) return count;
  return Math.max(0, Math.floor(groupHeight / rowHeight) - 1);
}
