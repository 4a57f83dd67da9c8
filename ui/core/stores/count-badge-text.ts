/** How a badge tells a number: roughly, from ten on. */
export function countBadgeText(count: number): string {
  if (count > 99) return "99+";
  return count > 9 ? "9+" : String(count);
}
