/*
 * Talks to the engine's scheduled-task routes and turns its answers into checked records or typed
 * errors. A request goes through one function that reports the status without judging it; the
 * answer is then either accepted, read as a missing feature or thrown as an error with the
 * engine's words. Only after that is the body parsed, so callers get a usable record or an
 * exception. Running a task has a second route, through its channel, for services that lack the
 * first.
 */
import { AGENT_RECORDS, fetchShared, fetchWithTimeout, listOf, openAgentRecords, recordOf, textOf } from "@core";
import { parseScheduledTasks, scheduledTaskRunUrl } from "../../channels";
import { ScheduledApiError, UnavailableError } from "./scheduled-errors";
import {
  parseScheduledRun,
  parseScheduledTask,
  parseScheduledTaskPreview,
  type ScheduledRun,
  type ScheduledTask,
  type ScheduledTaskPreview,
} from "./scheduled-records";

const ROOT = "/api/user/scheduled-tasks";
/**
 * Encoding keeps an id within one path segment: "a/b" becomes "a%2Fb".
 */
const pathOf = (id: string) => `${ROOT}/${encodeURIComponent(id)}`;

interface Answer {
  status: number;
  ok: boolean;
  body: Record<string, unknown>;
}

async function ask(path: string, method = "GET", json?: object): Promise<Answer> {
  const response = await fetchWithTimeout(path, {
    method,
    ...(json && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(json) }),
  });
  // A body that is not JSON, such as the empty one that may follow a deletion, does not fail the
  // call; the status can still be judged.
  const body: unknown = await response.json().catch(() => null);
  return { status: response.status, ok: response.ok, body: recordOf(body) };
}

/** A service without scheduled tasks, or without this part of them, knows no such path. */
const isMissing = ({ status, body: { code, error } }: Answer): boolean =>
  status === 404 &&
  (code === "feature_disabled" || (code === undefined && (error === undefined || error === "Not found")));

const errorOf = ({ status, body }: Answer) =>
  new ScheduledApiError(status, textOf(body["error"]), textOf(body["code"]));

/**
 * A 404 is an ordinary error unless the caller asks for the feature check. Even then only a
 * missing route becomes an UnavailableError: the code "feature_disabled", or no code and either no
 * error text or a plain "Not found". A 404 with any other code or text keeps its own meaning.
 */
function succeeded(answer: Answer, { checksFeature = false } = {}): Answer {
  if (answer.ok) return answer;
  throw checksFeature && isMissing(answer) ? new UnavailableError() : errorOf(answer);
}

function taskIn(answer: Answer): ScheduledTask {
  const task = parseScheduledTask(answer.body["task"]);
  // A success status is not enough: without a readable task this throws, so callers need no check
  // for null.
  if (!task) throw new ScheduledApiError(answer.status, "Unreadable response from the engine");
  return task;
}

export async function listScheduledTasks(): Promise<{ tasks: ScheduledTask[]; defaultTimezone: string | null }> {
  const answer = await ask(ROOT);
  // The root path names no single task, so any 404 here means that the feature is absent. It has
  // to come before succeeded, which would throw the general error, and the alerts poll stops only
  // for this one.
  if (answer.status === 404) throw new UnavailableError();
  const { tasks, default_timezone: zone } = succeeded(answer).body;
  return {
    tasks: parseScheduledTasks(tasks),
    defaultTimezone: textOf(zone) ?? null,
  };
}

/** Newest first; without a task those of all. */
export async function listScheduledRuns({
  taskId,
  limit,
}: {
  taskId?: string;
  limit?: number;
} = {}): Promise<ScheduledRun[]> {
  // No limit, or 0, leaves the choice to the engine; 20.7 is sent as 20.
  const query = limit ? `?limit=${Math.floor(limit)}` : "";
  const { body } = succeeded(await ask(`${taskId ? pathOf(taskId) : ROOT}/runs${query}`));
  // An entry that cannot be read is left out and does not spoil the rest of the list.
  return listOf(body["runs"]).flatMap((entry) => parseScheduledRun(entry) ?? []);
}

export type ScheduledTaskPatch = { enabled?: boolean; prompt?: string } & Partial<
  Pick<ScheduledTask, "schedule_kind" | "schedule_value" | "timezone">
>;

export const updateScheduledTask = async (id: string, patch: ScheduledTaskPatch): Promise<ScheduledTask> =>
  taskIn(succeeded(await ask(pathOf(id), "PUT", patch)));

export async function deleteScheduledTask(id: string): Promise<void> {
  succeeded(await ask(pathOf(id), "DELETE"));
}

export interface ScheduledTaskPreviewInput {
  instructions: string;
  /** When, in the user's own words. */
  schedule: string;
  timezone?: string;
  mode: ScheduledTask["mode"];
  agentId: string;
  scope: "personal" | { channelSlug: string };
}

export async function previewScheduledTask(input: ScheduledTaskPreviewInput): Promise<ScheduledTaskPreview> {
  const answer = succeeded(await ask(`${ROOT}/preview`, "POST", input), { checksFeature: true });
  // The preview is the body itself, while a task comes nested under "task".
  const preview = parseScheduledTaskPreview(answer.body);
  if (!preview) throw new ScheduledApiError(answer.status, "Unreadable preview from the engine");
  return preview;
}

/**
 * Sends the preview's id alone, not the instructions or the schedule again. A preview that has
 * expired or been superseded therefore fails here and has to be made anew.
 */
export const createScheduledTaskFromPreview = async (previewId: string): Promise<ScheduledTask> =>
  taskIn(succeeded(await ask(ROOT, "POST", { previewId }), { checksFeature: true }));

/**
 * The id is null when the run was started but the answer named none.
 */
export interface StartedRun {
  runId: string | null;
  via: "user" | "channel";
}

export async function runScheduledTaskNow({ id, scope, channel_slug: slug }: ScheduledTask): Promise<StartedRun> {
  const answer = await ask(`${pathOf(id)}/run`, "POST");
  // Tests for a missing route before succeeded can throw, since only that leads on to the channel.
  // Any other failure, a refusal for instance, is thrown here and not retried there.
  if (!isMissing(answer)) return { runId: textOf(succeeded(answer).body["runId"]) ?? null, via: "user" };
  // A service that runs no task for a person may still run one in its channel.
  if (scope !== "channel" || !slug) throw new UnavailableError();
  const { body } = succeeded(await ask(scheduledTaskRunUrl(slug, id), "POST"));
  // This route can refuse with a success status. Raising a 409 makes that a failure like the
  // others; an answer without "accepted" counts as accepted.
  if (body["accepted"] === false) throw new ScheduledApiError(409, "The run was not accepted.", "not_accepted");
  return { runId: textOf(body["run_id"]) ?? null, via: "channel" };
}

export interface AgentChoice {
  id: string;
  name: string;
}

/** The agents that the user may send to work. */
export async function listUnlockedAgents(): Promise<AgentChoice[]> {
  return openAgentRecords(await fetchShared(AGENT_RECORDS, "all")).flatMap(({ id, name }) => {
    // An agent without a readable id is left out, and one without a name is shown by its id.
    const known = textOf(id);
    return known ? [{ id: known, name: textOf(name) ?? known }] : [];
  });
}
