/**
 * Lists the slash commands and decides which typed texts the composer handles by itself. Of the
 * listed commands, parseLocalCommand knows just /plan and /goal; typed forms of the others give
 * null, like ordinary text.
 */
export interface SlashCommand {
  command: string;
  label: string;
  description: string;
}

export const SLASH_COMMANDS: readonly SlashCommand[] = [
  { command: "/goal", label: "Set a goal", description: "Keep working until a condition is met — /goal <condition>" },
  { command: "/plan", label: "Plan mode", description: "Read-only — plan before doing — /plan <task> or /plan off" },
  { command: "/new", label: "New conversation", description: "Start a new conversation" },
  { command: "/clear", label: "Clear chat", description: "Clear all messages" },
  { command: "/export", label: "Export chat", description: "Download conversation as JSON" },
  { command: "/reset", label: "Reset context", description: "Reset context, keep messages" },
  { command: "/tools", label: "Show tools", description: "Open tools panel" },
  { command: "/help", label: "Help", description: "Show available commands" },
];

/** What a typed command asks of the composer itself. */
export type LocalCommand =
  | { kind: "plan-toggle" }
  | { kind: "plan-off" }
  | { kind: "plan-task"; task: string }
  | { kind: "goal-status" }
  | { kind: "goal-clear" }
  | { kind: "goal"; condition: string };

const PLAN_OFF = ["off", "clear", "stop", "exit"];
/**
 * Wider than the list for plans: "/goal none" clears the goal, while "/plan none" makes "none" the
 * task.
 */
const GOAL_OFF = ["clear", "off", "stop", "reset", "none", "cancel"];

/** Null for every other text, which goes to the agent as it is. */
export function parseLocalCommand(text: string): LocalCommand | null {
  // The s flag lets the dot take line breaks, so a task can span lines. "/planet" stays one word
  // and matches no case, and "see /plan" fails at the anchor, which leaves the word empty.
  const [, word = "", rest = ""] = /^(\/\S*)(?:\s+(.*))?$/s.exec(text.trim()) ?? [];
  const argument = rest.trim();
  switch (word.toLowerCase()) {
    case "/plan":
      if (!argument) return { kind: "plan-toggle" };
      // The whole argument has to be an off word: "Off" ends plan mode, "Off the grid" is a task
      // and keeps its capitals.
      return PLAN_OFF.includes(argument.toLowerCase()) ? { kind: "plan-off" } : { kind: "plan-task", task: argument };
    case "/goal":
      if (!argument) return { kind: "goal-status" };
      return GOAL_OFF.includes(argument.toLowerCase()) ? { kind: "goal-clear" } : { kind: "goal", condition: argument };
    default:
      return null;
  }
}
