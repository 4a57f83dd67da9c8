import { fetchWithTimeout } from "@core";
import { createStore } from "zustand/vanilla";
import { type ChatThread, isReplyToCome, type ThreadMessage } from "../chat-thread";
import { parseDedicatedHostFailure } from "../dedicated-host/dedicated-host-failure";
import { asFields, isText } from "../wire-values";
import { buildGoalTranscript, goalFollowUpPrompt } from "./goal-texts";

export const GOAL_MAX_TURNS = 12;

export interface GoalCheck {
  turn: number;
  reason: string;
  /** Only of the last check. */
  met?: boolean;
}

export interface GoalState {
  active: boolean;
  /** How often the goal was found not to be met. */
  turns: number;
  reason: string;
  history: readonly GoalCheck[];
}

interface Verdict {
  met: boolean;
  reason: string;
}

/** One setting of a goal; the same words set again are another one. */
interface Goal {
  condition: string;
  turns: number;
  checking: boolean;
}

const NO_GOAL: GoalState = { active: false, turns: 0, reason: "", history: [] };

/** Null when the evaluator cannot be asked. */
async function evaluate(goal: string, transcript: string): Promise<Verdict | null> {
  try {
    const response = await fetchWithTimeout("/api/goal/evaluate", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ goal, transcript }),
    });
    const { met, reason } = asFields(await response.json()) ?? {};
    return { met: met === true, reason: isText(reason) ? reason : "" };
  } catch {
    return null;
  }
}

/** Keeps an agent at work until an evaluator finds that what the user wants is done. */
export class GoalRunner {
  readonly state = createStore(() => NO_GOAL);
  private goal: Goal | null = null;

  constructor(private readonly thread: ChatThread) {}

  get condition(): string | null {
    return this.goal?.condition ?? null;
  }

  setGoal(condition: string | null): void {
    this.goal = condition === null ? null : { condition, turns: 0, checking: false };
    this.state.setState(this.goal ? { ...NO_GOAL, active: true, reason: "Starting…" } : NO_GOAL);
  }

  /** Takes away the last word on a goal that has ended. */
  dismiss(): void {
    if (!this.goal) this.state.setState(NO_GOAL);
  }

  /** Checks the goal whenever a turn has ended by itself. */
  async afterRun({ status }: ThreadMessage): Promise<void> {
    const { goal } = this;
    if (!goal || goal.checking || status.type === "cancelled") return;
    const failure = status.type === "failed" ? status.error : null;
    if (failure !== null && isReplyToCome(failure)) return;
    if (parseDedicatedHostFailure(failure)?.pollForReply) return;

    goal.checking = true;
    const verdict = await evaluate(goal.condition, buildGoalTranscript(this.thread.state.getState().messages));
    goal.checking = false;
    if (this.goal !== goal) return;
    // Without a connection nothing is learned, and nothing more could be sent.
    if (!verdict && failure !== null) return;
    const { met, reason } = verdict ?? { met: false, reason: "evaluator unreachable" };
    if (met) return this.end(true, reason);
    goal.turns += 1;
    if (goal.turns >= GOAL_MAX_TURNS) return this.end(false, `Stopped after ${goal.turns} turns. ${reason}`.trim());
    this.note({ turn: goal.turns, reason }, { turns: goal.turns, reason });
    // The end of a turn that runs meanwhile is checked as well.
    if (!this.thread.isRunning) this.thread.append(goalFollowUpPrompt(reason));
  }

  private end(met: boolean, reason: string): void {
    this.goal = null;
    const turn = this.state.getState().turns + 1;
    this.note({ turn, reason, met }, { active: false, reason: `Goal ${met ? "met" : "stopped"}. ${reason}`.trim() });
  }

  private note(check: GoalCheck, changes: Partial<GoalState>): void {
    this.state.setState(({ history }) => ({ ...changes, history: [...history, check] }));
  }
}

export function goalStatusText({ active, turns, reason }: GoalState): string {
  if (!active) return reason;
  return `Goal active · turn ${turns}${reason && ` · ${reason}`}`;
}
