import { newClientRequestId } from "@core";
import { formatMissionTime, type MissionProjection, type WaitOption } from "../mission";
import type { MissionNote } from "../requests/mission-messages";
import type { WaitDecision, WaitOutcome } from "../requests/resolve-mission-wait";

/** An approval or a question on which a mission waits. */
export interface MissionWaitItem {
  waitId: string;
  taskId: string;
  taskKey: string | null;
  category: "approval" | "input";
  actionRef: string | null;
  question: string;
  options: WaitOption[];
  /** When it was asked, or until when it can be answered. */
  meta: string;
}

const timed = (word: string, time: string | null) => {
  const text = formatMissionTime(time);
  return text && `${word} ${text}`;
};

export const missionWaitItems = ({ pendingApprovals, pendingInputs }: MissionProjection): MissionWaitItem[] => [
  ...pendingApprovals.map(({ approvalId, dueAt, ...wait }) => ({
    ...wait,
    waitId: approvalId,
    category: "approval" as const,
    meta: timed("due", dueAt),
  })),
  ...pendingInputs.map(({ askedAt, ...wait }) => ({
    ...wait,
    category: "input" as const,
    meta: timed("asked", askedAt),
  })),
];

export const waitingTotal = (mission: Pick<MissionProjection, "pendingApprovalsTotal" | "pendingInputsTotal">) =>
  mission.pendingApprovalsTotal + mission.pendingInputsTotal;

export type MissionWaitCardState =
  | {
      phase: "open";
      busy: string | null;
      note: MissionNote | null;
      /** The options that the engine takes, once it has said that it wants one. */
      pick: string[] | null;
      pickApprove: boolean | null;
    }
  | { phase: "final"; note: MissionNote };

export const OPEN_WAIT: MissionWaitCardState = { phase: "open", busy: null, note: null, pick: null, pickApprove: null };

/** Names the button that sent a decision. */
export function busyKeyOf(decision: WaitDecision): string {
  if ("answer" in decision) return "answer";
  const { approve, optionId } = decision;
  if (approve === undefined) return `option:${optionId}`;
  return [approve ? "approve" : "reject", ...(optionId ? [optionId] : [])].join(":");
}

export function waitOutcomeCardState(outcome: WaitOutcome, decision: WaitDecision): MissionWaitCardState {
  const { kind, note } = outcome;
  if (kind === "pick") {
    const pickApprove = "answer" in decision ? null : (decision.approve ?? null);
    return { phase: "open", busy: null, note, pick: outcome.optionIds ?? [], pickApprove };
  }
  return kind === "changed" || kind === "error" ? { ...OPEN_WAIT, note } : { phase: "final", note };
}

const KEPT_CARDS = 200;
const cardIds = new Map<string, string>();

/** The same for each try of one card, by which the engine knows that it hears one decision twice. */
export function waitCardId(missionId: string, { waitId, actionRef }: MissionWaitItem, surface: string): string {
  const key = JSON.stringify([missionId, waitId, actionRef, surface]);
  const known = cardIds.get(key);
  if (known) return known;
  const id = newClientRequestId();
  cardIds.set(key, id);
  const [oldest] = cardIds.keys();
  if (cardIds.size > KEPT_CARDS && oldest) cardIds.delete(oldest);
  return id;
}
