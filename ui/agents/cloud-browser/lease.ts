/*
 * Defines a lease and checks the engine's data before the rest of the code relies on it.
 * parseLease refuses the whole lease when a field that is needed is wrong, but fills in or drops
 * the optional ones. The end reason stays free text there and becomes a sentence in endText.
 */
import { listOf } from "@core";
import { asFields, filledText, isText } from "../wire-values";

/** A browser on the engine's side that an agent uses for one conversation. */
export interface ComputerLease {
  id: string;
  status: "starting" | "active" | "ended" | "failed";
  control: "agent" | "human";
  /** Grows with each change of control. */
  epoch: number;
  startedAt: string;
  expiresAt: string;
  idleTimeoutS: number;
  /** The sites that it may reach. */
  egressAllow: readonly string[];
  endedAt: string | null;
  endReason: string | null;
  takeControlAvailable: boolean;
}

const LEASE_ID = /^[A-Za-z0-9_-]{1,64}$/;
const STATUSES = ["starting", "active", "ended", "failed"] as const;
const OWNERS = ["agent", "human"] as const;
const MAX_SITES = 60;
const IDLE_TIMEOUT_S = 300;

/**
 * Also guards the ids that are put into request paths; 1 to 64 letters, digits, "_" or "-" pass.
 */
export const isLeaseId = (value: unknown): value is string => isText(value) && LEASE_ID.test(value);

/** Null where anything is missing or of another kind. */
export function parseLease(value: unknown): ComputerLease | null {
  const fields = asFields(value);
  if (!fields) return null;
  const { id, epoch, idle_timeout_s: idle } = fields;
  // Looking the value up in the list gives it the exact literal type without a cast; an unknown
  // status is undefined and fails the check below.
  const status = STATUSES.find((known) => known === fields["status"]);
  const control = OWNERS.find((known) => known === fields["control"]);
  const startedAt = filledText(fields["started_at"]);
  const expiresAt = filledText(fields["expires_at"]);
  // Must be a whole number from 1 up: "2", 1.5 and 0 are all refused.
  const isEpoch = typeof epoch === "number" && Number.isInteger(epoch) && epoch >= 1;
  if (!isLeaseId(id) || !status || !control || !isEpoch || !startedAt || !expiresAt) return null;
  // From here on a bad field no longer costs the lease: entries that are not text are dropped from
  // the site list, and control is on offer only for an exact true.
  return {
    ...{ id, status, control, epoch, startedAt, expiresAt },
    idleTimeoutS: typeof idle === "number" ? idle : IDLE_TIMEOUT_S,
    egressAllow: listOf(fields["egress_allow"]).filter(isText).slice(0, MAX_SITES),
    endedAt: filledText(fields["ended_at"]),
    endReason: filledText(fields["end_reason"]),
    takeControlAvailable: fields["take_control_available"] === true,
  };
}

const END_TEXTS = new Map([
  ["user_stop", "You stopped the session."],
  ["agent_closed", "The agent finished and closed the browser."],
  ["idle", "The session ended after a period of inactivity."],
  ["idle_timeout", "The session ended after 5 minutes without activity."],
  ["hard_max", "The session reached its maximum length."],
  ["backend_gone", "The cloud browser stopped unexpectedly."],
  ["start_timeout", "The cloud browser took too long to start."],
]);

/**
 * A reason that is absent or not in the table gives the general sentence, so a new one from the
 * engine still reads well.
 */
export const endText = (reason: string | null): string => END_TEXTS.get(reason ?? "") ?? "The session ended.";
