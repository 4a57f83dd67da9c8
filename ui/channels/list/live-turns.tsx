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
  /** The agents whose permission requests others have to answer. */
  askingOthers?: ReadonlySet<string>;
  onStopAgent?: (agentSlug: string, parentId: string | null) => void;
}

/** A turn's begin comes from its agent's clock, so what it asked right after can seem to be from before. */
const CLOCK_SLACK_MS = 2000;

/** What a turn itself waits for: its agent may have asked something else before, and works on all the same. */
const parkedIn = ({ agentSlug, anchorAt }: AgentTurnView, parked: readonly ParkEntry[]) =>
  parked.filter((entry) => hasParkedApprovalFor([entry], agentSlug) && entry.since >= anchorAt - CLOCK_SLACK_MS);

/** Approvals are for administrators, questions for everybody in the channel. */
function awaitedOf(own: readonly ParkEntry[], agent: string, isForOthers: boolean): AwaitedDecision {
  if (hasParkedQuestionFor(own, agent)) return "answer";
  const isPermission = parkedApprovalIds(own).length < own.length;
  return (isPermission ? !isForOthers : canActAsAdmin()) ? "approval" : "approver";
}

/** A line for each agent at work, with times that go on. */
export function LiveTurns({ slug, turns, skin, askingOthers, onStopAgent }: LiveTurnsProps) {
  const parked = useParkedApprovals(slug);
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useVisibleInterval(redraw, TICK_MS, turns.length > 0);
  return turns.map((turn) => {
    const own = parkedIn(turn, parked);
    return (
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
        waiting={own.length > 0}
        awaits={awaitedOf(own, turn.agentSlug, askingOthers?.has(turn.agentSlug) === true)}
        skin={skin}
        onStop={onStopAgent && (() => onStopAgent(turn.agentSlug, turn.parentId))}
      />
    );
  });
}
