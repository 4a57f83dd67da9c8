/*
 * Sends the requests for task rooms and checks what the server answers. The exported calls only
 * build a path and a body; taskRoomRequest does the rest and gives either a parsed room or a
 * status with a text for the user. A refusal, an unreadable answer and a lost connection all come
 * back as a result with ok false, so callers must look at ok before they use the room.
 */
import { fetchWithTimeout, safePath } from "@core";
import { z } from "zod";

const TIMEOUT_MS = 15_000;

const text = z.string().min(1);
/**
 * A missing value stays missing, and one of a wrong type or an empty text becomes null. One bad
 * extra field thus does not make the whole room unreadable.
 */
const optionalText = text.nullish().catch(null);

const OUTCOMES = ["verified", "completed_unverified", "failed", "abandoned"] as const;
export type TaskRoomOutcome = (typeof OUTCOMES)[number];

/**
 * Only channelId, slug and state are strict; without them the room is rejected. The flags have
 * opposite defaults: isPrivate needs true or 1, while isMember holds unless it is false or 0. An
 * answer with just channelId "ch_room", slug "probe-14" and state "open" becomes a public room
 * named "probe-14" with the user as a member.
 */
const taskRoom = z
  .object({
    channelId: text,
    slug: text,
    state: z.enum(["open", "closed"]),
    name: optionalText,
    isPrivate: z
      .unknown()
      .optional()
      .transform((value) => value === true || value === 1),
    isMember: z
      .unknown()
      .optional()
      .transform((value) => value !== false && value !== 0),
    /** Where the room came from; absent for who cannot see that channel. */
    originChannelSlug: optionalText,
    originMessageId: optionalText,
    originPermalink: optionalText,
    /** The linked task of the boards, and one of its runs. */
    cwlTaskId: optionalText,
    cwlRunId: optionalText,
    /** The linked run record. */
    traceId: optionalText,
    outcome: z.enum(OUTCOMES).nullish().catch(null),
    summaryMessageId: optionalText,
    createdBy: optionalText,
    createdAt: optionalText,
    closedAt: optionalText,
  })
  .transform((room) => ({ ...room, name: room.name ?? room.slug }));

/** A channel for the work that a message asks for. */
export type TaskRoom = z.infer<typeof taskRoom>;

/**
 * The server's answer may hold the room under "room" or be the room itself. A bare room fails the
 * first shape and is read by the second.
 */
const roomAnswer = z.union([z.object({ room: taskRoom }).transform(({ room }) => room), taskRoom]);

/**
 * A status of 0 means that no answer was received. A failure can also carry a success status, when
 * the body was not a readable room.
 */
export type TaskRoomResult = { ok: true; room: TaskRoom } | { ok: false; status: number; message: string };

export const TASK_ROOM_UNAVAILABLE_TEXT = "Task rooms aren't available on this server yet.";

/**
 * Looked up by the code that the server sends; these go before the texts for a status.
 */
const ERROR_TEXTS: Readonly<Record<string, string>> = {
  origin_archived: "The original channel is archived, so a task room can't be created from it.",
  origin_message_missing: "The original message no longer exists, so this room cannot be closed back to it.",
  bind_conflict: "This room is already linked to a different task or run.",
  trace_mismatch: "That run trace doesn't match the one already linked to this room.",
  room_closed: "This room is already closed.",
  origin_membership_required: "Join the original channel first, then close this room.",
  verification_requires_run: "Verified needs a Crewline run linked to this room.",
  verification_requires_task: "Verified needs a Crewline task linked to this room.",
  verification_unavailable:
    "Crewline can't confirm the run right now. Try again, or close it as completed without verification.",
  run_not_passed: "The linked run hasn't completed, so this can't be closed as verified.",
  run_task_mismatch: "The linked run belongs to a different task.",
  run_task_unconfirmed: "Crewline couldn't confirm that the linked run belongs to this task.",
};

type Kind = "create" | "other";

const STATUS_TEXTS: Readonly<Record<number, string>> = {
  401: "Your session expired. Sign in again, then retry.",
  403: "You don't have permission to do that in this task room.",
  409: "The server could not apply that because the room changed. Reload and try again.",
};
/**
 * The same status means different things here: 404 on create is told as a server without task
 * rooms, otherwise as a room that was not found.
 */
const KIND_TEXTS: Record<Kind, Readonly<Record<number, string>>> = {
  create: {
    400: "A task room can't be created from a message inside another task room.",
    404: TASK_ROOM_UNAVAILABLE_TEXT,
  },
  other: {
    400: "The server rejected that request. Check the details and try again.",
    404: "This task room wasn't found, or you don't have access to it.",
  },
};
const OTHER_FAILURE = "Something went wrong on the server. Try again in a moment.";

const refusal = z.object({ code: optionalText, error: optionalText });

/**
 * Goes from the most exact text to the vaguest. A 409 with code "bind_conflict" tells of the other
 * link, a 409 without a known code asks for a reload, and a 500 without one ends at OTHER_FAILURE.
 */
export function taskRoomErrorText(status: number, body: unknown, kind: Kind): string {
  // A body that is no object, such as null, gives no data and leaves the choice to the status.
  const { code, error } = refusal.safeParse(body).data ?? {};
  // Either field may hold the known code, and the code field goes first.
  const known = ERROR_TEXTS[code ?? ""] ?? ERROR_TEXTS[error ?? ""];
  return known ?? KIND_TEXTS[kind][status] ?? STATUS_TEXTS[status] ?? OTHER_FAILURE;
}

async function taskRoomRequest(
  path: string,
  method: "GET" | "POST" | "PUT",
  json?: object,
  kind: Kind = "other",
): Promise<TaskRoomResult> {
  try {
    // Without a body this is undefined, and spreading it adds neither headers nor body to a GET.
    const content = json && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(json) };
    const response = await fetchWithTimeout(path, { method, ...content, timeout: TIMEOUT_MS });
    const { status, ok } = response;
    // A body that is not JSON becomes null here. Otherwise it would land in the catch below and be
    // told as a lost connection, though the server has answered.
    const answer: unknown = await response.json().catch(() => null);
    if (!ok) return { ok, status, message: taskRoomErrorText(status, answer, kind) };
    // A failed parse gives undefined instead of throwing, so a malformed room becomes an ordinary
    // failure.
    const room = roomAnswer.safeParse(answer).data;
    return room ? { ok, room } : { ok: false, status, message: "The server sent a task room this app could not read." };
  } catch {
    return { ok: false, status: 0, message: "Could not reach the server. Check your connection and try again." };
  }
}

/** Opens the room of a message; there is one for each. */
export const createTaskRoom = (channelSlug: string, messageId: string): Promise<TaskRoomResult> =>
  taskRoomRequest(safePath`/api/channels/${channelSlug}/messages/${messageId}/task-room`, "POST", {}, "create");

const roomPath = (slug: string) => safePath`/api/task-rooms/${slug}`;

export const getTaskRoom = (slug: string): Promise<TaskRoomResult> => taskRoomRequest(roomPath(slug), "GET");

/**
 * Links left out are not sent, so a caller can name just the task.
 */
export type TaskRoomLinks = Partial<Record<"cwlTaskId" | "cwlRunId" | "traceId", string>>;

export const bindTaskRoom = (slug: string, links: TaskRoomLinks): Promise<TaskRoomResult> =>
  taskRoomRequest(`${roomPath(slug)}/bind`, "PUT", links);

/** Ends the room; its summary goes to the thread that it came from. */
export const closeTaskRoom = (slug: string, outcome: TaskRoomOutcome, summary: string): Promise<TaskRoomResult> =>
  taskRoomRequest(`${roomPath(slug)}/close`, "POST", { outcome, summary });
