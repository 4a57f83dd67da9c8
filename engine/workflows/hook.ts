import { createHash } from "node:crypto";
import { z } from "zod";
import type { ChannelEvent, ChannelEventName } from "../channels/channel-events";
import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { Flow } from "./flow";

export const hookEvents = [
  "post_message",
  "on_task_created",
  "on_task_completed",
  "on_task_failed",
  "on_agent_respond",
  "on_idle",
  "on_record_change",
] as const satisfies ChannelEventName[];

const lines = z.array(z.string().max(200)).max(50);

export const hookConsent = z.object({ consentedSpecHash: z.string().min(1).max(200), writes: lines, egress: lines });

export const hookConditions = z.strictObject({
  content_contains: z.string().max(200).optional(),
  authorType: z.union([z.string(), z.array(z.string())]).optional(),
});

/** Lets a workflow run whenever something happens in a channel. */
export interface Hook {
  id: string;
  channel_id: string;
  flow_id: string;
  name: string;
  event: ChannelEventName;
  enabled: boolean;
  /** Goes before what has happened. */
  message: string;
  /** What an administrator has seen and agreed to; null for a hook that was made without asking. */
  consent: z.infer<typeof hookConsent> | null;
  conditions: z.infer<typeof hookConditions>;
  created_at: string;
  /** Up to when silence in the channel was told. */
  idle_since?: string;
  last_event?: ChannelEvent;
  dispatched_count: number;
  deduped_count: number;
  blocked_count: number;
}

export interface HookLog {
  id: string;
  status: "success" | "failed" | "skipped";
  event: string;
  duration_ms: number;
  error?: string;
  created_at: string;
}

export const hooksOf = (store: Store): Records<Hook> => recordsOf(store, "hook");

/** Whether its consent is for another version than the one that would run. */
export const isStale = ({ consent }: Hook, flow: Flow): boolean =>
  consent !== null && consent.consentedSpecHash !== flow.spec_hash;

/** An agent's answer is a message, too. */
const namesOf = ({ name }: ChannelEvent): ChannelEventName[] =>
  name === "on_agent_respond" ? [name, "post_message"] : [name];

export function isMeant({ event, conditions }: Hook, told: ChannelEvent): boolean {
  const { content_contains: wanted = "", authorType } = conditions;
  const authors = authorType === undefined ? [told.by] : [authorType].flat();
  const isSaid = told.text.toLowerCase().includes(wanted.trim().toLowerCase());
  return namesOf(told).includes(event) && authors.includes(told.by) && isSaid;
}

/** The same for the same event, so that it starts a hook once. Pages know the runs of a hook by how they begin. */
export const runIdOf = ({ id }: Hook, eventId: string): string =>
  `hook-${id}-${createHash("sha256").update(eventId).digest("hex").slice(0, 24)}`;

/** The hook that has started a run; "" when none has. */
export const hookOf = (runId: string): string => /^hook-(\w+)-/.exec(runId)?.[1] ?? "";
