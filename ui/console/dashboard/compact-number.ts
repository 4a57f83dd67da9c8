/** A number as short as a chart or a card can hold it: 1.3M, 4.2K, 999. */
export function formatCompactNumber(number: number | null | undefined): string {
  if (!number) return "0";
  if (number >= 1_000_000) return `${(number / 1_000_000).toFixed(1)}M`;
  return number >= 1000 ? `${(number / 1000).toFixed(1)}K` : String(number);
}
