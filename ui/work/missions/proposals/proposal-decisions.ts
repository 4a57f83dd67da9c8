/*
 * Remembers on this device what became of recent proposals, so that a card can start from its
 * outcome. Decisions are stored as one list of pairs of id and decision, newest first and at most
 * 50. Reading checks each pair again and skips the bad ones, since stored JSON may hold anything.
 */
import { isMissionId, readStoredJson, writeStoredJson } from "@core";
import { isRecord } from "@shared/is-record";
import type { ProposalEnd } from "./create-mission";
import { isProposalId } from "./parse-proposals";

export interface ProposalDecision {
  state: "created" | "scheduled" | ProposalEnd;
  /** Of a mission that was created. */
  missionId: string | null;
}

const KEY = "qor:missions:proposals";
const KEPT = 50;
const STATES = ["created", "scheduled", "dismissed", "expired", "decided", "unavailable"] as const;

function readPair(pair: unknown): [string, ProposalDecision][] {
  if (!Array.isArray(pair)) return [];
  const [id, decision]: unknown[] = pair;
  // Gives false or undefined for an unusable decision; either one drops the pair.
  const state = isRecord(decision) && STATES.find((known) => known === decision["state"]);
  if (!isProposalId(id) || !state) return [];
  const missionId = decision["missionId"];
  return [[id, { state, missionId: isMissionId(missionId) ? missionId.toLowerCase() : null }]];
}

function storedDecisions(): [string, ProposalDecision][] {
  const stored = readStoredJson(KEY);
  return Array.isArray(stored) ? stored.slice(0, KEPT).flatMap(readPair) : [];
}

/** What was decided here about a proposal: its card begins with it when the chat is opened again. */
export const recallProposalDecision = (proposalId: string): ProposalDecision | null =>
  storedDecisions().find(([id]) => id === proposalId)?.[1] ?? null;

export function rememberProposalDecision(proposalId: string, decision: ProposalDecision): void {
  if (!isProposalId(proposalId)) return;
  const others = storedDecisions().filter(([id]) => id !== proposalId);
  // A repeated id moves to the front with its new decision instead of standing twice. With 50
  // others stored, the oldest falls off.
  writeStoredJson(KEY, [[proposalId, decision], ...others].slice(0, KEPT));
}
