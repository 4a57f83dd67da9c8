/*
 * Shows what a channel's agents are scheduled to do, with a form for adding more. The loaded
 * schedule is the one copy of the tasks: every write patches it through changeTasks, and reloads
 * replace it. Switching and deleting show their outcome before the engine answers and undo it on
 * failure, while a new task appears only once the engine has returned it. Writes are keyed by task
 * id, or by "create", so that a row is busy only with its own write.
 */
import {
  askConfirm,
  comeIntoView,
  FieldNote,
  getUserData,
  isUserAdmin,
  ListStates,
  ShownPart,
  useKeptFocus,
  useLoaded,
  useWrites,
} from "@core";
import { useState } from "react";
import type { ChannelMember } from "../../../record";
import type { ScheduledTask } from "../../../scheduled-tasks";
import { useOwnAgents } from "../../external-agents/use-own-agents";
import { useChanges } from "../../frame";
import { canEditScheduledTask, type ScheduledTaskViewer } from "./channel-schedule";
import {
  createChannelTask,
  deleteChannelTask,
  isOutdated,
  loadChannelSchedule,
  loadSchedulableSkills,
  type NewChannelTask,
  switchChannelTask,
} from "./channel-task-requests";
import { ChannelTaskRow } from "./channel-task-row";
import { deviceTime } from "./new-task";
import { NewTaskForm } from "./new-task-form";
import "./scheduled.css";

export interface ChannelScheduledTasksProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  changes?: number;
}

/**
 * Gives null when there is no user data; canEditScheduledTask is then asked with a null viewer.
 */
function viewerOf(): ScheduledTaskViewer | null {
  const user = getUserData();
  return user && { id: user.id, isAdmin: isUserAdmin() };
}

/**
 * Builds a new array and leaves the other tasks as they are. An id that is no longer listed
 * changes nothing, so a late answer can't bring a deleted task back.
 */
const withTask = (tasks: readonly ScheduledTask[], id: string, changes: Partial<ScheduledTask>): ScheduledTask[] =>
  tasks.map((task) => (task.id === id ? { ...task, ...changes } : task));

/** What agents do by themselves in a channel, and the form for more of it. Another channel gets a new one. */
export function ChannelScheduledTasks({ channelSlug: slug, members, changes = 0 }: ChannelScheduledTasksProps) {
  const agents = members.filter((member) => member.member_type === "agent");
  // The tasks of an agent that leaves are switched off.
  const place = { slug, agents: agents.map(({ member_id }) => member_id) };
  // The request needs only the slug, but the key also holds the agents' ids, so that an agent
  // joining or leaving makes it a different key.
  const loaded = useLoaded(place, () => loadChannelSchedule(slug), { owner: slug });
  useChanges(changes, () => void loaded.reload({ quiet: true }));
  // Until the schedule has arrived there are no tasks and weekdays is false, so the form starts
  // without the choice of days.
  const { tasks = [], weekdays = false } = loaded.value ?? {};
  const ownAgents = useOwnAgents(slug, members);
  const { error, running, write } = useWrites();
  // The function itself is passed, so it runs on mount only, and the rows and the form work with
  // the same offset and zone on each render.
  const [device] = useState(deviceTime);
  // Goes from false to true and never back. A task that runs a skill sets it during rendering, and
  // the check of the flag there keeps that from looping; the form sets it when its skill mode is
  // chosen.
  const [hasAskedForSkills, askForSkills] = useState(false);
  // Their names, too, are shown; and those who have asked once keep them.
  if (!hasAskedForSkills && tasks.some((task) => task.skill_id)) askForSkills(true);
  // The key stays null until skills are wanted; after that the slug is both the key and what the
  // loader is given.
  const skills = useLoaded(hasAskedForSkills ? slug : null, loadSchedulableSkills);
  const region = useKeptFocus<HTMLDivElement>();

  // A current member's name wins over the name stored with the task, which still serves after the
  // agent has left; the bare id comes after both.
  const nameOf = (task: ScheduledTask) =>
    agents.find((agent) => agent.member_id === task.agent_id)?.name ?? task.agent_name ?? task.agent_id ?? "";
  // Falls back to the id while the skills are loading, when loading failed, or when the library no
  // longer has the skill.
  const skillName = (id: string) => skills.value?.skills.find((skill) => skill.id === id)?.name ?? id;
  // Takes a function rather than a list, so that an answer arriving late is applied to the tasks
  // of that moment and not to those of the render that sent the request.
  const changeTasks = (update: (tasks: ScheduledTask[]) => ScheduledTask[]) =>
    loaded.change((schedule) => ({ ...schedule, tasks: update(schedule.tasks) }));

  /** Shown at once, and taken back when the engine does not agree. */
  const tryOut = <T,>(change: () => void, takeBack: () => void, send: () => Promise<T>) => {
    // Comes before the request, so the list changes without waiting for the network.
    change();
    return send().catch((failure: unknown) => {
      takeBack();
      // On 404 or 409 the old state put back just above is out of date as well, so the list is
      // fetched again.
      if (isOutdated(failure)) void loaded.reload({ quiet: true });
      // Thrown again so that write sees the failure; if it were swallowed here, write would take
      // the change for a success.
      throw failure;
    });
  };
  const switchTask = ({ id, enabled }: ScheduledTask) => {
    // Sets a given state instead of flipping the current one. For an enabled task the list shows
    // false, false is sent, and a failure sets true again, leaving the other fields as they are by
    // then.
    const show = (isOn: boolean) => () => changeTasks((known) => withTask(known, id, { enabled: isOn }));
    const send = () => tryOut(show(!enabled), show(enabled), () => switchChannelTask(slug, id, !enabled));
    // The stored task is merged over the shown one, which also brings in other fields the engine
    // returns, such as next_run_at.
    void write(id, send, (stored) => changeTasks((known) => withTask(known, id, stored)));
  };
  const remove = async (task: ScheduledTask) => {
    const question = { title: `Delete scheduled task for ${nameOf(task)}?`, variant: "destructive" } as const;
    if (!(await askConfirm({ ...question, confirmLabel: "Delete" }))) return;
    // Both task and tasks belong to the render that was clicked, so the index is found even if the
    // list was replaced while the question stood open. The second task of three gets 1 and returns
    // there after a failure; in a list that has become shorter, toSpliced puts it at the end.
    const place = tasks.indexOf(task);
    const leave = () => changeTasks((known) => known.filter(({ id }) => id !== task.id));
    // The list may have been loaded again while the engine still had it.
    const comeBack = () =>
      changeTasks((known) => (known.some(({ id }) => id === task.id) ? known : known.toSpliced(place, 0, task)));
    // leave runs again on success, because a reload during the request may have put the task back
    // into the list.
    void write(task.id, () => tryOut(leave, comeBack, () => deleteChannelTask(slug, task.id)), leave);
  };
  // The returned promise tells the form whether it may clear its fields. A task with the same id
  // is dropped before the new one is appended, as a reload may have listed it already.
  const create = (task: NewChannelTask) =>
    write(
      "create",
      () => createChannelTask(slug, task),
      (made) => changeTasks((known) => [...known.filter(({ id }) => id !== made.id), made]),
    );

  const viewer = viewerOf();
  return (
    <div className="config-schedule">
      <div ref={region} className="config-due">
        {error && (
          <FieldNote error ref={comeIntoView}>
            {error}
          </FieldNote>
        )}
        <div className="rule">
          <h2>Scheduled tasks</h2>
        </div>
        <ListStates
          loaded={loaded}
          isEmpty={tasks.length === 0}
          empty={<p className="config-note meta">No scheduled tasks yet.</p>}
        >
          <ul>
            <ShownPart of={tasks} inList>
              {(task) => (
                <ChannelTaskRow
                  key={task.id}
                  channelSlug={slug}
                  task={task}
                  agentName={nameOf(task)}
                  what={task.skill_id ? `Runs skill: ${skillName(task.skill_id)}` : (task.prompt ?? "")}
                  offset={device.offset}
                  canEdit={canEditScheduledTask(task, viewer, members)}
                  isBusy={running(task.id)}
                  onSwitch={() => switchTask(task)}
                  onDelete={() => void remove(task)}
                />
              )}
            </ShownPart>
          </ul>
        </ListStates>
      </div>
      <NewTaskForm
        channelSlug={slug}
        agents={ownAgents}
        skills={skills}
        onWantSkills={() => askForSkills(true)}
        hasWeekdays={weekdays}
        device={device}
        isCreating={running("create")}
        onCreate={create}
      />
    </div>
  );
}
