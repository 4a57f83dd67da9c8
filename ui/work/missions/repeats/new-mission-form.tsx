/*
 * Shows the form for a new mission and sends it either as one mission or as a schedule that
 * creates one at each run. Submitting finds the home conversation, builds the mission from the
 * typed texts and picks one of the two requests by the repeat choice. A refusal comes back as a
 * note under the fields and leaves the texts alone; a success clears them and tells the parent, if
 * the form is still shown. One running flag locks the inputs meanwhile.
 */
import {
  Button,
  deviceTimeZone,
  ensureHomeConversation,
  Field,
  Icon,
  IconButton,
  Labelled,
  ORCHESTRATOR_SLUG,
  Select,
  TextArea,
  takeAnswer,
  useFocusBack,
  useIsShown,
  useKeptTexts,
  useOneAtATime,
} from "@core";
import { Target, X } from "lucide-react";
import { type FormEvent, useEffect, useState } from "react";
import { MissionNoteLine } from "../cards/mission-note-line";
import { linesOf } from "../mission";
import { createMission } from "../proposals/create-mission";
import { MISSION_LIMITS } from "../proposals/validate-new-mission";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import type { MissionSchedule, ScheduleRunnerList } from "./mission-schedule";
import {
  createMissionSchedule,
  listScheduleRunners,
  MISSION_REPEAT_CHOICES,
  type RepeatChoice,
} from "./schedule-requests";
import { ScheduleRunnerSelect } from "./schedule-runner-select";
import { WEEKDAYS } from "./schedule-texts";

export interface NewMissionFormProps {
  onCreated: (missionId: string) => void;
  onScheduled: (schedule: MissionSchedule) => void;
  onClose: () => void;
  /** Whether a mission can repeat here. */
  repeatEnabled?: boolean;
}

/**
 * The select works with texts, so a day is its index as text and is turned back into a number on
 * sending.
 */
const DAYS = WEEKDAYS.map((label, day) => ({ value: String(day), label }));
const EMPTY = { goal: "", title: "", criteria: "", constraints: "" };
const NO_CHAT = "Could not find your Bot Chat to link the mission to. Open Bot Chat and try again.";

/** Who can run it, as long as that is a question. Without an answer the engine chooses. */
function useScheduleRunners(isWanted: boolean): ScheduleRunnerList | null {
  // Null until an answer of kind "ok" arrives. Until then, and after a failure, the form shows no
  // choice of runner.
  const [list, setList] = useState<ScheduleRunnerList | null>(null);
  useEffect(() => {
    // A list once received is kept, so switching the repeat off and on again asks no second time.
    // Without one, each switch back on asks anew.
    if (!isWanted || list) return;
    return takeAnswer(listScheduleRunners(), (answer) => {
      if (answer.kind === "ok") setList(answer.list);
    });
  }, [isWanted, list]);
  return list;
}

/** Begins a mission, or one that begins anew each day or week. */
export function NewMissionForm({ onCreated, onScheduled, onClose, repeatEnabled = false }: NewMissionFormProps) {
  // The choices below outlive a change of repeat: going from weekly to none and back finds the
  // same day, time and runner.
  const [repeat, setRepeat] = useState<RepeatChoice>("none");
  const [time, setTime] = useState("09:00");
  const [weekday, setWeekday] = useState("1");
  const [runner, setRunner] = useState("");
  // Read once when the form opens, so the zone named in the hint is the one that is sent, even if
  // the device's zone changes meanwhile.
  const [timezone] = useState(deviceTimeZone);
  const { running, run } = useOneAtATime();
  const [note, setNote] = useState<MissionNote | null>(null);
  const { fields: texts, field, clear } = useKeptTexts("mission", EMPTY, () => setNote(null));
  const isBusy = running !== null;
  useFocusBack(isBusy);
  const isOpen = useIsShown();
  // The choice alone is not enough: if repeating is switched off from outside, a choice made
  // earlier no longer counts.
  const repeats = repeatEnabled && repeat !== "none";
  const runners = useScheduleRunners(repeats);

  // Gives the note to show, or null once the mission or schedule exists. Each early return leaves
  // before clear, so what was typed is still there for another try.
  const send = async (): Promise<MissionNote | null> => {
    const home = await ensureHomeConversation(ORCHESTRATOR_SLUG);
    // Both kinds of mission are linked to this conversation, so without it nothing is sent.
    if (!home) return noteOf("error", NO_CHAT);
    const mission = {
      conversationId: home.conversationId,
      goal: texts.goal,
      title: texts.title,
      successCriteria: linesOf(texts.criteria),
      constraints: linesOf(texts.constraints),
    };
    // Tests the same as repeats above, and so the kind that is sent cannot be "none".
    if (repeatEnabled && repeat !== "none") {
      // Null when no list of runners came, so that nobody could choose; otherwise the chosen
      // value, which is the empty text until somebody picks one.
      const taskCapability = runners && runner;
      const outcome = await createMissionSchedule(mission, {
        kind: repeat,
        time,
        weekday: Number(weekday),
        timezone,
        taskCapability,
      });
      // The note is handed on as it is, and onScheduled is not called.
      if (outcome.kind !== "scheduled") return outcome.note;
      clear();
      // The schedule exists even if the form was closed during the request. The texts are cleared
      // in any case, or they would wait in the next form and invite a second one; only the call to
      // the parent depends on the form being shown.
      if (isOpen.current) onScheduled(outcome.schedule);
      return null;
    }
    const outcome = await createMission(mission);
    if (outcome.kind !== "created") return outcome.note;
    clear();
    // Whoever has closed the form meanwhile is somewhere else.
    if (isOpen.current) onCreated(outcome.missionId);
    return null;
  };
  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    // The required attribute accepts a goal of blanks, and this does not. It is the same test that
    // disables the button.
    if (!texts.goal.trim()) return;
    void run("send", async () => {
      // Takes away the note of the last try before the new one starts, so an old error does not
      // stand beside the busy button. The result then sets the new note, or null after a success.
      setNote(null);
      setNote(await send());
    });
  };
  return (
    <form className="new-mission doc" aria-label="New mission" onSubmit={submit}>
      <header className="screen-head">
        <h2 className="head-title grow">
          <Icon icon={Target} />
          New mission
        </h2>
        <IconButton icon={X} label="Close new mission" tooltipPlacement="bottom-end" onClick={onClose} />
      </header>
      <div className="words fields">
        <Labelled label="Goal">
          <TextArea
            rows={3}
            required
            autoFocus
            maxLength={MISSION_LIMITS.goal}
            placeholder="What should the mission achieve?"
            {...field("goal", isBusy)}
          />
        </Labelled>
        <Labelled label="Title (optional)">
          <Field maxLength={MISSION_LIMITS.title} {...field("title", isBusy)} />
        </Labelled>
        <div className="mission-lists">
          <Labelled label="Success criteria (optional, one per line)">
            <TextArea rows={3} {...field("criteria", isBusy)} />
          </Labelled>
          <Labelled label="Constraints (optional, one per line)">
            <TextArea rows={3} {...field("constraints", isBusy)} />
          </Labelled>
        </div>
        {repeatEnabled && (
          <div className="acts">
            <Labelled label="Repeat" className="grow">
              <Select
                options={MISSION_REPEAT_CHOICES}
                value={repeat}
                disabled={isBusy}
                onChange={(choice) => {
                  setRepeat(choice);
                  // The note spoke of a request with the former choice and may not hold for the
                  // new one.
                  setNote(null);
                }}
              />
            </Labelled>
            {repeat === "weekly" && (
              <Labelled label="On" className="grow">
                <Select options={DAYS} value={weekday} disabled={isBusy} onChange={setWeekday} />
              </Labelled>
            )}
            {repeats && (
              <Labelled label="At" className="mission-hour">
                <Field
                  type="time"
                  required
                  value={time}
                  disabled={isBusy}
                  onChange={(event) => setTime(event.target.value)}
                />
              </Labelled>
            )}
            {repeats && runners && (
              <ScheduleRunnerSelect list={runners} value={runner} disabled={isBusy} onChange={setRunner} />
            )}
          </div>
        )}
        <p className="meta">
          {repeats
            ? `Times are in your timezone (${timezone}). A new mission is created at each run, linked to your Bot Chat, and you complete each one yourself. Nothing is created now.`
            : "The mission is linked to your Bot Chat. Agents start on it once it is created."}
        </p>
        {note && <MissionNoteLine note={note} />}
        <div className="acts">
          <Button type="submit" kind="primary" busy={isBusy} disabled={!texts.goal.trim()}>
            {repeats ? "Create repeating mission" : "Create mission"}
          </Button>
        </div>
      </div>
    </form>
  );
}
