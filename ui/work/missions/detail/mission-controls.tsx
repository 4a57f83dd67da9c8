/*
 * Lets the user steer a mission: a form adds a constraint, and a row of buttons starts, pauses,
 * resumes or cancels it. Both halves take what is allowed from the projection, send a request,
 * show the note that came back and hand the answered read to `onChanged`, so that the parent can
 * show the mission anew. The half-written constraint is kept by `useKeptText` under a key made
 * from the mission id, which the outer component and the form both use. Cancel passes through a
 * question first; the other verbs run at once.
 */
import { Button, Field, useFocusBack, useKeptText, useOneAtATime } from "@core";
import { CirclePlay, Pause, Play, X } from "lucide-react";
import { type FormEvent, useState } from "react";
import { MissionNoteLine } from "../cards/mission-note-line";
import type { MissionProjection, MissionRead } from "../mission";
import { addMissionConstraint, MAX_CONSTRAINT } from "../requests/add-mission-constraint";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "../requests/mission-messages";
import { type MissionVerb, missionVerbEffect, transitionMission } from "../requests/transition-mission";
import { missionControlVerbs } from "./mission-control-verbs";

export interface MissionPanelProps {
  mission: MissionProjection;
  /** The mission is to be shown anew, as it was answered where it was. */
  onChanged: (read: MissionRead | null) => void;
}

/**
 * Looked up by `MissionVerb` below, so a verb added to that type needs an entry here too.
 */
const VERBS = {
  start: { label: "Start", icon: Play },
  pause: { label: "Pause", icon: Pause },
  resume: { label: "Resume", icon: CirclePlay },
  cancel: { label: "Cancel mission", icon: X },
};

/**
 * The one key for both uses of `useKeptText`. If they differed, the outer component would judge by
 * another text than the form edits, and a draft could vanish from view when the mission ends.
 */
const constraintName = ({ id }: MissionProjection) => `constraint:${id}`;

/** Starts, pauses, resumes or cancels the mission, and gives it constraints, as far as the engine allows. */
export function MissionControls({ mission, onChanged }: MissionPanelProps) {
  const verbs = missionControlVerbs(mission);
  const [constraint] = useKeptText(constraintName(mission));
  // What is half written stays in view when the mission ends.
  const showsConstraint = mission.controls.includes("add_constraint") || constraint !== "";
  if (!showsConstraint && verbs.length === 0) return null;
  return (
    <section className="mission-foot" aria-label="Controls">
      {showsConstraint && <AddConstraint mission={mission} onChanged={onChanged} />}
      {verbs.length > 0 && <Verbs verbs={verbs} mission={mission} onChanged={onChanged} />}
    </section>
  );
}

function AddConstraint({ mission, onChanged }: MissionPanelProps) {
  const [text, setText, end] = useKeptText(constraintName(mission));
  const [isBusy, setBusy] = useState(false);
  const [outcomeNote, setNote] = useState<MissionNote | null>(null);
  // A kept draft can bring the form up after the mission has ended; the note on closed constraints
  // then stands in place of any earlier outcome.
  const note = mission.terminal ? noteOf("info", MISSION_MESSAGES.constraintsEnded) : outcomeNote;
  useFocusBack(isBusy);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Repeats the conditions of the submit button in the handler itself, so that no request goes
    // out while one is running, after the end, or for blank text.
    if (isBusy || mission.terminal || !text.trim()) return;
    setBusy(true);
    setNote(null);
    const outcome = await addMissionConstraint(mission.id, text);
    setBusy(false);
    setNote(outcome.note);
    // Only an added constraint ends the kept text. After any other outcome what was typed stays in
    // the field for another try.
    if (outcome.kind === "added") end();
    // A success is reported even when it brought no read, so `onChanged` must be ready for null. A
    // failure is passed on only if it carried a read.
    if (outcome.read || outcome.kind === "added") onChanged(outcome.read);
  };
  return (
    <>
      <form className="words acts mission-add-line" onSubmit={(event) => void submit(event)}>
        <Field
          className="grow"
          aria-label="Add constraint"
          placeholder="Add a constraint, for example: Use only public sources"
          maxLength={MAX_CONSTRAINT}
          value={text}
          disabled={isBusy}
          onChange={(event) => {
            setText(event.target.value);
            // The last outcome speaks of the text as it was sent, so it goes as soon as that text
            // is edited.
            setNote(null);
          }}
        />
        <Button type="submit" busy={isBusy} disabled={mission.terminal || !text.trim()}>
          Add constraint
        </Button>
      </form>
      {note && (
        <div className="words">
          <MissionNoteLine note={note} />
        </div>
      )}
    </>
  );
}

/** How often in a row a verb met a mission that had changed meanwhile. */
interface Stale {
  verb: MissionVerb;
  count: number;
}

function Verbs({ verbs, mission, onChanged }: MissionPanelProps & { verbs: readonly MissionVerb[] }) {
  const { running: busy, run: once } = useOneAtATime<MissionVerb>();
  const [isConfirming, setConfirming] = useState(false);
  const [note, setNote] = useState<MissionNote | null>(null);
  const [stale, setStale] = useState<Stale | null>(null);
  useFocusBack(isConfirming);
  // The revision goes along with every verb to guard the change, so without one all the buttons
  // stay disabled.
  const hasSynced = mission.revision !== null;

  const run = (verb: MissionVerb) =>
    once(verb, async () => {
      setNote(null);
      setConfirming(false);
      const outcome = await transitionMission(mission.id, verb, mission.revision);
      // Counts stale answers in a row for one verb: pause gives 1, pause again gives 2, and a
      // stale cancel after that starts over at 1. Any other outcome gives 0 and clears the record.
      // At 1 the note offers "Try again"; from 2 on a warning stands there without the button.
      const count = outcome.kind === "stale" ? (stale?.verb === verb ? stale.count : 0) + 1 : 0;
      setStale(count ? { verb, count } : null);
      setNote(
        count > 1 ? noteOf("warn", "The mission is still changing. Review it and try again later.") : outcome.note,
      );
      // Anything but an error is reported, with or without a read, so a stale answer reaches the
      // parent as well.
      if (outcome.read || outcome.kind !== "error") onChanged(outcome.read);
    });
  const choose = (verb: MissionVerb) => {
    // Cancel only opens the question here, and the request is sent by its confirming button. "Try
    // again" comes through here too, so a repeated cancel is asked about once more.
    if (verb !== "cancel") return void run(verb);
    setConfirming(true);
    setNote(null);
  };

  return (
    <>
      <div className="words acts">
        {verbs.map((verb) => (
          <Button
            key={verb}
            kind={verb === "cancel" ? "danger" : "default"}
            icon={VERBS[verb].icon}
            title={missionVerbEffect(verb)}
            busy={busy === verb}
            disabled={!hasSynced || isConfirming || (busy !== null && busy !== verb)}
            onClick={() => choose(verb)}
          >
            {VERBS[verb].label}
          </Button>
        ))}
      </div>
      {!hasSynced && <p className="words meta">Pause and cancel are available once the mission has synced.</p>}
      {isConfirming && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as the other frames
        <section className="ask waits" role="group" aria-label="Confirm cancel">
          <div className="ask-text">
            <b>Cancel this mission?</b> {MISSION_MESSAGES.cancelEffect}
          </div>
          <div className="ask-acts">
            <Button autoFocus onClick={() => setConfirming(false)}>
              Keep running
            </Button>
            <Button kind="destroy" onClick={() => void run("cancel")}>
              Cancel mission
            </Button>
          </div>
        </section>
      )}
      {note && (
        <div className="words">
          <MissionNoteLine note={note}>
            {stale?.count === 1 && (
              <Button small disabled={busy !== null} onClick={() => choose(stale.verb)}>
                Try again
              </Button>
            )}
          </MissionNoteLine>
        </div>
      )}
    </>
  );
}
