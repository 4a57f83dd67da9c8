/*
 * Opens a side channel for one message, links it to a task and its run, and closes it with a
 * summary posted back where the message stands. A room is a channel of type task_room plus a row
 * in task_rooms, joined by the channel's id. It starts open, can gain task, run and trace ids
 * while open, and ends closed; no route here opens it again. Looking at a room needs the right to
 * read it, binding and closing need membership, and a first close needs membership of the origin
 * as well.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { mayRead } from "./channel-access";
import type { Channel } from "./channels";
import { excerpt, type Message, messageById } from "./messages";
import { postMessage } from "./post-message";

interface TaskRoom {
  channel_id: string;
  origin_channel_id: string;
  origin_message_id: string;
  state: "open" | "closed";
  /**
   * Set on opening or by a bind; once set, later binds keep it.
   */
  cwl_task_id: string | null;
  cwl_run_id: string | null;
  trace_id: string | null;
  /**
   * Null while the room is open; closing fills it together with summary, summary_message_id and
   * closed_at.
   */
  outcome: string | null;
  summary: string | null;
  summary_message_id: string | null;
  created_by: string;
  created_at: string;
  closed_at: string | null;
}

/**
 * The keys are what closing accepts and the row stores, the values what the posted message says.
 * The enum in the close route lists the same keys, so a new outcome goes into both.
 */
const outcomes = {
  verified: "verified",
  completed_unverified: "completed, not verified",
  failed: "failed",
  abandoned: "abandoned",
} as const;

const conflict = (code: string, message: string, status = 409) => new Refusal(status, message, { code });
/**
 * Absent and null both pass and mean that there is nothing to link; an empty string is refused.
 */
const id = z.string().min(1).max(200).nullish();

export interface NewTaskRoom {
  origin: Channel;
  message: Message;
  person: Person;
  /** The first line of the message, when it is left out. */
  name?: string | null;
  cwlTaskId?: string | null;
  createdAt?: string;
}

/**
 * Makes the channel first, since the membership and the row need its id. It does not look whether
 * the message has a room already or whether the person may open one; the route below does so
 * before it calls this.
 */
export function openTaskRoom({ store, channels }: Engine, room: NewTaskRoom): Channel {
  const { origin, message, person } = room;
  const firstLine = message.content.split("\n").find((line) => line.trim()) ?? "";
  // With || an empty name falls through as well. A message of a blank line followed by "Pump
  // fails" takes its name from the latter.
  const name = room.name || excerpt(firstLine, 80) || "Task room";
  const channel = channels.create({
    name,
    slug: channels.freeSlug(`room ${name}`),
    type: "task_room",
    isPrivate: origin.is_private === 1,
    createdBy: person.id,
    createdAt: room.createdAt,
  });
  // Binding and closing let in members only, so whoever opens the room has to be one.
  channels.addMember(channel.id, { id: person.id, type: "user", role: "admin", joinedAt: room.createdAt });
  // The row takes its time from the channel, so the two agree even when no createdAt was given.
  store.run(
    `INSERT INTO task_rooms (channel_id, origin_channel_id, origin_message_id, state, cwl_task_id, created_by, created_at)
     VALUES (?, ?, ?, 'open', ?, ?, ?)`,
    channel.id,
    origin.id,
    message.id,
    room.cwlTaskId ?? null,
    person.id,
    channel.created_at,
  );
  return channel;
}

export function registerTaskRooms(api: Api, engine: Engine): void {
  const { store, channels } = engine;

  // A room as this person may see it: the same row can give different answers to two people,
  // because the origin's slug, message and link are added only for those who may read the origin.
  const record = (person: Person, room: TaskRoom) => {
    const channel = channels.byId(room.channel_id);
    const origin = channels.byId(room.origin_channel_id);
    if (!channel) throw notFound("task room");
    // Values that may be null are gathered here, so that the filter below leaves them out of the
    // answer instead of sending null.
    const known = {
      cwlTaskId: room.cwl_task_id,
      cwlRunId: room.cwl_run_id,
      traceId: room.trace_id,
      outcome: room.outcome,
      summaryMessageId: room.summary_message_id,
      closedAt: room.closed_at,
      ...(origin &&
        mayRead(engine, person, origin) && {
          originChannelSlug: origin.slug,
          originMessageId: room.origin_message_id,
          originPermalink: `qor://channel/${origin.slug}/message/${room.origin_message_id}`,
        }),
    };
    return {
      channelId: channel.id,
      slug: channel.slug,
      state: room.state,
      name: channel.name,
      isPrivate: channel.is_private === 1,
      isMember: channels.member(channel.id, person.id) !== undefined,
      createdBy: room.created_by,
      createdAt: room.created_at,
      ...Object.fromEntries(Object.entries(known).filter(([, value]) => value !== null)),
    };
  };

  // An unknown slug, a channel that is no task room and a room the person may not read all get the
  // same refusal, so the answer does not tell which it was.
  const find = (person: Person, slug: string): [Channel, TaskRoom] => {
    const channel = channels.bySlug(slug);
    const room = channel && store.get<TaskRoom>("SELECT * FROM task_rooms WHERE channel_id = ?", channel.id);
    if (!channel || !room || !mayRead(engine, person, channel)) throw notFound("task room");
    return [channel, room];
  };
  // Reading comes first: somebody who may not even read the room is told that there is none, not
  // that they should join.
  const enter = (person: Person, slug: string): [Channel, TaskRoom] => {
    const found = find(person, slug);
    if (!channels.member(found[0].id, person.id)) throw notAllowed("Join the task room first.");
    return found;
  };

  api.user("POST /api/channels/:slug/messages/:id/task-room", ({ person, params, body, reply }) => {
    const { name, cwlTaskId } = body({ name: z.string().trim().max(80).nullish(), cwlTaskId: id });
    const origin = channels.bySlug(params.slug);
    if (!origin || !channels.member(origin.id, person.id)) throw notAllowed("Join the channel first.");
    if (origin.type === "task_room") throw new Refusal(400, "A task room cannot be opened inside another one.");
    if (origin.status === "archived") throw conflict("origin_archived", "This channel is archived.");
    const message = messageById(store, params.id);
    // Not 404: the client takes that for an engine without task rooms.
    if (message?.channel_id !== origin.id) throw conflict("origin_message_missing", "The message is gone.");
    // Asking again for the same message gives the room it has, without the 201 of a new one; the
    // name and task sent this time are ignored.
    const known = store.get<TaskRoom>("SELECT * FROM task_rooms WHERE origin_message_id = ?", message.id);
    if (known) return { room: record(person, known) };
    const channel = store.write(() => openTaskRoom(engine, { origin, message, person, name, cwlTaskId }));
    reply.code(201);
    return { room: record(person, find(person, channel.slug)[1]) };
  });

  api.user("GET /api/task-rooms/:slug", ({ person, params }) => ({
    room: record(person, find(person, params.slug)[1]),
  }));

  api.user("PUT /api/task-rooms/:slug/bind", ({ person, params, body }) => {
    const [, room] = enter(person, params.slug);
    const { cwlTaskId, cwlRunId, traceId } = body({ cwlTaskId: id, cwlRunId: id, traceId: id });
    if (room.state === "closed") throw conflict("room_closed", "This task room is closed.");
    // A clash needs two values that differ. With "t1" stored, "t1" or nothing passes and "t2" is
    // refused.
    const isTaken = (known: string | null, wanted?: string | null) => known && wanted && known !== wanted;
    if (isTaken(room.cwl_task_id, cwlTaskId) || isTaken(room.cwl_run_id, cwlRunId))
      throw conflict("bind_conflict", "Another task or run is linked to this room already.");
    if (isTaken(room.trace_id, traceId)) throw conflict("trace_mismatch", "Another run record is linked to this room.");
    // What is stored wins over what is sent, so a bind fills gaps and cannot replace or clear.
    // With task "t1" stored and only run "r1" sent, the row ends with both.
    store.run(
      `UPDATE task_rooms SET cwl_task_id = coalesce(cwl_task_id, ?), cwl_run_id = coalesce(cwl_run_id, ?),
         trace_id = coalesce(trace_id, ?) WHERE channel_id = ?`,
      cwlTaskId ?? null,
      cwlRunId ?? null,
      traceId ?? null,
      room.channel_id,
    );
    // The row in hand dates from before the update, so it is read anew.
    return { room: record(person, find(person, params.slug)[1]) };
  });

  api.user("POST /api/task-rooms/:slug/close", ({ person, params, body }) => {
    const [channel, room] = enter(person, params.slug);
    const { outcome, summary } = body({
      outcome: z.enum(["verified", "completed_unverified", "failed", "abandoned"]),
      summary: z.string().trim().min(1).max(4000),
    });
    // A repeated close with the same outcome and summary gets the stored result and posts nothing
    // twice. This stands before the checks below, so a repeat still succeeds when the origin
    // message has gone since. The summary was trimmed before it was stored, so spaces around it
    // make no difference.
    if (room.state === "closed") {
      if (room.outcome !== outcome || room.summary !== summary)
        throw conflict("room_closed", "This task room is closed already.");
      return { room: record(person, room), summaryMessageId: room.summary_message_id, deduped: true };
    }
    if (outcome === "verified") refuseUnverified(engine, room);
    const message = messageById(store, room.origin_message_id);
    const origin = channels.byId(room.origin_channel_id);
    if (!message || !origin) throw conflict("origin_message_missing", "The message that this room came from is gone.");
    // The summary is posted to the origin in this person's name, so belonging to the room is not
    // enough.
    if (!channels.member(origin.id, person.id))
      throw conflict("origin_membership_required", `Join #${origin.slug} to close this room.`);
    return store.write(() => {
      // Posted before the update, which stores the new message's id. When the origin message is
      // itself a reply, the summary goes under that reply's parent, so it lands in the same
      // thread.
      const posted = postMessage(engine, {
        channel: origin,
        author: { id: person.id, type: "user", name: person.name },
        content: `#${channel.slug} is closed: ${outcomes[outcome]}.\n\n${summary}`,
        parentId: message.parent_id ?? message.id,
      });
      store.run(
        `UPDATE task_rooms SET state = 'closed', outcome = ?, summary = ?, summary_message_id = ?, closed_at = ?
         WHERE channel_id = ?`,
        outcome,
        summary,
        posted.id,
        new Date().toISOString(),
        channel.id,
      );
      return { room: record(person, find(person, params.slug)[1]), summaryMessageId: posted.id, deduped: false };
    });
  });
}

/** "Verified" needs a completed run of the linked task. */
function refuseUnverified({ runs }: Engine, room: TaskRoom): void {
  if (!room.cwl_task_id) throw conflict("verification_requires_task", "Link a task first.");
  if (!room.cwl_run_id) throw conflict("verification_requires_run", "Link a completed run first.");
  // A run that is not found passes the next two checks and is refused by the last, as it has no
  // status.
  const run = runs.get(room.cwl_run_id);
  if (run && !run.task_id) throw conflict("run_task_unconfirmed", "The linked run belongs to no task.");
  if (run && run.task_id !== room.cwl_task_id) throw conflict("run_task_mismatch", "The run belongs to another task.");
  if (run?.status !== "completed") throw conflict("run_not_passed", "The linked run has not completed.");
}
