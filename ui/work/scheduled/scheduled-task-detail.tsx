/*
 * Shows one scheduled task with its actions, facts and run history, or the edit form in place of
 * all that while editing. Run, pause and delete share one helper that refuses a second action
 * while one is under way, words the failures and applies a result after its request has succeeded.
 * Changes to the task go up through callbacks and come back as the task prop, so no second copy is
 * kept here. The history loads on its own, reloads quietly after a started run or when the shared
 * alerts bring an outcome it lacks, and marks runs as read after a short time on screen.
 */
import { Button, focusSoon, StateLabel, takeLostFocus, useLoaded, useWrites } from "@core";
import { Play } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { readAlertsStore, scheduledAlertKey, unreadScheduledAlerts } from "./alerts-store";
import { ScheduledTaskEditForm } from "./edit/edit-form";
import type { useScheduledAlerts } from "./scheduled-alerts";
import { deleteScheduledTask, listScheduledRuns, runScheduledTaskNow, updateScheduledTask } from "./scheduled-client";
import { type ScheduledAction, scheduledErrorText } from "./scheduled-errors";
import type { ScheduledTask } from "./scheduled-records";
import { ScheduledRunHistory } from "./scheduled-run-history";
import { formatScheduleTime, scheduledTaskScheduleLabel, scheduledTaskState } from "./scheduled-texts";

const READ_AFTER_MS = 1500;
const STARTED_AFTER_MS = 2000;

export interface ScheduledTaskDetailProps {
  task: ScheduledTask;
  alerts: ReturnType<typeof useScheduledAlerts>;
  onChanged: (task: ScheduledTask) => void;
  onDeleted: () => void;
  onRunStarted: () => void;
}

/**
 * Returns a function instead of a promise, so nothing is sent until the caller calls it. A
 * rejection of any kind comes out as an Error whose message is fit to show to the user.
 */
const inWords =
  <T,>(action: ScheduledAction, send: () => Promise<T>) =>
  () =>
    send().catch((error: unknown) => {
      throw new Error(scheduledErrorText(action, error));
    });

/** One task. Another one gets a new component, so nothing late arrives at the wrong place. */
export function ScheduledTaskDetail({ task, alerts, onChanged, onDeleted, onRunStarted }: ScheduledTaskDetailProps) {
  const [isEditing, setEditing] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const [note, setNote] = useState<string | null>(null);
  // A counter and not a flag, so that a second start changes the effect's dependency again and
  // sets a new timer; 0 means that no run was started from here.
  const [startedRuns, setStartedRuns] = useState(0);
  const { error, running, write } = useWrites();
  const runs = useTaskRuns(task.id, alerts, startedRuns);
  const { state, label, tone, detail } = scheduledTaskState(task);
  const isBusy = running();
  const deleteButton = useRef<HTMLButtonElement>(null);

  // The request resolves to a function that holds the state changes. A request that fails
  // therefore never gets to change the task or to claim success, and the caller needs no error
  // handling of its own. The delete question closes for all three actions, once the promise of
  // write resolves.
  const act = (action: "run" | "pause" | "delete", send: () => Promise<() => void>) => {
    if (isBusy) return;
    setNote(null);
    void write(action, inWords(action, send), (finish) => finish()).then(() => setAsking(false));
  };
  const run = () =>
    act("run", async () => {
      const { via } = await runScheduledTaskNow(task);
      return () => {
        setNote(
          via === "channel"
            ? "Run started. The output appears in the channel."
            : "Run started. It will show up in the history shortly.",
        );
        // Sets off the delayed reload in useTaskRuns, while onRunStarted lets the parent refresh
        // its own data.
        setStartedRuns((count) => count + 1);
        onRunStarted();
      };
    });
  const toggle = () =>
    act("pause", async () => {
      // Sends the opposite of the current state, but the note below follows the returned task, so
      // it tells what the service now holds and not what was asked for.
      const next = await updateScheduledTask(task.id, { enabled: !task.enabled });
      return () => {
        onChanged(next);
        setNote(next.enabled ? "Task resumed." : "Task paused. It will not run until you resume it.");
      };
    });
  const remove = () =>
    act("delete", async () => {
      await deleteScheduledTask(task.id);
      // Handed back without being called: act calls it after the delete has succeeded.
      return onDeleted;
    });

  const keep = () => {
    setAsking(false);
    // The focused "Keep it" button disappears with the question, so focus returns to the button
    // that opened it.
    focusSoon(() => deleteButton.current);
  };

  // This return has to stay below all hooks, because React needs them in the same order on each
  // render. The state above outlives the form, which is how "Changes saved." can be shown after it
  // closes.
  if (isEditing)
    return (
      <ScheduledTaskEditForm
        task={task}
        onCancel={() => setEditing(false)}
        onSaved={(next) => {
          onChanged(next);
          setEditing(false);
          setNote("Changes saved.");
        }}
      />
    );
  return (
    <>
      <div ref={takeLostFocus} className="scheduled-acts" tabIndex={-1}>
        <StateLabel tone={tone}>{label}</StateLabel>
        <span className="grow" />
        {state !== "cancelled" && (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
          <span className="acts" role="group" aria-label="Task actions">
            <Button
              kind="quiet"
              small
              icon={Play}
              title="Run this task once, right now"
              busy={running("run")}
              disabled={isBusy && !running("run")}
              onClick={run}
            >
              Run now
            </Button>
            {state !== "done" && (
              <Button
                kind="quiet"
                small
                busy={running("pause")}
                disabled={isBusy && !running("pause")}
                onClick={toggle}
              >
                {task.enabled ? "Pause" : "Resume"}
              </Button>
            )}
            <Button
              kind="quiet"
              small
              disabled={isBusy}
              onClick={() => {
                // Without this, an older note such as "Task resumed." would come back when the
                // edit is cancelled.
                setNote(null);
                setEditing(true);
              }}
            >
              Edit
            </Button>
            <Button
              ref={deleteButton}
              kind="danger"
              small
              className="quiet"
              busy={running("delete")}
              disabled={isBusy && !running("delete")}
              onClick={() => setAsking(true)}
            >
              Delete
            </Button>
          </span>
        )}
      </div>
      {isAsking && (
        <section
          className="ask"
          role="alertdialog"
          aria-label="Confirm delete"
          onKeyDown={(event) => {
            if (event.key !== "Escape") return;
            event.preventDefault();
            keep();
          }}
        >
          <p className="ask-text">Delete this task? It stops running now. Its history is kept.</p>
          <div className="ask-acts">
            <Button kind="destroy" autoFocus disabled={isBusy} onClick={remove}>
              Delete task
            </Button>
            <Button onClick={keep}>Keep it</Button>
          </div>
        </section>
      )}
      <div className="words scheduled-facts">
        <p role="status">{note}</p>
        {error && (
          <p className="tone-danger" role="alert">
            {error}
          </p>
        )}
        {detail && <p>{detail}</p>}
        {task.last_error && (
          <p className="tone-danger" role="alert">
            Last error: {task.last_error}
          </p>
        )}
        <TaskFacts task={task} />
      </div>
      <h3 className="rule">History</h3>
      <ScheduledRunHistory loaded={runs.loaded} timezone={task.timezone} unread={runs.unread} />
    </>
  );
}

/** The latest runs of a task; those that are on screen for a moment count as read. */
function useTaskRuns(taskId: string, alerts: ScheduledTaskDetailProps["alerts"], startedRuns: number) {
  const loaded = useLoaded(taskId, (id) =>
    listScheduledRuns({ taskId: id, limit: 50 }).catch((error: unknown) => {
      throw new Error(scheduledErrorText("load", error));
    }),
  );
  const { value: runs, loading, reload } = loaded;

  useEffect(() => {
    // Nothing is reloaded on mount, as the first load covers that. A second start within the two
    // seconds clears the first timer, so both starts share one reload.
    if (!startedRuns) return;
    const timer = setTimeout(() => void reload({ quiet: true }), STARTED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [startedRuns, reload]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each poll may bring news once
  useEffect(() => {
    // A run is known only with the same outcome: one that was loaded with null and now arrives as
    // "succeeded" is news, although its id is in the list.
    const isKnown = (one: { id: string; outcome: string | null }) =>
      runs?.some(({ id, outcome }) => id === one.id && outcome === one.outcome);
    const news = alerts.runs.some((run) => run.task_id === taskId && !isKnown(run));
    // Before the first load has a value there is nothing to refresh. If runs were a dependency
    // too, an alert whose run is not among the 50 loaded ones would cause one reload after
    // another.
    if (runs && news) void reload({ quiet: true });
  }, [alerts.runs]);

  const unread = unreadScheduledAlerts(runs ?? [], readAlertsStore()).map(scheduledAlertKey);
  // Joined into a string because a new array on each render would restart the timer each time. The
  // keys must not contain a space, since the effect splits them there again. While loading it is
  // empty, so the wait does not begin yet.
  const unreadKeys = loading ? "" : unread.join(" ");
  const { markRead } = alerts;
  useEffect(() => {
    if (!unreadKeys) return;
    // Leaving the task before the time is up clears the timer, and the runs stay unread.
    const timer = setTimeout(() => markRead(unreadKeys.split(" ")), READ_AFTER_MS);
    return () => clearTimeout(timer);
  }, [unreadKeys, markRead]);
  return { loaded, unread: new Set(unread) };
}

/**
 * An empty prompt gives way to the goal here, whereas scheduledTaskTitle turns to the goal only
 * when the prompt is missing.
 */
function TaskFacts({ task }: { task: ScheduledTask }) {
  const { timezone, agent_name: agent, mode } = task;
  const next = formatScheduleTime(task.next_run_at, timezone);
  const isReminder = mode === "notify";
  return (
    <dl className="pairs">
      <dt>Schedule</dt>
      <dd>{scheduledTaskScheduleLabel(task)}</dd>
      <dt>Next run</dt>
      <dd>{next ? `${next} (${timezone})` : "Not scheduled"}</dd>
      <dt>Last run</dt>
      <dd>{formatScheduleTime(task.last_run_at, timezone) || "Never"}</dd>
      <dt>Type</dt>
      <dd>
        {isReminder ? "Reminder (no agent runs)" : "Agent task"}
        {!isReminder && agent && (
          <>
            {" with "}
            <b className="bot">{agent}</b>
          </>
        )}
      </dd>
      <dt>Destination</dt>
      <dd>{task.scope === "personal" ? "Private to you" : `#${task.channel_slug ?? "channel"}`}</dd>
      <dt>{isReminder ? "Reminder text" : "Instructions"}</dt>
      <dd className="as-written">{task.prompt || task.goal || "(skill-based task)"}</dd>
    </dl>
  );
}
