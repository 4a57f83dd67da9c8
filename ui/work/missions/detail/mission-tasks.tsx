/*
 * Shows the mission's tasks under the headings that `groupMissionChildren` gives them, each with a
 * cue for its status, its latest run and its attempts. Runs are a separate list in the projection,
 * so each row picks out its own by task id.
 */
import { countText, type Tone } from "@core";
import {
  Circle,
  CircleCheck,
  CircleDot,
  CircleEllipsis,
  CircleMinus,
  CircleSlash,
  type LucideIcon,
} from "lucide-react";
import { cleanText, groupMissionChildren, humanizeCode, type MissionChild, type MissionProjection } from "../mission";
import { DetailItem, type MissionDetailActions, Section } from "./section";

/**
 * A status that is not listed gets a plain circle without a tone; `cancelled` has its own icon but
 * no tone either.
 */
const CUES: ReadonlyMap<string, { icon: LucideIcon; tone?: Tone }> = new Map([
  ["in_progress", { icon: CircleDot, tone: "working" }],
  ["blocked", { icon: CircleMinus, tone: "danger" }],
  ["review", { icon: CircleEllipsis, tone: "attention" }],
  ["done", { icon: CircleCheck, tone: "ok" }],
  ["cancelled", { icon: CircleSlash }],
]);

interface MissionTasksProps {
  mission: MissionProjection;
  actions: MissionDetailActions;
}

/**
 * Two groups may share a key, so the index serves as the React key. That works because the rows
 * hold no state that a change of order could mix up.
 */
export const MissionTasks = ({ mission, actions }: MissionTasksProps) => (
  <Section title="Tasks" count={mission.children.length}>
    {mission.children.length === 0 && (
      <p className="words meta">No tasks yet. The plan has not been split into tasks.</p>
    )}
    {groupMissionChildren(mission).map(({ label, children }, index) => (
      <div key={index}>
        <h3 className="words mission-group">{label}</h3>
        <ul className="items">
          {children.map((child) => (
            <TaskItem key={child.taskId} child={child} mission={mission} actions={actions} />
          ))}
        </ul>
      </div>
    ))}
  </Section>
);

function TaskItem({ child, mission, actions }: MissionTasksProps & { child: MissionChild }) {
  const { taskId, taskKey, status, latestRunStatus, artifactCount } = child;
  const title = cleanText(child.title, 300);
  // Goes through all runs for each task; the parser caps both lists at 200, which bounds the work.
  const runs = mission.runs.filter((run) => run.taskId === taskId);
  // The latest status is a field of the task, while the count comes from the mission's run list,
  // so either may be there without the other.
  const facts = [
    latestRunStatus ? `Latest run: ${humanizeCode(latestRunStatus)}` : "No run yet",
    countText(artifactCount, "artifact"),
    ...(runs.length ? [countText(runs.length, "run")] : []),
  ];
  return (
    <DetailItem
      {...(CUES.get(status) ?? { icon: Circle })}
      title={title || "Untitled task"}
      tag={taskKey}
      end={humanizeCode(status) || "Unknown"}
      task={{ id: taskId, name: `Open task ${cleanText(title, 80) || taskId}`, actions }}
    >
      {facts.join(" · ")}
      {runs.length > 0 && (
        <div className="mono">
          {runs.map(({ attempt, runId }) => `Attempt ${attempt} (${cleanText(runId, 24)})`).join(" · ")}
        </div>
      )}
    </DetailItem>
  );
}
