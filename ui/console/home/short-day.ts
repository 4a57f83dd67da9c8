/** "2025-07-04" as "7/4". */
export function shortDay(date: string): string {
  // A string without three dash-separated parts, like "2025-07", comes back unchanged.
  const [, month, day, ...rest] = date.split("-");
  return month && day && rest.length === 0 ? `${Number(month)}/${Number(day)}` : date;
}
