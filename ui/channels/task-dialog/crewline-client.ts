/*
 * Talks to the Crewline API: lists agents and boards, and creates tasks. Each call goes through
 * `crewlineRequest`, which unwraps the `data` of a good answer and throws with a readable reason
 * on a refusal. What comes back is checked by the schemas, which forgive optional fields but
 * insist on an id.
 */
import { fetchWithTimeout } from "@core";
import { z } from "zod";
import type { TaskFields } from "./task-fields";

const TIMEOUT_MS = 20_000;
const MAX_DETAIL = 180;

const text = z.string();
/**
 * A missing value or one of the wrong type becomes null, so it cannot fail the whole entry.
 */
const optionalText = text.nullish().catch(null);
/**
 * Ids may come as numbers; 7 becomes "7", so later comparisons deal with text only.
 */
const idText = z.union([text, z.number()]).transform(String);

const crewlineAgent = z.object({
  id: text,
  name: text,
  status: optionalText,
  /** "human", "team", or a kind of agent. */
  agentType: optionalText,
  assignable: z.boolean().optional().catch(undefined),
  nonAssignableReason: optionalText,
});

/** A member of the task boards: a person, a team or an agent. */
export type CrewlineAgent = z.infer<typeof crewlineAgent>;

const crewlineBoard = z
  .object({ id: idText, name: optionalText, title: optionalText })
  .transform(({ id, name, title }) => ({ id, name: name || title || "Board" }));

export type CrewlineBoard = z.infer<typeof crewlineBoard>;

const createdTask = z
  .object({ id: idText, taskKey: optionalText, key: optionalText })
  .transform(({ id, taskKey, key }) => ({ id, key: taskKey || key || null }));

/** What is known of a task right after it was made. */
export type CreatedCrewlineTask = z.infer<typeof createdTask>;

const answerOf = z.object({ data: z.unknown() });
/**
 * A refusal may give its reason as plain text or as an object with a `message`.
 */
const reason = z.union([text, z.object({ message: text }).transform(({ message }) => message)]);
const refusal = z.object({ error: reason }).transform(({ error }) => error);

async function crewlineRequest(path: string, init: { method?: string; body?: string } = {}): Promise<unknown> {
  const response = await fetchWithTimeout(`/api/crewline${path}`, {
    ...init,
    headers: { "Content-Type": "application/json" },
    timeout: TIMEOUT_MS,
  });
  const answer: unknown = await response.json().catch(() => null);
  // Without `data` this is undefined, which `listOf` turns into an empty list and
  // `createCrewlineTask` into an error.
  if (response.ok) return answerOf.safeParse(answer).data?.data;
  const detail = refusal.safeParse(answer).data?.slice(0, MAX_DETAIL);
  // A 409 with the error "Key taken" reads "Crewline API 409 Conflict — Key taken". The trim is
  // for answers with an empty status text.
  const status = `Crewline API ${response.status} ${response.statusText}`.trim();
  throw new Error(detail ? `${status} — ${detail}` : status);
}

/**
 * An entry that does not parse is dropped alone, and the others stay.
 */
const listOf = <T>(entry: z.ZodType<T>, list: unknown): T[] =>
  Array.isArray(list) ? list.flatMap((value: unknown) => entry.safeParse(value).data ?? []) : [];

export const listCrewlineAgents = async (): Promise<CrewlineAgent[]> =>
  listOf(crewlineAgent, await crewlineRequest("/agents"));

export const listCrewlineBoards = async (): Promise<CrewlineBoard[]> =>
  listOf(crewlineBoard, await crewlineRequest("/boards"));

export async function createCrewlineTask(fields: TaskFields): Promise<CreatedCrewlineTask> {
  const task = createdTask.safeParse(await crewlineRequest("/tasks", { method: "POST", body: JSON.stringify(fields) }));
  if (!task.success) throw new Error("Crewline sent a task that this app could not read.");
  return task.data;
}
