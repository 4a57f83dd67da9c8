/** The text of a failed request, as it is shown to the user. */
export function failureText(failure: unknown, otherwise = "Something went wrong"): string {
  const text = failure instanceof Error ? failure.message : String(failure ?? "");
  return text.trim() || otherwise;
}
