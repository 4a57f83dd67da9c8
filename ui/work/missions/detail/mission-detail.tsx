/*
 * Loads one mission and lays out its detail page, from status and goal down to the controls. The
 * loader chooses between the page, a loading line and a failure with a retry. The sections draw on
 * the same projection; those that can change the mission are given `take` as their `onChanged`, so
 * an answered change comes back by the way that reads are followed. Opening tasks, opening
 * Activity and asking an agent are left to the `actions` of the caller.
 */
import { Banner, Busy, Button, countText, FailedState, Icon } from "@core";
import { Compass, RefreshCw } from "lucide-react";
import { useRef } from "react";
import { missionWaitItems, waitingTotal } from "../cards/mission-wait";
import { MissionWaitList } from "../cards/mission-wait-list";
import {
  cleanText,
  formatMissionTime,
  humanizeCode,
  type MissionProjection,
  type MissionRead,
  missionStatusInfo,
} from "../mission";
import {
  type FollowedMission,
  type MissionReadResult,
  missionReadFailureText,
  missionTitle,
  useMissionRead,
} from "../reading";
import { MissionBlockers, MissionConstraints, MissionCriteria, MissionOutcome } from "./mission-basis";
import { MissionControls } from "./mission-controls";
import { MissionDeliverables } from "./mission-deliverables";
import { MissionTasks } from "./mission-tasks";
import { MissionWork } from "./mission-work";
import { OriginatingRun } from "./originating-run";
import { type MissionDetailActions, Section } from "./section";

export interface MissionDetailLoaderProps {
  id: string;
  actions: MissionDetailActions;
  onRead?: (result: MissionReadResult) => void;
}

/** Reads the selected mission and keeps it fresh. */
export function MissionDetailLoader({ id, actions, onRead }: MissionDetailLoaderProps) {
  const followed = useMissionRead(id, onRead);
  // A read in hand comes before loading and failure, so a running or failed refresh does not blank
  // the page. Both are passed on, and the detail shows them as a busy button and a banner.
  if (followed.read) return <MissionDetail {...followed} read={followed.read} actions={actions} />;
  // While a retry runs and the old failure still stands, this is skipped: the failed state stays
  // in place and its retry shows as busy, instead of jumping back to the loading line.
  if (followed.loading && !followed.failure)
    return (
      <p className="mission-loading meta" role="status">
        <Busy /> Loading mission...
      </p>
    );
  // Also reached when there is neither a read, a load nor a failure; the text is then the one for
  // `error`.
  return (
    <FailedState onRetry={followed.refresh} retrying={followed.loading}>
      {missionReadFailureText(followed.failure ?? "error")}
    </FailedState>
  );
}

/**
 * Narrows `read` to one that is present. That is why the loader passes `read` once more after the
 * spread: its check has proved that value non-null, which the spread object alone does not tell
 * the compiler.
 */
export interface MissionDetailProps extends FollowedMission {
  read: MissionRead;
  actions: MissionDetailActions;
}

/**
 * There is room for one banner, and a stale mission takes it before a failed read, because the
 * reader must first know that everything below is only the last known state. The sections stay
 * usable beneath either banner. The originating run appears only if the mission has a trace id.
 */
export function MissionDetail({ read, loading, failure, refresh, take, actions }: MissionDetailProps) {
  const { mission } = read;
  const { label, icon, tone } = missionStatusInfo(mission.status, mission.terminal);
  const title = missionTitle(mission);
  const updated = formatMissionTime(mission.updatedAt);
  const error = humanizeCode(read.refresh.error);
  return (
    <section className="mission-detail" aria-busy={loading || undefined} aria-label={title}>
      <header className="screen-head">
        <h2 className="head-title grow" title={title}>
          <Icon icon={icon} className={tone && `tone-${tone}`} />
          <span className="cut">{title}</span>
        </h2>
      </header>
      <div className="facts-bar">
        <span className={tone && `tone-${tone}`}>{label}</span>
        {mission.statusReason && <span className="cut">{humanizeCode(mission.statusReason)}</span>}
        <span className="grow">{updated && `Updated ${updated}`}</span>
        <Button kind="quiet" small icon={RefreshCw} busy={loading} aria-label="Refresh mission" onClick={refresh}>
          Refresh
        </Button>
      </div>
      <div className="doc scroll">
        {mission.stale ? (
          <Banner tone="waits">
            {`Showing the last known state. Crewline could not be reached${error && ` (${error})`}, so this may be out of date.`}
          </Banner>
        ) : (
          failure && <Banner tone="danger">{missionReadFailureText(failure)}</Banner>
        )}
        <Goal mission={mission} />
        <NeedsYou mission={mission} actions={actions} onChanged={take} />
        <MissionBlockers mission={mission} actions={actions} />
        <MissionCriteria mission={mission} />
        <MissionTasks mission={mission} actions={actions} />
        <MissionDeliverables mission={mission} actions={actions} />
        {mission.traceId && <OriginatingRun traceId={mission.traceId} />}
        <MissionConstraints mission={mission} />
        <MissionOutcome mission={mission} />
        <MissionControls mission={mission} onChanged={take} />
        <MissionWork mission={mission} onChanged={take} />
        <footer className="words acts">
          <Button kind="quiet" flush icon={Compass} onClick={() => actions.onAsk(mission)}>
            Ask an agent about this mission
          </Button>
          <span className="grow" />
          <span className="meta">
            Mission <span className="mono">{mission.id}</span>
          </span>
        </footer>
      </div>
    </section>
  );
}

function Goal({ mission: { goal, plan } }: { mission: MissionProjection }) {
  const reason = cleanText(plan.reason, 300);
  // Parts that are absent are left out before joining, so no empty dots appear: revision 3 without
  // a reason but with an omitted body reads "Plan revision 3 · The plan is too large to show
  // here."
  const facts = [
    `Plan revision ${plan.revision}`,
    ...(reason ? [reason] : []),
    ...(plan.bodyOmitted ? ["The plan is too large to show here."] : []),
  ];
  return (
    <Section title="Goal">
      <div className="words mission-goal-text">{cleanText(goal, 2000, true) || "No goal recorded."}</div>
      <div className="words meta">{facts.join(" · ")}</div>
    </Section>
  );
}

interface NeedsYouProps {
  mission: MissionProjection;
  actions: MissionDetailActions;
  onChanged: (read: MissionRead | null) => void;
}

/**
 * `hidden` is the total less the waits at hand, so 12 approvals with 10 listed leave 2. The parser
 * keeps each total at least as large as its list, so it does not fall below zero; at zero this
 * gives `false`, which React leaves out.
 */
const moreText = (hidden: number, word: string) =>
  hidden > 0 && <p className="words meta">{`+${countText(hidden, `more ${word}`)}. Open Activity to see them all.`}</p>;

/** What waits for the user. Once shown it stays, with what came of the answers. */
function NeedsYou({ mission, actions, onChanged }: NeedsYouProps) {
  // A ref is enough here: it is written in the same render that reads it, so no further render has
  // to be asked for. It lasts as long as the component stays mounted.
  const hasWaited = useRef(false);
  // Goes from false to true and not back. Without it the section would vanish when the last answer
  // brings the total to zero, and the outcome of that answer with it.
  hasWaited.current ||= waitingTotal(mission) > 0;
  if (!hasWaited.current) return null;
  const { pendingApprovalsTotal: approvals, pendingInputsTotal: questions } = mission;
  // Kinds with nothing waiting are left out. When both are zero the list is empty, so the heading
  // says that nothing waits now and is no longer urgent.
  const counts = [
    ...(approvals ? [countText(approvals, "approval")] : []),
    ...(questions ? [countText(questions, "question")] : []),
  ];
  return (
    <Section title="Needs you" count={counts.join(" · ") || "Nothing waiting now"} isUrgent={counts.length > 0}>
      <div className="words acts">
        <span className="meta grow">
          Answer here with the buttons, or in the task or Activity. A reply in chat never approves anything.
        </span>
        <Button kind="quiet" small flush="end" onClick={actions.onOpenActivity}>
          Open Activity
        </Button>
      </div>
      <MissionWaitList
        missionId={mission.id}
        waits={missionWaitItems(mission)}
        surface="detail"
        onChanged={onChanged}
        onOpenTask={actions.canOpenTask ? actions.onOpenTask : undefined}
      />
      {moreText(approvals - mission.pendingApprovals.length, "approval")}
      {moreText(questions - mission.pendingInputs.length, "question")}
    </Section>
  );
}
