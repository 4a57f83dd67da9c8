/*
 * Draws one scheduled task as a list item with its schedule, what it runs, and its next and last
 * run. The row keeps no copy of the task: the switch and the delete button call back to the owner
 * of the list, and the row changes when a new task is passed in. Starting a run is different, as
 * that button sends its own request and shows the result in the row.
 */
import { AgentRing, Button, Clamp, FieldNote, IconButton, Switch, useWrites } from "@core";
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { SCHEDULED_TASK_OWNER_RULE, type ScheduledTask } from "../../../scheduled-tasks";
import { formatScheduledTime, taskScheduleLabel } from "./channel-schedule";
import { runChannelTask } from "./channel-task-requests";
import { ScheduledTaskGrantsPanel } from "./task-grants-panel";

export interface ChannelTaskRowProps {
  channelSlug: string;
  task: ScheduledTask;
  /**
   * Worked out by the parent, since the agent may no longer be a member; it also labels the
   * switch.
   */
  agentName: string;
  /** What the agent does, in words. */
  what: string;
  /**
   * Minutes from local time to UTC, negative east of it: at -120, 09:00 local is 07:00 UTC.
   */
  offset: number;
  /**
   * Without it the switch and the delete button stay visible but disabled, and a note with the
   * owner rule replaces the run button and the grants.
   */
  canEdit: boolean;
  /**
   * True while a switch or deletion of this task is under way. It blocks those two controls, but
   * not starting a run.
   */
  isBusy: boolean;
  /**
   * Carries no value: the parent works out the new state from the task, and the switch follows
   * task.enabled.
   */
  onSwitch: () => void;
  onDelete: () => void;
}

export function ChannelTaskRow(props: ChannelTaskRowProps) {
  const { channelSlug, task, agentName, what, offset, canEdit, isBusy, onSwitch, onDelete } = props;
  return (
    <li className="item config-task">
      <span className="mark">
        <AgentRing id={task.agent_id} name={agentName} />
      </span>
      <div className="item-body">
        <div className="item-line">
          <span className="item-title">
            <b className="bot">{agentName}</b>
            <span className="state">{taskScheduleLabel(task, offset)}</span>
            {task.skill_id && <span className="state">skill</span>}
          </span>
          <span className="acts">
            <Switch
              label={agentName}
              title={task.enabled ? "Disable" : "Enable"}
              checked={task.enabled}
              disabled={!canEdit || isBusy}
              onChange={onSwitch}
            />
            <IconButton icon={Trash2} label="Delete" disabled={!canEdit || isBusy} onClick={onDelete} />
          </span>
        </div>
        <Clamp as="p">{what}</Clamp>
        <div className="facts">
          <span>Next: {formatScheduledTime(task.next_run_at)}</span>
          <span>Last: {formatScheduledTime(task.last_run_at)}</span>
        </div>
        {canEdit ? (
          <div className="config-task-acts">
            <ScheduledTaskRunNow channelSlug={channelSlug} taskId={task.id} />
            <ScheduledTaskGrantsPanel channelSlug={channelSlug} taskId={task.id} />
          </div>
        ) : (
          <p className="meta" data-testid="not-owner-note">
            {SCHEDULED_TASK_OWNER_RULE}
          </p>
        )}
      </div>
    </li>
  );
}

export interface ScheduledTaskRunNowProps {
  channelSlug: string;
  taskId: string;
}

/**
 * Has its own useWrites, so that its failure shows beside the button and not above the list, and
 * runs of different tasks don't block each other.
 */
export function ScheduledTaskRunNow({ channelSlug, taskId }: ScheduledTaskRunNowProps) {
  // The message of the last successful start, or null before the first one and while another is
  // being tried.
  const [started, setStarted] = useState<string | null>(null);
  const { error, running, write } = useWrites();
  const run = () => {
    // Cleared first, so that an earlier success doesn't stay on screen during a new attempt or
    // come back after it.
    setStarted(null);
    void write(
      "run",
      async () => {
        const answer = await runChannelTask(channelSlug, taskId);
        // The request itself succeeded here, so the refusal has to be thrown for write to treat it
        // as a failure. An answer that doesn't mention accepted counts as accepted.
        if (!answer.accepted) throw new Error("The run was not accepted.");
        // The id is optional in the message: "r7" gives "Run started (r7).", null gives "Run
        // started.". Either way it tells of the start, not of the outcome.
        return answer.runId;
      },
      (runId) => setStarted(`Run started${runId ? ` (${runId})` : ""}. Output appears in the channel.`),
    );
  };
  return (
    <>
      <Button
        small
        title="Run this task once, right now"
        busy={running("run")}
        busyLabel="Running…"
        disabled={running("run")}
        onClick={run}
      >
        Run now
      </Button>
      {(started || error) && (
        <FieldNote
          className={error ? undefined : "tone-ok"}
          error={Boolean(error)}
          role={error ? "alert" : "status"}
          data-testid="run-now-result"
        >
          {error ?? started}
        </FieldNote>
      )}
    </>
  );
}
