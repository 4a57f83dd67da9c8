/*
 * Shows a channel's tasks in groups by status, with a filter, a form for new ones, and moves by
 * item or by dragging. The loaded list is the one source: filtered tasks, stuck tasks and groups
 * are derived from it in each render. A move writes to the engine and then changes that list in
 * place, while a new task makes it load again. The words of a new task are kept per channel
 * outside the component's own state, so the form can open with them when the tab comes back.
 */
import {
  Banner,
  Button,
  Checkbox,
  EmptyState,
  ListStates,
  mergeClassNames,
  Select,
  StatusCue,
  useKeptTexts,
  useLatest,
  useLoaded,
  useWrites,
} from "@core";
import { Plus, SquareCheck } from "lucide-react";
import { useState } from "react";
import type { ChannelMember, Skin } from "../../record";
import { ToolPage, useChanges, useToolFocus } from "../frame";
import {
  type ChannelTask,
  cancelChannelTask,
  createChannelTask,
  fetchChannelTasks,
  type NewChannelTask,
  setChannelTaskStatus,
} from "./channel-task";
import { memberOptions, NO_CHOICES, NO_WORDS, TaskForm } from "./task-form";
import { TaskCard, TaskRow } from "./task-item";
import { CHANNEL_TASK_GROUPS, stuckTasks, visibleTasks } from "./task-rules";
import { useTaskDrag } from "./use-task-drag";
import "./tasks.css";

export interface ChannelTasksTabProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  skin?: Skin;
  /** Rises with each change of the tasks. */
  changes?: number;
}

/** What a channel's people and agents have to do, by how far it is. */
export function ChannelTasksTab({ channelSlug: slug, members, skin = "classic", changes = 0 }: ChannelTasksTabProps) {
  // The slug is what the list is loaded by, as it is what fetchChannelTasks takes.
  const loaded = useLoaded(slug, fetchChannelTasks);
  const { error, running, write, clearError } = useWrites();
  // Apart from the other writes, so that a failed creation is told in the form and a failed move
  // in the banner.
  const creating = useWrites();
  const region = useToolFocus();
  const [assignee, setAssignee] = useState("all");
  const [showsCompleted, setShowsCompleted] = useState(true);
  // Holds the fields of a new task other than title and description. These are ordinary state and
  // start afresh when the tab is mounted again, unlike the kept texts.
  const [choices, setChoices] = useState<Omit<NewChannelTask, keyof typeof NO_WORDS>>(NO_CHOICES);
  const written = useKeptTexts(`new-task:${slug}`, NO_WORDS);
  const task = { ...choices, ...written.fields };
  /** One that was left half written is still open. */
  const [isFormOpen, setFormOpen] = useState(task.title !== "" || task.description !== "");
  // Gives callbacks that run later the newest fields; the written they close over is the one of
  // the render in which they were made.
  const latest = useLatest(written.fields);
  useChanges(changes, () => void loaded.reload({ quiet: true }));

  // There is no value before the first load, so an empty list stands in for it.
  const all = loaded.value ?? [];
  const shown = visibleTasks(all, { showsCompleted, assignee });
  // Taken from the filtered tasks, so the assignee filter holds for blocked and failed ones too.
  const stuck = stuckTasks(shown);
  const isNew = skin === "new";

  // Both halves of the new task have to be emptied, or an old priority or assignee would be
  // carried into the next one.
  const clearForm = () => {
    written.clear();
    setChoices(NO_CHOICES);
  };
  const create = () => {
    // A title of blanks alone is not sent, since createChannelTask trims it to nothing without
    // refusing it.
    if (!task.title.trim()) return;
    void creating.write(
      "create",
      () => createChannelTask(slug, task),
      () => {
        // The form closes in either case. If the fields are still the same object as when Create
        // was pressed, nothing was typed since and they are cleared; otherwise they remain and are
        // there when the form is opened again.
        setFormOpen(false);
        // What was typed on meanwhile stays for the next task.
        if (latest.current === written.fields) clearForm();
        void loaded.reload();
      },
    );
  };
  // A null target cancels the task by a DELETE, any other sets the status by a PUT. The write is
  // keyed by the task's id, which is how each item learns whether it is busy.
  const move = ({ id }: ChannelTask, to: string | null) =>
    void write(
      id,
      () => (to === null ? cancelChannelTask(slug, id) : setChannelTaskStatus(slug, id, to)),
      () => {
        const status = to ?? "cancelled";
        // Only the task with this id gets the new status, and it moves to its group without a
        // reload. For a null target the status is set to "cancelled" here.
        loaded.change((tasks) => tasks.map((known) => (known.id === id ? { ...known, status } : known)));
      },
    );
  const drag = useTaskDrag((id, group) => {
    // The id is looked up in the whole list as it stands now. A task that is no longer there, or
    // is dropped on the group it came from, causes no write.
    const dropped = all.find((known) => known.id === id);
    if (dropped && dropped.status !== group) move(dropped, group);
  });

  // Both kinds of item take the same props, so the skin changes only the look and not how a task
  // is moved.
  const Item = isNew ? TaskRow : TaskCard;
  // Shared by the status groups and the blocked group. Only the former add the drag props as well,
  // so a stuck task can't be picked up, but it can still be moved through onMove.
  const itemOf = (known: ChannelTask) => ({
    task: known,
    busy: running(known.id),
    onMove: (to: string | null) => move(known, to),
  });
  return (
    <ToolPage ref={region}>
      <header className="tasks-head">
        <Select
          fit
          aria-label="Assignee"
          options={[{ value: "all", label: "All Assignees" }, ...memberOptions(members)]}
          value={assignee}
          onChange={setAssignee}
        />
        <Checkbox checked={showsCompleted} onChange={setShowsCompleted}>
          Show completed
        </Checkbox>
        <span className="grow" />
        <Button small icon={Plus} onClick={() => setFormOpen(true)}>
          {isNew ? "New task" : "New Task"}
        </Button>
      </header>
      {isFormOpen && (
        <TaskForm
          task={task}
          members={members}
          skin={skin}
          creating={creating.running("create")}
          error={creating.error}
          onChange={({ title, description, ...others }) => {
            // The task is split again into kept texts and choices. The others replace the choices
            // as a whole, so the form must hand back the complete task; a priority left out would
            // be lost.
            written.change({ title, description });
            setChoices(others);
          }}
          onCreate={create}
          onCancel={() => {
            // Clearing matters as much as closing: words that remained would open the form again
            // at the next mount.
            clearForm();
            setFormOpen(false);
          }}
        />
      )}
      {error && (
        <Banner tone="danger" onDismiss={clearError}>
          {error}
        </Banner>
      )}
      <ListStates
        loaded={loaded}
        isEmpty={shown.length === 0}
        empty={
          <EmptyState icon={SquareCheck} title="No tasks">
            Create tasks manually or enable the orchestrator to auto-create them.
          </EmptyState>
        }
      >
        <div className={mergeClassNames("scroll", isNew ? "channel-task-list" : "channel-task-columns")}>
          {CHANNEL_TASK_GROUPS.map(({ key, label, cue }) => {
            // Each group takes the shown tasks whose status equals its key, so changing a status
            // in the list is enough to move a task across.
            const tasks = shown.filter(({ status }) => status === key);
            return (
              <section
                key={key}
                aria-label={label}
                className={mergeClassNames(
                  "channel-task-group",
                  drag.dragged && "open",
                  drag.target === key && "target",
                )}
                {...drag.place(key)}
              >
                <h2 className="channel-task-group-head">
                  <StatusCue kind={cue} label="" />
                  {label} <span className="count">{tasks.length}</span>
                </h2>
                <ul>
                  {tasks.map((known) => (
                    <Item
                      key={known.id}
                      {...itemOf(known)}
                      {...drag.source(known.id)}
                      className={drag.dragged === known.id ? "dragged" : undefined}
                    />
                  ))}
                </ul>
              </section>
            );
          })}
          {stuck.length > 0 && (
            <section className="channel-task-group" aria-label="Blocked / Failed">
              <h2 className="channel-task-group-head tone-danger">
                <StatusCue kind="blocked" label="" />
                Blocked / Failed <span className="count">{stuck.length}</span>
              </h2>
              <ul>
                {stuck.map((known) => (
                  <Item key={known.id} {...itemOf(known)} />
                ))}
              </ul>
            </section>
          )}
        </div>
      </ListStates>
    </ToolPage>
  );
}
