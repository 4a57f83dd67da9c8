/*
 * Finds a task's id in links and in the results of an agent's tools. Named fields are tried first
 * and the raw text last, and each way accepts only ids of the same shape.
 */
import { recordOf } from "@core";

/**
 * One letter or digit and 7 to 63 more characters, so 8 to 64 in all.
 */
const TASK_ID = /^[A-Za-z0-9][\w-]{7,63}$/;
const TASK_TOOL = /^task_(create|get|update|comment|assign|move|complete|claim)$/;
/**
 * Without the lookahead, a longer run would match by its first 64 characters.
 */
const ID_IN_LINK = /[?&]task=([A-Za-z0-9][\w-]{7,63})(?![\w-])/;
const ID_IN_JSON = /"(?:task_?id|id)"\s*:\s*"([A-Za-z0-9][\w-]{7,63})"/i;

/** "TASK-12". */
export const isCrewlineTaskKey = (text: string): boolean => /^TASK-\d+$/i.test(text);

const taskIdOf = (value: unknown): string | null => (typeof value === "string" && TASK_ID.test(value) ? value : null);

/** The task that a link to the boards names. */
export const crewlineTaskIdFromUrl = (url: unknown): string | null =>
  typeof url === "string" && URL.canParse(url) ? taskIdOf(new URL(url).searchParams.get("task")) : null;

/**
 * JSON.stringify throws on a cycle and gives undefined for a function; both end as empty text, in
 * which nothing is found.
 */
function textOfResult(result: unknown): string {
  if (typeof result === "string") return result;
  try {
    return JSON.stringify(result) ?? "";
  } catch {
    return "";
  }
}

/** The task that an agent's call has worked on. */
export function crewlineTaskIdFromToolResult(toolName: string, result: unknown): string | null {
  if (!TASK_TOOL.test(toolName) || !result) return null;
  const answer = recordOf(result);
  const [task, data] = [recordOf(answer["task"]), recordOf(answer["data"])];
  const link = answer["url"] ?? answer["taskUrl"] ?? answer["link"] ?? data["url"] ?? task["url"];
  const ids = [answer["taskId"], answer["id"], task["id"], data["id"], recordOf(data["task"])["id"], data["taskId"]];
  // A link wins over the fields, which are tried in the order listed.
  const known = crewlineTaskIdFromUrl(link) ?? ids.map(taskIdOf).find(Boolean);
  if (known) return known;
  const text = textOfResult(result);
  return (ID_IN_LINK.exec(text) ?? ID_IN_JSON.exec(text))?.[1] ?? null;
}
