/*
 * Chooses the placeholder of the message box and the disclaimer from the state of the chat.
 */
import type { ChatMode } from "../models";

export interface ComposerSituation {
  goalActive: boolean;
  planMode: boolean;
  mode: ChatMode;
  isOssen: boolean;
}

/**
 * A mode without an entry here falls through to the general placeholder.
 */
const MODE_PLACEHOLDERS: Partial<Record<ChatMode, string>> = {
  autonomous: "Describe a goal for the agent...",
  plan_execute: "Describe a task to plan and execute...",
};

export function composerPlaceholder({ goalActive, planMode, mode, isOssen }: ComposerSituation): string {
  // The order of the checks is the precedence: with a goal active and plan mode on, the hint is
  // the one about the goal.
  if (goalActive) return "Goal active — /goal clear to stop";
  if (planMode) return "Plan mode (read-only) — /plan off to exit";
  const forMode = MODE_PLACEHOLDERS[mode];
  if (forMode) return forMode;
  return isOssen ? "Assign a task or ask Ossen anything…" : "Type a message...  /goal  /plan  @agent";
}

export const composerDisclaimer = (isOssen: boolean): string =>
  isOssen
    ? "Ossen can browse the web, run commands, write files & perform multi-step actions for you"
    : "AI may produce inaccurate information";
