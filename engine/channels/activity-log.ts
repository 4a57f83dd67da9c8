import type { Chores } from "../core/chores";
import { newId } from "../core/ids";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Channel } from "./channels";

export type ActivityType =
  | "message_sent"
  | "agent_responded"
  | "task_created"
  | "task_updated"
  | "task_completed"
  | "memory_created"
  | "memory_updated"
  | "config_updated"
  | "reaction_added"
  | "orchestrator_plan"
  | "member_joined"
  | "member_left"
  | "connector_event"
  | "hook_executed"
  | "message_pinned";

export interface Author {
  id: string;
  type: "user" | "agent" | "system";
  name: string;
}

export interface Activity {
  type: ActivityType;
  actor: Author;
  summary?: string;
  /** The message that it is about, and the thread in which that stands. */
  message?: { id: string; parent_id: string | null };
  /** Something else that it is about, with which it changes and goes. */
  subjectId?: string;
  mentioned?: string[];
  at?: string;
}

/** Writes down what happened in a channel, for the activity lists of its members. */
export function logActivity(engine: Engine, channel: Channel, activity: Activity): void {
  const { actor, message } = activity;
  const isApp = actor.type === "system" || (actor.type === "agent" && engine.agents.find(actor.id)?.source === "app");
  engine.store.run(
    `INSERT INTO activities (id, channel_id, activity_type, actor_id, actor_type, actor_name, actor_kind, subject_id,
       subject_type, parent_id, summary, mentioned, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    newId("act"),
    channel.id,
    activity.type,
    actor.id,
    actor.type,
    actor.name,
    isApp ? "app" : actor.type === "agent" ? "agent" : "person",
    message?.id ?? activity.subjectId ?? null,
    message ? "message" : null,
    message?.parent_id ?? null,
    activity.summary ?? "",
    JSON.stringify(activity.mentioned ?? []),
    activity.at ?? new Date().toISOString(),
  );
}

/** There may be thousands. */
export const forgettingReplies = (store: Store, chores: Chores): ((rootId: string) => void) =>
  chores.define("deleted_thread", function* (rootId) {
    const some = "SELECT n FROM activities WHERE parent_id = ? LIMIT 10";
    while (store.run(`DELETE FROM activities WHERE n IN (${some})`, rootId)) yield;
  });
