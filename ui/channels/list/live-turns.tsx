import { agentCallName, canActAsAdmin, useVisibleInterval } from "@core";
import { useReducer } from "react";
import {
  type AgentTurnView,
  type AwaitedDecision,
  hasParkedApprovalFor,
  hasParkedQuestionFor,
  LiveTurnIndicator,
  type ParkEntry,
  parkedApprovalIds,
  useParkedApprovals,
} from "../../agents";
import type { Skin } from "../record";

const TICK_MS = 1_000;

export interface LiveTurnsProps {
  slug: string;
  turns: readonly AgentTurnView[];
  skin: Skin;
  onStopAgent?: (agentSlug: string, parentId: string | null) => void;
}

/** Approvals are for administrators; questions and permission requests for everybody in the channel. */
function awaitedOf(parked: readonly ParkEntry[], agent: string): AwaitedDecision {
  if (hasParkedQuestionFor(parked, agent)) return "answer";
  const own = parked.filter((entry) => hasParkedApprovalFor([entry], agent));
  return canActAsAdmin() || parkedApprovalIds(own).length < own.length ? "approval" : "approver";
}

/** A line for each agent at work, with times that go on. */
export function LiveTurns({ slug, turns, skin, onStopAgent }: LiveTurnsProps) {
  const parked = useParkedApprovals(slug);
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useVisibleInterval(redraw, TICK_MS, turns.length > 0);
  return turns.map((turn) => (
    <LiveTurnIndicator
      key={`${turn.agentSlug} ${turn.parentId ?? ""}`}
      name={agentCallName(turn.agentSlug)}
      startedAt={turn.anchorAt}
      lastSignalAt={turn.lastSignalAt}
      step={turn.step}
      maxSteps={turn.maxSteps}
      tool={turn.tool}
      activity={turn.activity}
      log={turn.log}
      starting={turn.starting}
      connectionLost={turn.connectionLost}
      waiting={hasParkedApprovalFor(parked, turn.agentSlug)}
      awaits={awaitedOf(parked, turn.agentSlug)}
      skin={skin}
      onStop={onStopAgent && (() => onStopAgent(turn.agentSlug, turn.parentId))}
    />
  ));
}
