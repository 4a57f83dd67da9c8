/*
 * A form that ends a mission, together with a check of what still stands in the way. useDoneCheck
 * asks at the start and on each press of "Check again", WhatIsLeft puts the answer into words, and
 * a clear no also disables the submit button. submit sends the texts with the revision and spreads
 * the outcome over the note, the done flag, the unmet list and the parent. The check and a refused
 * submit keep separate state, so both lists can show at once.
 */
import { Busy, Button, Labelled, TextArea, takeAnswer, useFocusBack, useKeptTexts } from "@core";
import { type FormEvent, useEffect, useState } from "react";
import { MissionNoteLine } from "../cards/mission-note-line";
import { cleanText, linesOf, type MissionRead } from "../mission";
import {
  COMPLETION_LIMITS,
  checkMissionDone,
  completeMission,
  type DoneCheck,
  type UnmetItem,
} from "../requests/complete-mission";
import type { MissionNote } from "../requests/mission-messages";
import { PanelHead } from "./panel-head";

export interface MissionCompletePanelProps {
  missionId: string;
  /** Null until the mission has synced. */
  revision: number | null;
  onChanged: (read: MissionRead | null) => void;
  onClose: () => void;
}

const NO_WORDS = { summary: "", evidence: "" };

/** What is left to do, as long as somebody wants to know; null while it is being found out. */
function useDoneCheck(missionId: string) {
  // The number matters only by changing: it is a dependency of the effect, so adding one asks
  // again for the same mission.
  const [asked, setAsked] = useState(0);
  const [check, setCheck] = useState<DoneCheck | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each press asks anew
  useEffect(() => {
    // Dropping the old answer brings back the waiting line and disables "Check again" until the
    // new one arrives.
    setCheck(null);
    // What takeAnswer returns becomes the effect's cleanup, which React runs before the next ask
    // and on unmount.
    return takeAnswer(checkMissionDone(missionId), setCheck);
  }, [missionId, asked]);
  // The const assertion keeps this a tuple, so the caller can destructure the answer and the
  // function with their own types.
  return [check, () => setAsked((count) => count + 1)] as const;
}

/** Ends a mission with what came of it. The engine refuses while something is missing. */
export function MissionCompletePanel({ missionId, revision, onChanged, onClose }: MissionCompletePanelProps) {
  const [check, checkAgain] = useDoneCheck(missionId);
  const [isBusy, setBusy] = useState(false);
  const [isDone, setDone] = useState(false);
  const [note, setNote] = useState<MissionNote | null>(null);
  const [unmet, setUnmet] = useState<UnmetItem[] | null>(null);
  useFocusBack(isBusy);
  const { fields: texts, field } = useKeptTexts(`mission-end:${missionId}`, NO_WORDS, () => setNote(null));

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Once done, the flag stays true, so this panel does not send a second completion.
    if (isBusy || isDone) return;
    setBusy(true);
    setNote(null);
    // The list from the last try goes before the request, so it cannot stand beside the answer to
    // this one.
    setUnmet(null);
    const outcome = await completeMission(missionId, {
      expectedRevision: revision,
      summary: texts.summary,
      evidence: linesOf(texts.evidence),
    });
    setBusy(false);
    setNote(outcome.note);
    setDone(outcome.kind === "done");
    // Null hides the block, while an empty list still shows the heading, with a sentence in place
    // of the items.
    if (outcome.kind === "unmet") setUnmet(outcome.unmet);
    // Done and stale reach the parent even without a read, which is then told null. Other outcomes
    // do so only when they bring one.
    if (outcome.read || outcome.kind === "done" || outcome.kind === "stale") onChanged(outcome.read);
  };
  // Only a check that succeeded and says false bars the submit. While it runs, after it failed, or
  // when completable has any other value, the button stays usable and the engine decides. Blocking
  // items alone do not bar it.
  const isRefused = check?.ok === true && check.completable === false;

  return (
    <form className="words fields mission-panel" aria-label="Complete mission" onSubmit={(event) => void submit(event)}>
      <PanelHead title="Complete mission" onClose={onClose}>
        <Button kind="quiet" small disabled={isBusy || isDone || !check} onClick={checkAgain}>
          Check again
        </Button>
      </PanelHead>
      <WhatIsLeft check={check} />
      <Labelled label="Summary">
        <TextArea
          rows={3}
          required
          autoFocus
          maxLength={COMPLETION_LIMITS.summary}
          placeholder="What was delivered, in a few sentences"
          {...field("summary", isBusy || isDone)}
        />
      </Labelled>
      <Labelled label={`Evidence (optional, one per line, up to ${COMPLETION_LIMITS.evidence})`}>
        <TextArea
          rows={2}
          placeholder={`Links or notes, up to ${COMPLETION_LIMITS.item} characters each`}
          {...field("evidence", isBusy || isDone)}
        />
      </Labelled>
      {unmet && (
        <div>
          <h4>Not ready to complete</h4>
          {unmet.length > 0 ? (
            <MissionUnmetList items={unmet} />
          ) : (
            <p>Crewline did not say what is missing. Check the tasks and try again.</p>
          )}
        </div>
      )}
      {note && <MissionNoteLine note={note} />}
      {revision === null && <p className="meta">Completing is available once the mission has synced.</p>}
      <div className="acts">
        <Button
          type="submit"
          kind="primary"
          busy={isBusy}
          disabled={isDone || revision === null || !texts.summary.trim() || isRefused}
        >
          Complete mission
        </Button>
      </div>
    </form>
  );
}

/**
 * The order of the tests matters: still asking, failed, items listed, then the plain verdict.
 * Listed items win over completable, so one blocking item is shown even if completable is true.
 */
function WhatIsLeft({ check }: { check: DoneCheck | null }) {
  if (!check)
    return (
      <p className="meta" role="status">
        <Busy /> Checking what is left...
      </p>
    );
  if (!check.ok)
    return <p className="meta">{check.note.text} You can still submit: the check runs again when you complete.</p>;
  if (check.blocking.length > 0)
    return (
      <div>
        <h4>Still open before this can complete</h4>
        <MissionUnmetList items={check.blocking} />
      </div>
    );
  // The list is empty here, yet completable can still be false with no reason named, so that is
  // tested before saying that nothing blocks.
  return (
    <p className="meta">
      {check.completable === false
        ? "Crewline says this mission cannot be completed yet. Check again after the tasks change."
        : "Nothing blocks completion. Add your summary and evidence below."}
    </p>
  );
}

/**
 * Serves both the items from the check and those from a refused submit.
 */
export const MissionUnmetList = ({ items }: { items: readonly UnmetItem[] }) => (
  <ul className="mission-unmet">
    {items.map(({ message, taskKey }, index) => (
      <li key={index}>
        {cleanText(message, 300)} {taskKey && <span className="key-tag">{cleanText(taskKey, 40)}</span>}
      </li>
    ))}
  </ul>
);
