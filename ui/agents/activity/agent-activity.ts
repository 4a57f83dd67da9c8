/*
 * Holds what the page knows of agents at work: their turns, their parked approvals and their
 * presence in chats of their own. Frames are parsed and handed to the turn store, and each store
 * reports whether anything changed. Only then does `tellIf` empty the cache of working states and
 * call the listeners. The hooks read through `useSyncExternalStore`, so whatever they read must
 * stay the same object until something has changed.
 */
import { bridge, perUser } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { useSyncExternalStore } from "react";
import { parseAgentActivityEvent } from "./agent-activity-event";
import { AgentTurns, type AgentTurnView, NO_TURNS } from "./agent-turns";
import { type ParkEntry, type ParkedApproval, ParkedApprovals } from "./parked-approvals";

/** An agent that answers in a chat of its own, whose turns come through no channel. */
export interface RuntimePresence {
  agentId: string;
  startedAt: number;
  lastSignalAt: number;
  tool?: string | null;
}

export interface AgentWorkingState {
  working: boolean;
  source: "stream" | "invoke" | "runtime" | "none";
  turns: readonly AgentTurnView[];
}

/**
 * Silence is noticed only on a tick, so a lost or dropped turn can show up to five seconds late.
 */
const TICK_MS = 5000;
const IDLE: AgentWorkingState = { working: false, source: "none", turns: NO_TURNS };

// What all screens of the page know of agents at work.
const listeners = new Set<() => void>();
/**
 * Keeps each answer until the next change. A new object on every read would look like a change to
 * `useSyncExternalStore` and make it draw without end.
 */
const workingStates = new Map<string, AgentWorkingState>();
const tellAll = () => tellIf(true);
const turns = perUser(new AgentTurns(() => Date.now()), tellAll);
const parked = perUser(new ParkedApprovals(), tellAll);
const presence = perUser(new Map<string, RuntimePresence>(), tellAll);
let isFed = false;
let ticking: ReturnType<typeof setInterval> | undefined;

function tellIf(changed: boolean): void {
  if (!changed) return;
  // Must come before the calls, since listeners read at once and would get the old answers.
  workingStates.clear();
  // Goes over a copy, because a Set being walked also visits entries added on the way, such as a
  // listener that leaves and joins again.
  for (const listener of [...listeners]) listener();
}

/**
 * A turn is spared only by a park in its own channel that names its agent; a park without an agent
 * holds nothing.
 */
const tick = () =>
  tellIf(turns.tick((channel, agent) => parked.inChannel(channel).some(({ agentSlug }) => agentSlug === agent)));

export function ingestAgentChannelEvent(frame: ChannelEvent): void {
  const event = parseAgentActivityEvent(frame);
  if (event) tellIf(turns.ingest(event));
}

/** Follows the frames of every channel for as long as the page lives. */
export function startAgentActivityFeed(): void {
  const subscribe = bridge()?.onChannelEvent;
  // Without a bridge the flag stays false, so the next subscriber tries again; once set, it keeps
  // frames from being taken in twice.
  if (isFed || !subscribe) return;
  isFed = true;
  subscribe(ingestAgentChannelEvent);
}

export function subscribeAgentActivity(listener: () => void): () => void {
  startAgentActivityFeed();
  listeners.add(listener);
  // All listeners share one interval. It stops with the last of them, while frames are still taken
  // in.
  ticking ??= setInterval(tick, TICK_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(ticking);
    ticking = undefined;
  };
}

/** Shows an agent as starting before its first frame comes. */
export const noteAgentInvoke = (channelSlug: string, agentSlug: string, parentId?: string | null): void =>
  tellIf(turns.invoke(channelSlug, agentSlug, parentId));

export const listChannelAgentTurns = (channelSlug: string): readonly AgentTurnView[] => turns.inChannel(channelSlug);

/**
 * Turns in the asked channel come first, and one that has answered is enough for "stream";
 * "invoke" means that all are still starting. Without a channel, a turn anywhere counts as
 * "stream" and the list stays empty. Presence is asked last.
 */
function readWorkingState(agentSlug: string, channelSlug: string | null): AgentWorkingState {
  if (channelSlug) {
    const own = turns.inChannel(channelSlug).filter((turn) => turn.agentSlug === agentSlug);
    const source = own.some(({ starting }) => !starting) ? "stream" : "invoke";
    if (own.length) return { working: true, source, turns: own };
  } else if (turns.isWorking(agentSlug)) return { working: true, source: "stream", turns: NO_TURNS };
  const isAnswering = [...presence.values()].some(({ agentId }) => agentId === agentSlug);
  return isAnswering ? { working: true, source: "runtime", turns: NO_TURNS } : IDLE;
}

export function getAgentWorkingState(
  agentSlug: string | null | undefined,
  channelSlug: string | null,
): AgentWorkingState {
  if (!agentSlug) return IDLE;
  // The separator keeps pairs apart that would otherwise join to the same text, such as "ab" with
  // "c" and "a" with "bc".
  const key = `${agentSlug}\0${channelSlug ?? ""}`;
  const known = workingStates.get(key);
  if (known) return known;
  const state = readWorkingState(agentSlug, channelSlug);
  workingStates.set(key, state);
  return state;
}

export const setParkedApproval = (...change: Parameters<ParkedApprovals["set"]>): void => tellIf(parked.set(...change));

export const syncParkedApprovals = (channelSlug: string, approvals: readonly ParkedApproval[]): void =>
  tellIf(parked.sync(channelSlug, approvals));

export const clearChannelParks = (channelSlug: string): void => tellIf(parked.clear(channelSlug));

export const getRuntimePresence = (key: string): RuntimePresence | null => presence.get(key) ?? null;

export function setRuntimePresence(key: string, entry: RuntimePresence | null): void {
  const known = presence.get(key);
  // Removing an entry that does not exist compares undefined with undefined throughout, so it ends
  // here without a redraw.
  const isSame =
    known?.agentId === entry?.agentId &&
    known?.startedAt === entry?.startedAt &&
    known?.lastSignalAt === entry?.lastSignalAt &&
    known?.tool === entry?.tool;
  if (isSame) return;
  if (entry) presence.set(key, entry);
  else presence.delete(key);
  tellIf(true);
}

/** A sign of life of an agent that answers in its own chat. */
export function touchDmPresence(agentName: string, now = Date.now()): void {
  const key = `dm:${agentName}`;
  const known = presence.get(key);
  // Only refreshes a known presence and never creates one. The copy is needed: changing the stored
  // object in place would leave nothing to tell apart in the comparison.
  if (known) setRuntimePresence(key, { ...known, lastSignalAt: now });
}

const useActivity = <T>(read: () => T): T => useSyncExternalStore(subscribeAgentActivity, read);

export const useChannelAgentTurns = (channelSlug: string): readonly AgentTurnView[] =>
  useActivity(() => turns.inChannel(channelSlug));

export const useAgentWorkingState = (
  agentSlug: string | null | undefined,
  channelSlug: string | null,
): AgentWorkingState => useActivity(() => getAgentWorkingState(agentSlug, channelSlug));

export const useParkedApprovals = (channelSlug: string): readonly ParkEntry[] =>
  useActivity(() => parked.inChannel(channelSlug));

export const useRuntimePresence = (key: string): RuntimePresence | null => useActivity(() => getRuntimePresence(key));
