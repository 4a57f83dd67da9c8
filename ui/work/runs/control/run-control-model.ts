/*
 * Turns the control state of a run, and what the screen knows about the user, into the labels and
 * the single button of a control block. `runControlModel` decides whether anything is shown and
 * words the state, while `actionOf` picks the button. `controlFailureText` words a request that
 * failed. Nothing is fetched or stored here; the result depends on the arguments alone.
 */
import type { ControlFailure, RunControlState } from "./run-control-state";

/**
 * `controlFailureText` looks texts up by failure kind, so every kind except `not_active` and
 * `error` needs an entry of the same name.
 */
export const RUN_CONTROL_TEXTS = {
  paused: "The agent is paused. Nothing it does runs until control is handed back.",
  elsewhere: "Control was taken from another run of this agent.",
  denied: "Only the person who started this run, or an admin, can take control.",
  unsupported: "Take control is not available for this agent.",
  conflict: "Someone else changed control of this run. The state has been refreshed.",
  invalid_epoch: "Your view of the control state was out of date. It has been refreshed; try again.",
  network: "Could not reach the server. Try again.",
  expired: "Live updates paused after 30 minutes.",
} as const;

export interface RunControlAction {
  kind: "take" | "release";
  label: string;
  /**
   * Also true while a request is running, and then `reason` may be null.
   */
  disabled: boolean;
  /** Why it can't be done. */
  reason: string | null;
}

/** What the block shows. */
export interface RunControlModel {
  tone: "agent" | "human" | "pending";
  stateLabel: string;
  detail: string | null;
  holder: string | null;
  action: RunControlAction | null;
}

export interface RunControlView {
  state: RunControlState | null;
  isLive: boolean;
  isAdmin: boolean;
  /** What refusals have taught. */
  denied: boolean;
  unsupported: boolean;
  busy: boolean;
}

/**
 * "human:42" gives "Held by user 42", as `slice(6)` cuts off the prefix. A bare "human" names
 * nobody and gives "Held by another person".
 */
export function runControlHolder({ status, heldByCaller, controlOwner }: RunControlState): string | null {
  if (status !== "human_control") return null;
  if (heldByCaller) return "Held by you";
  return controlOwner.startsWith("human:") ? `Held by user ${controlOwner.slice(6)}` : "Held by another person";
}

function actionOf(state: RunControlState, view: RunControlView): RunControlAction | null {
  const { isAdmin, busy } = view;
  const take = (reason: string | null): RunControlAction => ({
    ...{ kind: "take", label: "Take control", reason, disabled: busy || reason !== null },
  });
  if (view.unsupported || !state.supported) return take(RUN_CONTROL_TEXTS.unsupported);
  if (state.status === "human_control") {
    // Somebody who neither holds control nor is an admin gets no button at all, not a disabled
    // one.
    if (!state.heldByCaller && !isAdmin) return null;
    const label = state.heldByCaller ? "Hand back" : "Hand back (admin)";
    return { kind: "release", label, disabled: busy, reason: null };
  }
  // An explicit `canControl` of true outweighs an earlier refusal. With null and no refusal so far
  // the button stays usable, and the server decides. Admins are not held back here.
  const isRefused = !isAdmin && state.canControl !== true && (view.denied || state.canControl === false);
  return take(isRefused ? RUN_CONTROL_TEXTS.denied : null);
}

/** Null while there is nothing to show. */
export function runControlModel(view: RunControlView): RunControlModel | null {
  const { state, isLive, unsupported } = view;
  // An unsupported run normally shows nothing. Once a refusal has set `unsupported`, the block
  // stays, with a disabled button that gives the reason.
  if (!state || !isLive || (!state.supported && !unsupported)) return null;
  const common = { holder: runControlHolder(state), action: actionOf(state, view), detail: null };
  if (state.status === "handback_pending") {
    return {
      ...common,
      tone: "pending",
      stateLabel: "Hand-back pending — next sensitive action needs approval",
    };
  }
  if (state.status === "agent_active") return { ...common, tone: "agent", stateLabel: "Agent is working" };
  // Only `human_control` is left here. The second sentence is added when control was taken on
  // another run; otherwise `filter` removes the false.
  return {
    ...common,
    tone: "human",
    stateLabel: state.heldByCaller ? "You have control" : "A person has control",
    detail: [RUN_CONTROL_TEXTS.paused, !state.takenOnThisRun && RUN_CONTROL_TEXTS.elsewhere].filter(Boolean).join(" "),
  };
}

export function controlFailureText(failure: ControlFailure): string | null {
  // Null means that there is no text to show for a run that is no longer active.
  if (failure.kind === "not_active") return null;
  if (failure.kind === "error") return `The control request failed (HTTP ${failure.status}). Try again.`;
  return RUN_CONTROL_TEXTS[failure.kind];
}
