/*
 * Shows who steers a run that is still going on, with the button that changes it. RunControl takes
 * the state from useRunControl, reports it upward through onView and passes the rest to
 * RunControlView, which keeps no state and draws only what the model says. Without a model nothing
 * is drawn, but onView is told all the same.
 */
import { Button, Icon } from "@core";
import { Bot, Hand, type LucideIcon, ShieldAlert } from "lucide-react";
import { useEffect } from "react";
import type { RecheckRun } from "./control-poller";
import { RUN_CONTROL_TEXTS, type RunControlModel } from "./run-control-model";
import type { RunControlState } from "./run-control-state";
import { useRunControl } from "./use-run-control";

export interface RunControlProps {
  runId: string;
  recheckRun: RecheckRun;
  /** Told of the state whenever it changes; null while there is none. */
  onView: (state: RunControlState | null) => void;
}

/** Who steers the agent of a run that goes on, and the way to take over and to hand back. */
export function RunControl({ runId, recheckRun, onView }: RunControlProps) {
  // Once model and control are taken out, rest holds just what the view needs: busy, note,
  // expired, act and refresh.
  const { model, control, ...rest } = useRunControl(runId, recheckRun);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new state is news
  useEffect(() => onView(control), [control]);
  return model && <RunControlView model={model} {...rest} />;
}

/**
 * Keyed by the tone of the model, so a tone added there doesn't compile until it has an icon here.
 */
const TONES: Record<RunControlModel["tone"], { icon: LucideIcon; className: string }> = {
  agent: { icon: Bot, className: "gut tone-working" },
  human: { icon: Hand, className: "gut tone-accent" },
  pending: { icon: ShieldAlert, className: "gut tone-attention" },
};

interface RunControlViewProps {
  model: RunControlModel;
  busy: boolean;
  note: string | null;
  expired: boolean;
  act: (kind: "take" | "release") => void;
  refresh: () => void;
}

/**
 * A disabled action is still drawn, with its reason as title and as text below. While a write is
 * under way the button is busy and not disabled. A note equal to the reason is left out, so the
 * same sentence doesn't stand there twice.
 */
export function RunControlView({ model, busy, note, expired, act, refresh }: RunControlViewProps) {
  const { tone, stateLabel, detail, holder, action } = model;
  const { icon, className } = TONES[tone];
  return (
    <section className="run-control on-edge" aria-label="Control" data-control={tone}>
      <span className={className}>
        <Icon icon={icon} />
      </span>
      <div className="run-control-line">
        <span className="strong">{stateLabel}</span>
        {holder && <span className="meta">{holder}</span>}
        <span className="grow" />
        {action && (
          <Button
            small
            busy={busy}
            disabled={action.disabled && !busy}
            title={action.reason ?? undefined}
            onClick={() => act(action.kind)}
          >
            {action.label}
          </Button>
        )}
      </div>
      {detail && <p className="run-quiet">{detail}</p>}
      {action?.reason && <p className="meta">{action.reason}</p>}
      {expired && <ExpiredNote onRefresh={refresh} />}
      {/* Always there, so that what comes into it is spoken. */}
      <p className="run-quiet" role="status">
        {note !== action?.reason && note}
      </p>
    </section>
  );
}

/**
 * Restarts nothing by itself: the live updates begin again only through what the caller does in
 * onRefresh.
 */
export const ExpiredNote = ({ onRefresh }: { onRefresh: () => void }) => (
  <p className="run-expired">
    {RUN_CONTROL_TEXTS.expired}
    <Button kind="quiet" small onClick={onRefresh}>
      Refresh
    </Button>
  </p>
);
