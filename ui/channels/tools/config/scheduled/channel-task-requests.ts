/*
 * Sends the requests for a channel's scheduled tasks, their runs and grants, and the skills they
 * can use. Each request goes through ask, which takes the wording for failures and a reader that
 * turns the untyped answer into a typed value. What fails comes out as a RequestError whose text
 * can be shown as it is, with a status if the engine answered. Readers of lists drop entries
 * without a string id and fill other missing texts, so that callers need not check them.
 */
import { fetchWithTimeout, listOf, RequestError, recordOf, safePath, textOf, wasAnswered } from "@core";
import {
  parseScheduledTask,
  parseScheduledTasks,
  type ScheduledTask,
  type ScheduledTaskAction,
  scheduledTaskErrorText,
  scheduledTaskRunUrl,
  scheduledTaskUrl,
} from "../../../scheduled-tasks";

export const scheduledTaskGrantsUrl = (slug: string, taskId: string): string =>
  `${scheduledTaskUrl(slug, taskId)}/grants`;
/**
 * The grant id is encoded to stay one segment of the path: "a/b" becomes "a%2Fb".
 */
export const scheduledTaskGrantUrl = (slug: string, taskId: string, grantId: string): string =>
  `${scheduledTaskGrantsUrl(slug, taskId)}/${encodeURIComponent(grantId)}`;

/** A tool call that the runs of a task may make without asking. */
export interface ScheduledTaskGrant {
  id: string;
  tool_name: string;
  target_arg: string;
  target_value: string;
  granted_by: string;
  created_at: string;
  /** Empty as long as it holds. */
  revoked_at: string;
}

/** Something of the skill library that a task can run in place of a prompt. */
export interface SchedulableSkill {
  id: string;
  name: string;
  emoji: string;
  description: string;
}

/** What the engine says of a failure; a body that can't be read says nothing. */
export async function readErrorBody(response: Response): Promise<{ error?: string; code?: string }> {
  // json() rejects on an empty body or one that isn't JSON; null takes its place, so that the
  // status can still be reported.
  const body: unknown = await response.json().catch(() => null);
  const { error, code } = recordOf(body);
  // Spreading false adds nothing, so a field that isn't a string is left out altogether: { error:
  // 5, code: "x" } gives { code: "x" }.
  return { ...(typeof error === "string" && { error }), ...(typeof code === "string" && { code }) };
}

/**
 * Reads the body, which a Response allows only once, so it must be handed a response nobody has
 * read yet.
 */
export async function scheduledTaskResponseError(action: ScheduledTaskAction, response: Response): Promise<string> {
  const { error, code } = await readErrorBody(response);
  return scheduledTaskErrorText(action, response.status, error, code);
}

/**
 * The two messages a request needs, one for each way to fail. refused gets the response with its
 * body unread and may take its time to read it.
 */
interface Words {
  /** Why the engine refused it. */
  refused: (response: Response) => string | Promise<string>;
  /** Said when no answer came, or none that can be read. */
  unanswered: string;
}

/** Whether somebody else has changed or deleted the task meanwhile. */
export const isOutdated = (failure: unknown): boolean =>
  wasAnswered(failure) && (failure.status === 404 || failure.status === 409);

/** As `requestJson`; but here a deletion of what is gone fails, and an answer that can't be read is none. */
async function ask<T>(
  path: string,
  { json, method = "GET", makesOne }: { method?: string; makesOne?: boolean; json?: object },
  { refused, unanswered }: Words,
  read: (answer: Record<string, unknown>) => T,
): Promise<T> {
  // The reader runs inside the try as well, so an answer it rejects ends up with the same message
  // as no answer.
  try {
    // Without json this is undefined, and spreading it below adds neither a body nor a content
    // type.
    const body = json && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(json) };
    const response = await fetchWithTimeout(path, { method, makesOne, ...body });
    // Thrown within the try and caught just below, where it passes through unchanged. Its status
    // is what isOutdated looks at later.
    if (!response.ok) throw new RequestError(await refused(response), response.status);
    // Of a deletion nobody reads the answer.
    return read(method === "DELETE" ? {} : recordOf(await response.json()));
  } catch (error) {
    // Network failures, unreadable JSON and errors from the reader get the general text and no
    // status, so isOutdated doesn't take them for a task that was changed or deleted.
    throw wasAnswered(error) ? error : new RequestError(unanswered);
  }
}

/**
 * Leaves the body unread and adds only the status: "Failed to load" with 503 reads "Failed to load
 * (503)".
 */
const withStatus = (text: string) => (response: Response) => `${text} (${response.status})`;
/**
 * Unlike withStatus, this lets the engine's own error and code shape the message, along with the
 * action that was tried.
 */
const inWords = (action: ScheduledTaskAction) => (response: Response) => scheduledTaskResponseError(action, response);

/**
 * Loading and creating share this path and differ in the method.
 */
const tasksUrl = (slug: string) => safePath`/api/channels/${slug}/scheduled-tasks`;

/**
 * Throws instead of returning null, so that ask reports a success without a usable task as a
 * failure and no caller has to handle a missing one.
 */
function taskIn({ task }: Record<string, unknown>): ScheduledTask {
  const parsed = parseScheduledTask(task);
  if (!parsed) throw new Error("no task");
  return parsed;
}

export interface ChannelSchedule {
  tasks: ScheduledTask[];
  /** Whether a daily task can keep to some days. */
  weekdays: boolean;
}

/**
 * Only a literal true turns weekdays on; an engine that sends no features, or another value there,
 * counts as unable to keep to days.
 */
export const loadChannelSchedule = (slug: string): Promise<ChannelSchedule> =>
  ask(
    tasksUrl(slug),
    {},
    { refused: withStatus("Failed to load"), unanswered: "Network error loading scheduled tasks" },
    ({ tasks, features }) => ({
      tasks: parseScheduledTasks(tasks),
      weekdays: recordOf(features)["weekdays"] === true,
    }),
  );

/**
 * The warning travels beside the skills and not as an error, so a list can be shown together with
 * it.
 */
export const loadSchedulableSkills = (slug: string): Promise<{ skills: SchedulableSkill[]; warning: string | null }> =>
  ask(
    safePath`/api/channels/${slug}/schedulable-skills`,
    {},
    { refused: withStatus("Failed to load skills"), unanswered: "Network error loading skills" },
    ({ skills, warning }) => ({
      skills: listOf(skills).flatMap((entry) => {
        const { id, name, emoji, description } = recordOf(entry);
        // The empty array makes flatMap leave the entry out. An entry with only the id "a" stays,
        // with "a" as its name and empty texts for the rest.
        if (typeof id !== "string") return [];
        return {
          id,
          ...{ name: textOf(name) ?? id, emoji: textOf(emoji) ?? "", description: textOf(description) ?? "" },
        };
      }),
      warning: textOf(warning) ?? null,
    }),
  );

/** What the engine is told of a new task. */
export interface NewChannelTask {
  agent_id: string;
  prompt?: string;
  skill_id?: string;
  schedule_kind: ScheduledTask["schedule_kind"];
  /**
   * Its meaning depends on the kind: "15" is minutes for an interval. A daily "07:00" is in UTC
   * when sent alone, but a daily time sent with timezone and weekdays is the local time in that
   * zone.
   */
  schedule_value: string;
  timezone?: string;
  weekdays?: number[];
}

/**
 * The only request that sets makesOne, which ask passes on to fetchWithTimeout. The answer is the
 * stored task with the id the engine gave it.
 */
export const createChannelTask = (slug: string, task: NewChannelTask): Promise<ScheduledTask> =>
  ask(
    tasksUrl(slug),
    { method: "POST", makesOne: true, json: task },
    { refused: withStatus("Failed to create"), unanswered: "Network error creating task" },
    taskIn,
  );

/**
 * Sends the wanted state and not a toggle, so the same request sent twice ends in the same state.
 */
export const switchChannelTask = (slug: string, id: string, enabled: boolean): Promise<ScheduledTask> =>
  ask(
    scheduledTaskUrl(slug, id),
    { method: "PUT", json: { enabled } },
    { refused: inWords("edit"), unanswered: "Network error updating task" },
    taskIn,
  );

/**
 * A task that is already gone is refused with an error here, and the list then takes the task back
 * and reloads.
 */
export const deleteChannelTask = (slug: string, id: string): Promise<void> =>
  ask(
    scheduledTaskUrl(slug, id),
    { method: "DELETE" },
    { refused: inWords("delete"), unanswered: "Network error deleting task" },
    () => undefined,
  );

/** The id of the run, if the engine names it. */
export const runChannelTask = (slug: string, id: string): Promise<{ runId: string | null; accepted: boolean }> =>
  ask(
    scheduledTaskRunUrl(slug, id),
    { method: "POST" },
    { refused: inWords("run"), unanswered: "Network error starting the run." },
    ({ run_id, accepted }) => ({ runId: textOf(run_id) ?? null, accepted: accepted !== false }),
  );

/**
 * The id is required because revoking a grant needs it. A missing revoked_at becomes an empty
 * text, so such a grant counts as still holding.
 */
export const parseScheduledTaskGrants = (answer: unknown): ScheduledTaskGrant[] =>
  listOf(recordOf(answer)["grants"]).flatMap((entry) => {
    const { id, tool_name, target_arg, target_value, granted_by, created_at, revoked_at } = recordOf(entry);
    if (typeof id !== "string") return [];
    return {
      id,
      ...{ tool_name: textOf(tool_name) ?? "", target_arg: textOf(target_arg) ?? "" },
      ...{ target_value: textOf(target_value) ?? "", granted_by: textOf(granted_by) ?? "" },
      ...{ created_at: textOf(created_at) ?? "", revoked_at: textOf(revoked_at) ?? "" },
    };
  });

export const loadTaskGrants = (slug: string, taskId: string): Promise<ScheduledTaskGrant[]> =>
  ask(
    scheduledTaskGrantsUrl(slug, taskId),
    {},
    { refused: inWords("grants"), unanswered: "Network error loading grants." },
    parseScheduledTaskGrants,
  );

/**
 * Resolves without a value; the answer isn't read, so a caller has to update its own list of
 * grants.
 */
export const revokeTaskGrant = (slug: string, taskId: string, grantId: string): Promise<void> =>
  ask(
    scheduledTaskGrantUrl(slug, taskId, grantId),
    { method: "DELETE" },
    { refused: inWords("revoke"), unanswered: "Network error revoking the grant." },
    () => undefined,
  );
