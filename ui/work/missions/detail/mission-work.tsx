/*
 * Offers to add a task or to complete the mission, as far as `missionWorkActions` names these for
 * it. The open panel is given `onChanged` for the answered mission and a way to close itself.
 */
import { Button, useFocusBack } from "@core";
import { useState } from "react";
import { AddMissionTaskForm } from "./add-mission-task-form";
import { MissionCompletePanel } from "./mission-complete-panel";
import { missionWorkActions } from "./mission-control-verbs";
import type { MissionPanelProps } from "./mission-controls";

const LABELS = { add: "Add task", complete: "Complete mission" };

/** Adds to the mission's work, or ends it; one panel is open at a time. */
export function MissionWork({ mission, onChanged }: MissionPanelProps) {
  const [open, setOpen] = useState<"add" | "complete" | null>(null);
  useFocusBack(open !== null);
  // Worked out anew on each render, while `open` is kept. If completing is no longer offered, its
  // panel goes even though `open` still names it; the add form stays as long as any action is
  // left.
  const panels = missionWorkActions(mission);
  // Must stand after the hooks, which React needs in the same order on every render.
  if (panels.length === 0) return null;
  const close = () => setOpen(null);
  return (
    <section className="mission-foot" aria-label="Work">
      <div className="words acts">
        {panels.map((panel) => (
          <Button key={panel} aria-expanded={open === panel} onClick={() => setOpen(open === panel ? null : panel)}>
            {LABELS[panel]}
          </Button>
        ))}
      </div>
      {open === "add" && (
        <AddMissionTaskForm
          missionId={mission.id}
          queued={mission.status === "queued"}
          onChanged={onChanged}
          onClose={close}
        />
      )}
      {open === "complete" && panels.includes("complete") && (
        <MissionCompletePanel
          missionId={mission.id}
          revision={mission.revision}
          onChanged={onChanged}
          onClose={close}
        />
      )}
    </section>
  );
}
