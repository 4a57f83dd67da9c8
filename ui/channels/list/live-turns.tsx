import { useVisibleInterval } from "@core";
import { useReducer } from "react";
import {
  type AgentTurnView,
  hasParkedApprovalFor,
  hasParkedQuestionFor,
  LiveTurnIndicator,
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

/** A line for each agent at work, with times that go on. */
export function LiveTurns({ slug, turns, skin, onStopAgent }: LiveTurnsProps) {
  const parked = useParkedApprovals(slug);
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useVisibleInterval(redraw, TICK_MS, turns.length > 0);
  return turns.map((turn) => (
    <LiveTurnIndicator
      key={`${turn.agentSlug} ${turn.parentId ?? ""}`}
      name={turn.agentSlug}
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
      asks={hasParkedQuestionFor(parked, turn.agentSlug)}
      skin={skin}
      onStop={onStopAgent && (() => onStopAgent(turn.agentSlug, turn.parentId))}
    />
  ));
}
