import type { ToolOutcome } from "./agent-mind";

/** What became of a tool call, in a sentence. */
export function reportOn(toolName: string, { approved, isError, result }: ToolOutcome): string {
  if (!approved) return `I did not run \`${toolName}\`: nobody allowed it.`;
  if (isError) return `\`${toolName}\` failed: ${String(result)}`;
  const facts = Object.entries(Object(result)).map(([name, value]) => `${name} ${String(value)}`);
  return `\`${toolName}\` is done: ${facts.join(", ")}.`;
}
