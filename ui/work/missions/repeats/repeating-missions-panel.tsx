/*
 * Draws the list of repeating missions together with the actions on each row. The hook runs once,
 * in the panel, and its whole result is handed down through the rows to their buttons, so the rows
 * share one busy id, one pending deletion and one open runner edit. Each of those names a single
 * schedule, which is why a second row's question replaces the first. A button calls back into the
 * hook, which changes that shared state or loads the list anew, and the panel draws again from the
 * resulting phase and note.
 */
import { Bones, Button, Icon, mergeClassNames, takeLostFocus } from "@core";
import { Repeat } from "lucide-react";
import { useRef } from "react";
import { MissionNoteLine } from "../cards/mission-note-line";
import { cleanText } from "../mission";
import type { MissionSchedule } from "./mission-schedule";
import { ScheduleRunnerSelect } from "./schedule-runner-select";
import { scheduleCadenceLabel, scheduleRunnerNote, scheduleStateNote } from "./schedule-texts";
import { useRepeatingMissions } from "./use-repeating-missions";

export interface RepeatingMissionsPanelProps {
  /** Raised to load the list anew. */
  reloadKey?: number;
  /** Told whether missions can repeat here. */
  onAvailability?: (available: boolean) => void;
}

/** The missions that begin anew by themselves. */
export function RepeatingMissionsPanel({ reloadKey = 0, onAvailability }: RepeatingMissionsPanelProps) {
  // Called ahead of the early return below: React needs the same hooks on each render, and the
  // hook must stay mounted so that a raised `reloadKey` can bring a hidden panel back.
  const repeats = useRepeatingMissions(reloadKey, onAvailability);
  const { phase, note } = repeats;
  if (phase.kind === "unavailable") return null;
  return (
    <section className="repeats" aria-label="Repeating missions">
      <div className="sec">
        <span className="sec-label">Repeating missions</span>
      </div>
      {phase.kind === "loading" && <Bones count={2} />}
      {phase.kind === "error" && <MissionNoteLine note={phase.note} />}
      {phase.kind === "ready" && phase.schedules.length === 0 && (
        <p className="repeats-none meta">
          None yet. Choose Repeat in New mission, or ask an agent to run something every Monday.
        </p>
      )}
      {phase.kind === "ready" && phase.schedules.length > 0 && (
        <ul aria-label="Repeating missions">
          {phase.schedules.map((schedule) => (
            <RepeatingMission key={schedule.id} schedule={schedule} repeats={repeats} />
          ))}
        </ul>
      )}
      {note && <MissionNoteLine note={note} />}
    </section>
  );
}

interface RepeatingMissionProps {
  schedule: MissionSchedule;
  /**
   * The one hook result of the panel, not a copy per row. Calling the hook here instead would load
   * the list once per row and split the state.
   */
  repeats: ReturnType<typeof useRepeatingMissions>;
}

function RepeatingMission({ schedule, repeats }: RepeatingMissionProps) {
  const title = cleanText(schedule.title || schedule.goal, 120);
  const state = scheduleStateNote(schedule);
  const runner = scheduleRunnerNote(schedule);
  // One tone drives both the colour and the words "Needs attention", so the state is not told by
  // colour alone. An enabled repeat with a last error counts, as does one that stopped for a
  // reason other than the user's pause or completion.
  const needsAttention = state.tone === "warn";
  return (
    <li className="item">
      <span className={mergeClassNames("mark", needsAttention && "tone-attention")}>
        <Icon icon={Repeat} />
      </span>
      <div className="item-body">
        <div className="cut" title={title}>
          {title}
        </div>
        <span className="meta">{scheduleCadenceLabel(schedule)}</span>
        {runner && <span className="meta">{runner}</span>}
        <span className={mergeClassNames("meta", needsAttention && "tone-attention")}>
          {needsAttention && "Needs attention: "}
          {state.text}
        </span>
        <RepeatActions schedule={schedule} repeats={repeats} />
      </div>
    </li>
  );
}

/**
 * Shows one of three views for its row: the delete question, the runner choice, or the plain
 * buttons. The question is tested first, so it wins should both ids name this row.
 */
function RepeatActions({ schedule, repeats }: RepeatingMissionProps) {
  const { id, enabled, disabledReason, taskCapability } = schedule;
  const { busyId, deletingId, setDeletingId, edit, setEdit, change } = repeats;
  const isBusy = busyId === id;
  const hasAsked = useRef(false);
  // Latches to true once this row has shown a question or a choice, and stays so while the row is
  // mounted. Closing either removes the button that had focus, so the Delete button drawn next
  // goes through `takeLostFocus`. On a first draw the ref is still false, and no row reaches for
  // focus.
  hasAsked.current ||= deletingId === id || edit?.scheduleId === id;
  if (deletingId === id)
    return (
      <div className="repeat-acts">
        <p>Delete this repeat? Missions it already created stay.</p>
        <Button small disabled={isBusy} autoFocus onClick={() => setDeletingId(null)}>
          Keep
        </Button>
        <Button kind="destroy" small busy={isBusy} onClick={() => void change(id, "delete")}>
          Delete
        </Button>
      </div>
    );
  // Picking another runner changes just `value` in the shared edit and keeps the fetched list.
  // Nothing is sent until Save.
  if (edit?.scheduleId === id)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a choice with its buttons
      <div className="repeat-acts" role="group" aria-label="Change who runs it">
        <ScheduleRunnerSelect
          list={edit.list}
          value={edit.value}
          disabled={isBusy}
          onChange={(value) => setEdit({ ...edit, value })}
        />
        <Button small disabled={isBusy} onClick={() => setEdit(null)}>
          Cancel
        </Button>
        <Button kind="primary" small busy={isBusy} onClick={() => void repeats.saveRunner()}>
          Save
        </Button>
      </div>
    );
  // A one-time repeat that has run cannot be resumed, so its row has no such button. Disabled with
  // "completed" hides it, disabled with "paused_by_user" shows Resume, and an enabled one shows
  // Pause whatever the reason says.
  const isFinished = disabledReason === "completed";
  return (
    <span className="repeat-line">
      {(enabled || !isFinished) && (
        <Button
          kind="quiet"
          small
          flush
          disabled={isBusy}
          onClick={() => void change(id, enabled ? "pause" : "resume")}
        >
          {enabled ? "Pause" : "Resume"}
        </Button>
      )}
      {taskCapability !== undefined && (
        <Button kind="quiet" small disabled={isBusy} onClick={() => void repeats.chooseRunner(schedule)}>
          Who runs it
        </Button>
      )}
      <Button
        ref={hasAsked.current ? takeLostFocus : undefined}
        kind="quiet"
        small
        disabled={isBusy}
        onClick={() => setDeletingId(id)}
      >
        Delete
      </Button>
    </span>
  );
}
