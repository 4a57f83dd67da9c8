/*
 * Shows one task in a modal pane, with its details on top and tabs for comments, activity, runs
 * and approvals below. Lists other than the comments are read when their tab is first opened.
 * Assigning and saving a description go through the `attempt` of the comment sending, the same
 * object that the failure note reads. While active, the pane reads comments and task again at an
 * interval, on coming back to the front and when the task is changed elsewhere.
 */
import {
  Button,
  IconButton,
  ListStates,
  type Loaded,
  mergeClassNames,
  OverlayLayer,
  TabPanel,
  Tabs,
  useLoaded,
  useVisibleInterval,
} from "@core";
import { Maximize2, Minimize2, RefreshCw, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { TaskInspectorSurfaces } from "../../../apps";
import {
  type CrewlineAgent,
  type CrewlineTask,
  newestAgentCommentTime,
  updateWatchedTask,
  useTaskChanges,
} from "../../../crewline";
import { TaskApprovalsTab } from "../approvals/approvals-tab";
import { loadApprovals, type TaskApprovals } from "../approvals/load-approvals";
import type { OnOvertaken } from "../approvals/use-overtaken";
import { CommentComposer } from "../comments/comment-composer";
import { TaskCommentList } from "../comments/comment-list";
import { useCommentSending } from "../comments/use-comment-sending";
import { useTaskComments } from "../comments/use-task-comments";
import { TaskRunList } from "../runs/run-list";
import { useTaskDataSource } from "../source/task-data-source";
import { PaneFailureNote, RefreshWarning } from "./pane-notices";
import { TaskActivityList } from "./task-activity-list";
import { TaskDetails } from "./task-details";
import { useInspectedTask } from "./use-inspected-task";
import "../tasks.css";

/**
 * `as const` keeps the values as literals, and `InspectorTab` is derived from them. The Approvals
 * tab goes by "checkpoints" in code and is left out when the pane is read-only.
 */
export const TASK_INSPECTOR_TABS = [
  { value: "comments", label: "Comments" },
  { value: "activity", label: "Activity" },
  { value: "runs", label: "Runs" },
  { value: "checkpoints", label: "Approvals" },
] as const;
type InspectorTab = (typeof TASK_INSPECTOR_TABS)[number]["value"];

/**
 * `RefreshWarning` spells this interval out as "12s", so the two have to change together.
 */
const REFRESH_MS = 12_000;

/** The board's card: what has led here may be gone, as a notice is that was followed. */
const cardOf = (taskId: string) =>
  [...document.querySelectorAll<HTMLElement>("[data-task]")].find(({ dataset }) => dataset["task"] === taskId);

export interface TaskInspectorProps {
  /**
   * Shown until the pane's own read of the task has come in.
   */
  task: CrewlineTask;
  /** Loaded here when they are not given. */
  availableAgents?: readonly CrewlineAgent[];
  /** False while something stands in front: nothing is read again. */
  active?: boolean;
  onClose: () => void;
  /** Opens the caller's own editor for the task as it stands now. */
  onEdit?: (task: CrewlineTask) => void;
  /**
   * Takes away the Edit button, the composer, the approvals tab and the app surfaces, and leaves
   * the record of watched tasks untouched.
   */
  readOnly?: boolean;
}

/** A task with all that people and agents say and do about it. Each task gets a pane of its own. */
export const TaskInspector = (props: TaskInspectorProps) => <OpenTask key={props.task.id} {...props} />;

function OpenTask({
  task: given,
  availableAgents,
  active = true,
  onClose,
  onEdit,
  readOnly = false,
}: TaskInspectorProps) {
  // Constant for the life of this component: another id means another `key`, so state such as the
  // visited tabs never passes from one task to the next.
  const { id } = given;
  const source = useTaskDataSource();
  const [tab, setTab] = useState<InspectorTab>("comments");
  // The tabs visited so far. It only grows, so the load key of a visited tab does not fall back to
  // null when another tab is chosen.
  const [opened, setOpened] = useState<ReadonlySet<InspectorTab>>(new Set(["comments"]));
  const [isFocused, setFocused] = useState(false);
  /** Was writing something that goes on as a comment. */
  const [writesOn, setWritesOn] = useState(false);

  // These three build on each other in this order: sending needs the comments, and the inspected
  // task needs the `attempt` of sending.
  const comments = useTaskComments(id);
  const sending = useCommentSending(id, comments);
  const inspected = useInspectedTask(given, readOnly, sending.attempt);
  const { task } = inspected;
  // The key is null when the caller brings the agents. A failed read becomes an empty list, so the
  // assignee menu says "No agents available" and does not stay at "Loading…".
  const members = useLoaded(availableAgents ? null : "members", () => source.listAgents().catch(() => []));
  const agents = availableAgents ?? members.value;

  // Gives the load key of a tab: null before its first visit, the task's id after it.
  const whenOpened = (name: InspectorTab) => (opened.has(name) ? id : null);
  const history = useLoaded(whenOpened("activity"), (of) => source.listTaskHistory(of));
  const runs = useLoaded(whenOpened("runs"), source.listTaskRuns);
  // The approvals from the last read, handed to `loadApprovals` on the next one. A ref will do,
  // because what is drawn comes from `approvals`.
  const known = useRef<TaskApprovals>(undefined);
  const approvals = useLoaded(whenOpened("checkpoints"), async (of) => {
    known.current = await loadApprovals(of, known.current);
    return known.current;
  });
  // Lets the refresh button and the change listener reach a load by its tab's name. The `Record`
  // type demands an entry here for a newly added tab.
  const lists: Record<InspectorTab, Pick<Loaded<unknown>, "loading" | "reload">> = {
    comments,
    activity: history,
    runs,
    checkpoints: approvals,
  };

  // An ordinary choice of a tab resets `writesOn`; only a takeover passes true, which makes the
  // composer take the focus.
  const select = (name: InspectorTab, toWriteOn = false) => {
    setTab(name);
    setWritesOn(toWriteOn);
    // Copies the set, since React would not see a change made inside the old one.
    setOpened((before) => new Set(before).add(name));
  };
  // Passes the words written for an approval on to the comment sending. The tab changes only if
  // the person was still writing; otherwise they stay where they are.
  const takeOver: OnOvertaken = (why, words, isWriting) => {
    sending.takeOver(why, words);
    if (isWriting) select("comments", true);
  };
  const refresh = async () => {
    // It would bring the list from before the comment that is on its way.
    if (sending.isPosting) return;
    // Covers the comments and the task only. Other visited tabs are read again on a change event
    // or by the Refresh button.
    await Promise.all([comments.reload({ quiet: true }), inspected.reload()]);
  };
  useVisibleInterval(() => void refresh(), REFRESH_MS, active);
  // The editor that stood in front may have changed the task.
  const wasActive = useRef(active);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only coming back to the pane counts
  useEffect(() => {
    // Skips the first run, because the ref starts out equal to `active`. Only a step from false to
    // true reads again, so the ref may be updated only after this test.
    if (active && !wasActive.current) void refresh();
    wasActive.current = active;
  }, [active]);
  // What others do is here before the next look.
  useTaskChanges((changed) => {
    // A change that arrives while the pane is inactive is dropped here; coming back to the front
    // reads the comments and the task anyway.
    if (changed !== id || !active) return;
    void refresh();
    // `refresh` has dealt with the comments. With comments and runs visited, only the runs are
    // read here, and that happens even while a comment is being posted.
    for (const name of opened) if (name !== "comments") void lists[name].reload({ quiet: true });
  });
  // What was read here is no news any more.
  const { status } = task;
  // Undefined until the comments are there; the effect then reports the status without a comment
  // time.
  const seen = comments.value;
  useEffect(() => {
    if (!readOnly) updateWatchedTask(id, { lastCommentTs: seen && newestAgentCommentTime(seen), status });
  }, [id, status, seen, readOnly]);

  return (
    <OverlayLayer
      returnFocusTo={cardOf(id)}
      kind="modal"
      label={`Task ${task.key ?? task.title}`}
      scrimClassName="task-beside"
      className={mergeClassNames("task-inspector", isFocused && "focus")}
      onClose={onClose}
    >
      <header className="pane-head">
        <span className="mono">{task.key}</span>
        <span className="grow cut strong">{isFocused && task.title}</span>
        <IconButton
          icon={isFocused ? Minimize2 : Maximize2}
          label={isFocused ? "Exit comment focus" : "Focus comments"}
          tooltip={
            isFocused
              ? "Exit focus — show task details"
              : "Focus comments — hide details + widen for a roomy comment view"
          }
          aria-pressed={isFocused}
          onClick={() => {
            // Focus is meant for the comments, so entering it goes to their tab. Leaving it keeps
            // the tab that is open.
            if (!isFocused) select("comments");
            setFocused(!isFocused);
          }}
        />
        {onEdit && !readOnly && (
          <Button kind="quiet" small disabled={task.isDescriptionCut} onClick={() => onEdit(task)}>
            Edit
          </Button>
        )}
        <IconButton icon={X} label="Close" data-autofocus onClick={onClose} />
      </header>
      {!isFocused && <TaskDetails inspected={inspected} agents={agents} readOnly={readOnly} onClose={onClose} />}
      {!isFocused && !readOnly && <TaskInspectorSurfaces task={task} />}
      <Tabs
        id="task-detail"
        label="Task detail"
        tabs={TASK_INSPECTOR_TABS.filter(({ value }) => value !== "checkpoints" || !readOnly)}
        value={tab}
        onChange={select}
        after={
          <IconButton
            icon={RefreshCw}
            size="sm"
            label="Refresh"
            tooltip="Refresh this tab"
            busy={lists[tab].loading}
            onClick={() => void lists[tab].reload()}
          />
        }
      />
      <TabPanel id="task-detail" value={tab} tabIndex={0} className="task-panel">
        {tab === "comments" && (
          <ListStates
            loaded={comments}
            isEmpty={comments.value?.length === 0}
            empty={<p className="task-words meta">No comments yet.</p>}
          >
            <TaskCommentList taskId={id} comments={comments} sending={sending} readOnly={readOnly} />
          </ListStates>
        )}
        {tab === "activity" && (
          <ListStates loaded={history} isEmpty={false} empty={null}>
            <TaskActivityList events={history.value} />
          </ListStates>
        )}
        {tab === "runs" && (
          <ListStates loaded={runs} isEmpty={false} empty={null}>
            <TaskRunList
              runs={runs.value}
              prLinks={task.prLinks}
              active={active}
              dispatch={readOnly ? undefined : { taskId: id, onRunsChange: (next) => runs.change(() => next) }}
            />
          </ListStates>
        )}
        {tab === "checkpoints" && (
          <TaskApprovalsTab taskId={id} agents={agents ?? []} approvals={approvals} onOvertaken={takeOver} />
        )}
      </TabPanel>
      {tab === "comments" && !readOnly && (
        <CommentComposer
          sending={sending}
          agents={agents}
          disabled={!comments.value && comments.loading}
          autoFocus={writesOn}
        />
      )}
      {(tab === "comments" || readOnly) && <RefreshWarning failures={comments.failures} canWrite={!readOnly} />}
      <PaneFailureNote sending={sending} />
    </OverlayLayer>
  );
}
