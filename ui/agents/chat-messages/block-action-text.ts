const pairsOf = (values: Readonly<Record<string, unknown>>): string =>
  Object.entries(values)
    .filter(([name, value]) => name !== "_blockId" && value !== "" && value !== undefined && value !== null)
    .map(([name, value]) => `${name}: ${String(value)}`)
    .join(", ");

/** What a press or a form in a reply says to the agent; the empty text when there is nothing to say. */
export function blockActionText(action: string, values: Readonly<Record<string, unknown>>): string {
  if (action === "save") return "";
  const pairs = pairsOf(values);
  if (action === "submit") return pairs;
  return (pairs ? `${action} (${pairs})` : action).trim();
}
