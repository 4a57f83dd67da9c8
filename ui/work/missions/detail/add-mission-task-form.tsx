/*
 * A form that adds one task to a mission. useKeptTexts holds the texts under a key with the
 * mission's id; submit validates them, sends the request, then shows the note, clears or locks the
 * form and tells the parent. The queued flag becomes the request's start option and also changes
 * the wording.
 */
import { Button, Field, Labelled, TextArea, useFocusBack, useKeptTexts } from "@core";
import { type FormEvent, useState } from "react";
import { MissionNoteLine } from "../cards/mission-note-line";
import { linesOf, MISSION_TASK_LIMITS, type MissionRead } from "../mission";
import { addMissionTasks, validateMissionTask } from "../requests/add-mission-tasks";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import { PanelHead } from "./panel-head";

export interface AddMissionTaskFormProps {
  missionId: string;
  /** Nothing has begun yet: a task starts the mission. */
  queued: boolean;
  /**
   * Gets null when the task was added but no new read came with the outcome.
   */
  onChanged: (read: MissionRead | null) => void;
  onClose: () => void;
}

/**
 * The keys are also the names that field takes below.
 */
const EMPTY = { title: "", description: "", criteria: "", capability: "" };

export function AddMissionTaskForm({ missionId, queued, onChanged, onClose }: AddMissionTaskFormProps) {
  const [isBusy, setBusy] = useState(false);
  const [note, setNote] = useState<MissionNote | null>(null);
  /** Nobody knows whether the last task was made: the same one is not sent again. */
  const [isLocked, setLocked] = useState(false);
  const {
    fields: texts,
    field,
    clear,
  } = useKeptTexts(`mission-task:${missionId}`, EMPTY, () => {
    // The note and the lock both speak of the texts as they were sent, so they are dropped
    // together.
    setNote(null);
    setLocked(false);
  });
  useFocusBack(isBusy);
  // Split once per render, so the button's test and the submit work on the same lines.
  const criteria = linesOf(texts.criteria);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy || isLocked) return;
    // Checked before the form turns busy, so a refusal here only sets a note and leaves the fields
    // open.
    const checked = validateMissionTask({ ...texts, criteria });
    if (!checked.ok) return setNote(noteOf("error", checked.error));
    setBusy(true);
    setNote(null);
    const outcome = await addMissionTasks(missionId, [checked.task], { start: queued });
    setBusy(false);
    setNote(outcome.note);
    // Only an added task clears the texts; after any other outcome they stay for another try. The
    // lock is set only if the outcome is unknown, and a plain failure lifts it.
    if (outcome.kind === "added") clear();
    else setLocked(outcome.unknown === true);
    // A read is passed on even if the task was not added, as it may show a newer mission than the
    // parent has.
    if (outcome.read || outcome.kind === "added") onChanged(outcome.read);
  };
  return (
    <form className="words fields mission-panel" aria-label="Add task" onSubmit={(event) => void submit(event)}>
      <PanelHead title="Add task" onClose={onClose} />
      <Labelled label="Title">
        <Field required autoFocus maxLength={MISSION_TASK_LIMITS.title} {...field("title", isBusy)} />
      </Labelled>
      <Labelled label="Description (optional)">
        <TextArea rows={2} maxLength={MISSION_TASK_LIMITS.description} {...field("description", isBusy)} />
      </Labelled>
      <Labelled label="Acceptance criteria (one per line)">
        <TextArea rows={3} {...field("criteria", isBusy)} />
      </Labelled>
      <Labelled label="Capability">
        <Field
          required
          maxLength={MISSION_TASK_LIMITS.capability}
          placeholder="For example: seo-audit"
          {...field("capability", isBusy)}
        />
      </Labelled>
      <p className="meta">
        {queued
          ? "This mission has not started. Adding a task starts it."
          : "The task joins this mission and agents pick it up."}
      </p>
      {note && <MissionNoteLine note={note} />}
      <div className="acts">
        <Button
          type="submit"
          kind="primary"
          busy={isBusy}
          disabled={!texts.title.trim() || !texts.capability.trim() || criteria.length === 0 || isLocked}
        >
          {queued ? "Add task and start" : "Add task"}
        </Button>
      </div>
    </form>
  );
}
