/*
 * Shows the user's tasks in foldable sections and lets each be completed, reopened or moved a step
 * on. useBoardLoad fetches the work and useQuietRefresh keeps it current, both through the change
 * gate of the one page object. A click in a row comes back up as toggle or cycle, which end in
 * setStatus: it sends the change and then loads the list again. The rows are not altered locally,
 * so a new status appears with the next answer.
 */
import { Bones, EmptyState, ListStates, useWrites } from "@core";
import type { UiMode } from "@shared/bridge";
import {
  CalendarCheck,
  CheckCheck,
  CircleDot,
  CircleMinus,
  ClockAlert,
  Hand,
  Layers,
  type LucideIcon,
  TriangleAlert,
  UserCheck,
} from "lucide-react";
import {
  type CrewlineTask,
  getMyCrewlineWork,
  isClosedStatus,
  type MyCrewlineWork,
  setCrewlineTaskStatus,
} from "../../../crewline";
import { BoardFrame } from "../frame/board-frame";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { MY_WORK_NEXT_STATUS } from "./my-work-row";
import { MyWorkSection } from "./my-work-section";
import "./my-tasks.css";

interface SectionRecord {
  bucket: keyof MyCrewlineWork["buckets"];
  title: string;
  icon: LucideIcon;
  accent?: "danger";
  isFolded?: boolean;
}

/**
 * The order here is the order on screen. Each bucket name must be a key of the service's buckets,
 * and it also serves as the React key of its section.
 */
const SECTIONS: readonly SectionRecord[] = [
  { bucket: "overdue", title: "Overdue", icon: ClockAlert, accent: "danger" },
  { bucket: "due_today", title: "Due today", icon: CalendarCheck },
  { bucket: "waiting_on_you", title: "Waiting on you", icon: Hand },
  { bucket: "blocked", title: "Blocked", icon: CircleMinus, accent: "danger" },
  { bucket: "in_flight", title: "In flight", icon: CircleDot },
  { bucket: "backlog", title: "Backlog", icon: Layers, isFolded: true },
  { bucket: "done_today", title: "Done today", icon: CheckCheck, isFolded: true },
];

/** The signed-in user's own work on all boards, as the service sees it. */
export function MyTasksPage(_: { skin?: UiMode }) {
  const page = useBoardPage();
  const { warning } = page;
  // The request itself makes no use of the warning; as part of the choice it makes the choice
  // differ once the warning changes.
  const work = useBoardLoad(page, { warning }, () => getMyCrewlineWork(), { failure: "Failed to load My Work" });
  useQuietRefresh(page, [work]);
  const writes = useWrites("Failed to update task");

  const setStatus = async (task: CrewlineTask, status: string, reopen: boolean) => {
    // Going through changes.run makes the quiet refresh hold off meanwhile, and a list that was
    // asked for before the change is asked for again instead of bringing the old status back. The
    // task's id names the write.
    await writes.write(task.id, () => page.changes.run(() => setCrewlineTaskStatus(task.id, status, { reopen })));
    void work.reload();
  };
  const toggle = (task: CrewlineTask) =>
    void (isClosedStatus(task.status) ? setStatus(task, "todo", true) : setStatus(task, "done", false));
  const cycle = (task: CrewlineTask) => {
    const next = MY_WORK_NEXT_STATUS[task.status];
    // A status without an entry in the table has no next step, so nothing is sent.
    if (next) void setStatus(task, next, false);
  };
  const refresh = () => {
    writes.clearError();
    void work.reload();
  };

  return (
    <BoardFrame
      page={page}
      icon={UserCheck}
      title="My Tasks"
      topic={work.value && <span className="head-topic">{`${work.value.openTotal} open`}</span>}
      hasWorkspace
      isLoading={work.loading}
      onRefresh={refresh}
      error={writes.error}
    >
      <div className="scroll my-work">
        <ListStates loaded={work} isEmpty={false} empty={null} bones={<Bones label="Loading My Work…" />}>
          {work.value && <MyWork work={work.value} onToggleComplete={toggle} onCycleStatus={cycle} />}
        </ListStates>
      </div>
    </BoardFrame>
  );
}

interface MyWorkProps {
  work: MyCrewlineWork;
  onToggleComplete: (task: CrewlineTask) => void;
  onCycleStatus: (task: CrewlineTask) => void;
}

function MyWork({ work, ...row }: MyWorkProps) {
  const { buckets, openTotal, reason } = work;
  // This has to come before the test for emptiness: without an identity, empty buckets would read
  // as having no work.
  if (reason === "no_identity") {
    return (
      <EmptyState icon={TriangleAlert} title="Crewline could not resolve your signed-in identity.">
        Check the workspace/principal diagnostic above; QOR will not fall back to a service account.
      </EmptyState>
    );
  }
  // openTotal alone would not do: with nothing open but two tasks done today, the sections are
  // still drawn.
  if (openTotal === 0 && buckets.done_today.total === 0) {
    return <EmptyState icon={UserCheck}>No work is related to your signed-in Crewline identity.</EmptyState>;
  }
  // One moment serves all rows, so two tasks due on the same day cannot get different labels
  // around midnight.
  const now = new Date();
  return (
    <>
      {buckets.overdue.total === 0 && buckets.due_today.total === 0 && (
        <p className="my-work-clear">Nothing overdue or due today — you're clear. 🎉</p>
      )}
      {SECTIONS.map(({ bucket, isFolded, ...section }) => (
        <MyWorkSection key={bucket} {...section} {...row} bucket={buckets[bucket]} defaultOpen={!isFolded} now={now} />
      ))}
    </>
  );
}
