/*
 * Lists an agent's routines with their state, schedule and recent runs. Two loads follow each
 * other: the routines come through an admin request, and their ids then pick the matching runs out
 * of the home conversation's events. A failed first load shows its text with a retry button, while
 * runs are left out until they are available. TeammateRoutines holds both results and hands each
 * routine and its runs to the two smaller components, which keep no state.
 */
import {
  Button,
  canActAsAdmin,
  goTo,
  LinkButton,
  RequestError,
  requestAsAdmin,
  StateLabel,
  safePath,
  useLoaded,
} from "@core";
import { ROUTINE_RUN_STATUS } from "../home-feed/home-conversation-feed";
import {
  type Fetcher,
  fetchHomeConversationEvents,
  routeForRunEvent,
  type SchedulerRunEvent,
} from "../home-feed/home-events";
import { formatReportTime } from "../home-feed/report-text";
import { groupRoutineRuns, NO_ROUTINE_RUNS, parseRoutines, type Routine, routinesSummary } from "./routines";
import "./routines.css";

/**
 * One request serves all the routines together; it is not 200 events for each.
 */
const EVENTS_ASKED = 200;

/**
 * The device's offset is read when the answer is parsed, so the labels made there follow the zone
 * and summer time of that moment. Failures are replaced by one of two fixed texts, which the view
 * prints as they are.
 */
const loadRoutines = (agentId: string): Promise<Routine[]> =>
  requestAsAdmin(safePath`/api/admin/agent-routines/${agentId}`, {
    parse: (answer) => parseRoutines(answer, new Date().getTimezoneOffset()),
  }).catch((error: unknown) => {
    // Only a 404 is put down to an engine without this listing; other statuses and other kinds of
    // error get the general text.
    const isOld = error instanceof RequestError && error.status === 404;
    throw new Error(isOld ? "Routine listing needs the latest engine." : "Routines unavailable.");
  });

export interface TeammateRoutinesProps {
  agentId: string;
  eventsFetcher?: Fetcher;
  /**
   * Gets the route of the chosen run; goTo takes its place when this is left out.
   */
  onOpenRun?: (route: string) => void;
}

/** What a teammate does by itself in channels, with the latest runs that this user can see. */
export function TeammateRoutines({ agentId, eventsFetcher, onOpenRun = goTo }: TeammateRoutinesProps) {
  const { value: routines, error, loading, reload } = useLoaded(agentId, loadRoutines);
  // Empty both before the routines arrive and when there are none.
  const ids = routines?.map(({ id }) => id) ?? [];
  // The ids are part of the key because the loader groups by them: with the agent alone, a changed
  // list of routines would leave the key as it was. The key is null while there are no ids, and
  // NO_ROUTINE_RUNS stands in while there is no value.
  const { value: runs = NO_ROUTINE_RUNS } = useLoaded(ids.length ? [agentId, ...ids] : null, async () =>
    groupRoutineRuns(await fetchHomeConversationEvents(agentId, EVENTS_ASKED, eventsFetcher), ids),
  );
  return (
    <section className="routines" data-testid="cockpit-routines">
      <h3 className="routines-head">
        Routines
        {routines && !error && <span className="meta">{routinesSummary(routines)}</span>}
      </h3>
      {error && (
        <p className="meta">
          {error}{" "}
          <Button kind="quiet" small busy={loading} onClick={() => void reload()}>
            Retry
          </Button>
        </p>
      )}
      {!routines && !error && <p className="meta">Loading…</p>}
      {routines?.length === 0 && !error && (
        <p className="meta">No routines yet. Schedule one from a channel's settings.</p>
      )}
      <ul>
        {routines?.map((routine) => (
          <li key={routine.id} className="routine">
            <RoutineFacts routine={routine} />
            {runs.available && (
              <RoutineRunsList
                runs={runs.byRoutine.get(routine.id) ?? []}
                isAdmin={canActAsAdmin()}
                onOpenRun={onOpenRun}
              />
            )}
          </li>
        ))}
      </ul>
      {runs.available && (
        <p className="meta" data-testid="routine-runs-scope">
          Recent runs come from your Bot Chat with this teammate, so they cover routines you created. Runs of other
          people's routines are not listed here yet.
        </p>
      )}
    </section>
  );
}

function RoutineFacts({ routine }: { routine: Routine }) {
  const { enabled, problem, what, schedule, channelName, nextRunAt } = routine;
  // Entries that are false, null or empty are filtered out before joining, so a routine that is
  // off, or has no next time, simply ends after its channel.
  const facts = [
    schedule,
    channelName ? `#${channelName}` : "unknown channel",
    enabled && nextRunAt && `next ${formatReportTime(nextRunAt)}`,
  ];
  // Being off goes before a problem: a disabled routine with a problem gets the faint "Off" dot,
  // though the problem's text is still printed below.
  const [tone, label] = enabled ? (problem ? ["tone-attention", "Failing"] : ["tone-ok", "Active"]) : ["faint", "Off"];
  return (
    <>
      <p className="routine-what">
        <span className={`dot ${tone}`} role="img" aria-label={label} />
        <span className="cut" title={what}>
          {what}
        </span>
      </p>
      <p className="meta">{facts.filter(Boolean).join(" · ")}</p>
      {problem && <p className="tone-attention">{problem}</p>}
    </>
  );
}

export interface RoutineRunsListProps {
  runs: readonly SchedulerRunEvent[];
  isAdmin: boolean;
  onOpenRun: (route: string) => void;
}

/**
 * TeammateRoutines draws this only when runs are available, so an empty list means that none were
 * found, not that they are still loading.
 */
export function RoutineRunsList({ runs, isAdmin, onOpenRun }: RoutineRunsListProps) {
  return (
    <div data-testid="routine-runs">
      {runs.length === 0 && <p className="meta">No runs from your Bot Chat yet.</p>}
      {runs.map((run) => {
        // Taken apart without a fallback: each status a run can have needs an entry in
        // ROUTINE_RUN_STATUS, or drawing the list throws.
        const { label, tone, icon } = ROUTINE_RUN_STATUS[run.status];
        // The route depends on whether the user is an admin. Without one the run is still listed,
        // only with no link.
        const route = routeForRunEvent(run, isAdmin);
        return (
          <p key={run.id} className="routine-run">
            <StateLabel tone={tone} icon={icon}>
              {label}
            </StateLabel>
            <span className="meta cut" title={run.error ?? undefined}>
              {`· ${formatReportTime(run.createdAt)}`}
              {run.trigger === "manual" && " · run now"}
              {run.error && ` · ${run.error}`}
            </span>
            {route && <LinkButton onClick={() => onOpenRun(route)}>Open run</LinkButton>}
          </p>
        );
      })}
    </div>
  );
}
