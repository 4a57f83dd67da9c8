import { recordOf, textOf } from "@core";

/** One run that an automation has started. */
export interface HookRun {
  id: string;
  status: string;
  createdAt: string;
  inputText: string | undefined;
  error: string | undefined;
}

export function parseHookRun(execution: unknown): HookRun {
  const run = recordOf(execution);
  return {
    id: textOf(run["id"]) ?? "",
    status: textOf(run["status"]) ?? "",
    createdAt: textOf(run["created_at"]) ?? "",
    inputText: textOf(run["input_text"]),
    error: textOf(run["error_message"]),
  };
}

/** The engine names the runs of a hook after it. */
export const isHookExecution = (executionId: string, hookId: string): boolean =>
  executionId.startsWith(`hook-${hookId.replace(/[^\w-]/g, "")}-`);

const SOURCE = /\[source:\s*#([a-z0-9][a-z0-9-]*)(?:\/([\w-]+))?\s*\]/gi;

/** The channel from which a run was started, and the message that did it. Its own words may hold a tag, too: the last counts. */
export function parseRunSource(text: string | undefined): { slug: string; messageId: string | null } | null {
  const found = [...(text ?? "").matchAll(SOURCE)].at(-1);
  return found?.[1] ? { slug: found[1].toLowerCase(), messageId: found[2] ?? null } : null;
}

const AUTOMATION_RUN_STATUS_LABELS: ReadonlyMap<string, string> = new Map([
  ["running", "Running"],
  ["completed", "Completed"],
  ["failed", "Failed"],
  ["waiting", "Waiting"],
  ["awaiting_input", "Waiting for input"],
  ["handoff", "Handed to a human"],
]);

export const runStatusLabel = (status: string): string => AUTOMATION_RUN_STATUS_LABELS.get(status) ?? status;
