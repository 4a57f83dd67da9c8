/*
 * Makes the two texts of a goal check: the transcript that the evaluator reads and the prompt that
 * sends the agent back to work. Messages that come out blank are left out of the transcript, and
 * clipping applies to tool arguments, not to message text.
 */
import type { ThreadMessage, ThreadPart } from "../chat-thread";

const MAX_ARGS = 200;

function clipForTranscript(value: unknown, max: number): string {
  // JSON.stringify returns undefined for functions and symbols, hence the fallback to String.
  const text = typeof value === "string" ? value : (JSON.stringify(value) ?? String(value));
  return text.length > max ? `${text.slice(0, max)}…` : text;
}

function partText(part: ThreadPart): string {
  if (part.type === "text") return part.text;
  if (part.type !== "tool-call") return "";
  const args = part.args === undefined ? "" : `: ${clipForTranscript(part.args, MAX_ARGS)}`;
  return `\n[tool ${part.toolName} called${args}]`;
}

/** The conversation as the evaluator reads it. */
export const buildGoalTranscript = (messages: readonly Pick<ThreadMessage, "role" | "parts">[]): string =>
  messages
    .map(({ role, parts }) => ({ role, text: parts.map(partText).join("").trim() }))
    .filter(({ text }) => text !== "")
    .map(({ role, text }) => `${role}: ${text}`)
    .join("\n\n");

const FOLLOW_UP =
  "The goal is not satisfied yet. Continue working toward it; do not stop until it is met, then state clearly that it is done.";

export function goalFollowUpPrompt(feedback: string): string {
  // Blank feedback gives the bare instruction, without a dangling feedback line.
  const words = feedback.trim();
  return words ? `${FOLLOW_UP}\n\nEvaluator feedback: ${words}` : FOLLOW_UP;
}
