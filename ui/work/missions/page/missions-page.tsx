/*
 * Lays out the missions page: the list at the side and, beside it, the form for a new mission, one
 * mission's detail or an empty state. The address decides which mission is selected, while local
 * state holds the open form, the notes and a counter that reloads the repeats. What the detail
 * loader reads goes back to the list through `onRead`, so the list can update its entry.
 */
import { Banner, canActAsAdmin, EmptyState, getUiMode, goTo, openActivity, openPlace, placeAddress } from "@core";
import { Target } from "lucide-react";
import { useState } from "react";
import { openMission } from "../cards";
import { MissionNoteLine } from "../cards/mission-note-line";
import { MissionDetailLoader } from "../detail/mission-detail";
import type { MissionProjection } from "../mission";
import { NewMissionForm } from "../repeats/new-mission-form";
import { scheduleCadenceLabel, scheduleStateNote } from "../repeats/schedule-texts";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import { askOssenAboutMission } from "./ask-ossen-about-mission";
import { BrowseMissions } from "./browse-missions";
import { Desk } from "./desk";
import { parseMissionIdInput } from "./parse-mission-id-input";
import { useMissionList } from "./use-mission-list";
import "../missions.css";

/** Tasks open on the boards, which the classic look has in the console. */
const canOpenTasks = () => getUiMode() === "new" || canActAsAdmin();

/** All missions, and one of them: where it stands, what it rests on, and what waits for the user. */
export function MissionsPage({ missionId }: { missionId?: string }) {
  // Null both when no id was given and when the given text names no mission. `missionId` itself
  // tells the two apart further down: "Select a mission" for the first, "Mission not found" for
  // the second.
  const selectedId = missionId ? parseMissionIdInput(missionId) : null;
  const list = useMissionList(selectedId);
  const [isCreating, setCreating] = useState(false);
  const [canRepeat, setCanRepeat] = useState(false);
  // Only the change matters, not the number: it goes up when a repeat was set up or the side asks
  // for a reload.
  const [repeatsKey, setRepeatsKey] = useState(0);
  const [askError, setAskError] = useState(false);
  const [scheduled, setScheduled] = useState<MissionNote | null>(null);
  // Worked out on the first render and then kept, so a later change of look or rights shows only
  // after the page is mounted anew.
  const [canOpenTask] = useState(canOpenTasks);

  // Set on each attempt, so a chat that does open also clears the banner of an earlier failure.
  const ask = (mission: MissionProjection) => setAskError(!askOssenAboutMission(mission));
  const loadRepeats = () => setRepeatsKey((key) => key + 1);

  return (
    <Desk
      browseLabel="Browse missions"
      mainLabel="Mission detail"
      listName="Missions"
      isOpen={isCreating || missionId !== undefined}
      onReturn={() => {
        // The desk counts as open for the form or for a mission in the address, so both must be
        // cleared to get back to the list.
        setCreating(false);
        goTo(placeAddress({ kind: "mission" }) ?? "/missions");
      }}
      browse={
        <BrowseMissions
          list={list}
          selectedId={selectedId}
          isCreating={isCreating}
          onNew={() => {
            setCreating(true);
            // The note about the last repeat would otherwise stand above the form for the next
            // mission.
            setScheduled(null);
          }}
          repeatsKey={repeatsKey}
          onReloadRepeats={loadRepeats}
          onRepeatsAvailable={setCanRepeat}
        />
      }
    >
      {askError && <Banner tone="danger">Could not open the chat. Try again.</Banner>}
      {scheduled && (
        <div className="mission-scheduled">
          <MissionNoteLine note={scheduled} />
        </div>
      )}
      {isCreating && (
        <NewMissionForm
          repeatEnabled={canRepeat}
          onClose={() => setCreating(false)}
          onCreated={(id) => {
            setCreating(false);
            // Not awaited: the new mission opens at once while the list catches up.
            void list.reload();
            openMission(id);
          }}
          onScheduled={(schedule) => {
            // No mission is opened here, so the note is what tells the user that it worked, and
            // the raised counter reloads the repeats.
            setCreating(false);
            loadRepeats();
            const text = `Repeat set up: ${scheduleCadenceLabel(schedule)}. ${scheduleStateNote(schedule).text}.`;
            setScheduled(noteOf("ok", text));
          }}
        />
      )}
      {selectedId ? (
        <MissionDetailLoader
          key={selectedId}
          id={selectedId}
          onRead={list.onRead}
          actions={{
            canOpenTask,
            onOpenTask: (id) => void openPlace({ kind: "task", id }),
            onOpenActivity: openActivity,
            onAsk: ask,
          }}
        />
      ) : missionId ? (
        <EmptyState icon={Target} title="Mission not found">
          That link does not name a mission.
        </EmptyState>
      ) : (
        <EmptyState icon={Target} title="Select a mission">
          Pick a mission to see its goal, plan, tasks, blockers and what is waiting on you.
        </EmptyState>
      )}
    </Desk>
  );
}
