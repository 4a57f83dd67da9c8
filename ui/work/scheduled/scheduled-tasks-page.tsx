/*
 * Shows the list of scheduled tasks next to the chosen task or the form for a new one; layout and
 * selection decide which of the two panes are visible. The tasks live in one loaded value, into
 * which local changes are written at once while quiet reloads fetch the service's view. The alerts
 * supply the unread marks, and a changed outcome among them reloads the list. Focus is moved by
 * hand whenever a step opens or closes a pane, since the element that had it may be gone.
 */
import {
  Banner,
  Bones,
  Button,
  countText,
  DetailPane,
  EmptyState,
  focusSoon,
  LinkButton,
  ListWithDetail,
  ScreenHead,
  useKeptFocus,
  useLoaded,
  useLooksAgain,
  usePaneLayout,
} from "@core";
import { CalendarClock, CalendarPlus, Plus } from "lucide-react";
import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { readAlertsStore, unreadScheduledAlerts } from "./alerts-store";
import { ScheduledTaskCreateForm } from "./create/create-form";
import { useScheduledAlerts } from "./scheduled-alerts";
import { listScheduledTasks } from "./scheduled-client";
import { scheduledErrorText, UNAVAILABLE_TEXT, UnavailableError } from "./scheduled-errors";
import type { ScheduledTask } from "./scheduled-records";
import { ScheduledTaskDetail } from "./scheduled-task-detail";
import { ScheduledTaskRow, scheduledRowId, scheduledTaskIcon } from "./scheduled-task-row";
import { scheduledTaskTitle, sortScheduledTasks } from "./scheduled-texts";
import { useScheduledSelection } from "./use-scheduled-selection";
import "./scheduled.css";

/** Null where the service has no scheduled tasks. */
async function loadTasks() {
  try {
    // The await matters: without it a rejected request would leave the function without passing
    // through the catch below.
    return await listScheduledTasks();
  } catch (error) {
    // Null is a value and not an error, so the page shows a calm explanation and disables "New"
    // instead of offering a retry.
    if (error instanceof UnavailableError) return null;
    throw new Error(scheduledErrorText("load", error));
  }
}

/** What agents do by themselves for the user, with what came of each time. */
export function ScheduledTasksPage() {
  const page = useKeptFocus<HTMLDivElement>();
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);
  const loaded = useLoaded("all", loadTasks);
  const alerts = useScheduledAlerts();
  // Undefined while loading and also where the service has no tasks to offer, so a length of 0
  // further down means a list that really came back empty. Sorting on each render lets the local
  // changes below ignore the order.
  const tasks = loaded.value ? sortScheduledTasks(loaded.value.tasks) : undefined;
  const selection = useScheduledSelection(tasks, layout, () => loaded.reload({ quiet: true }));
  // An id that is no longer in the list gives undefined as well, so the detail of a vanished task
  // is not drawn.
  const selected = selection.isCreating ? undefined : tasks?.find(({ id }) => id === selection.selectedId);
  const isUnavailable = loaded.value === null;

  const { refresh } = alerts;
  // The void keeps the promise from being returned, as React would take a returned value for the
  // effect's cleanup.
  useEffect(() => void refresh(), [refresh]);

  // A run has moved its task on: to its next hour, to its end, or to a pause after failures.
  const { reload } = loaded;
  // Text, so that a poll with the same runs in a new array changes nothing. When r1 ends, "r1
  // null" becomes "r1 succeeded" and the list is loaded again.
  const news = alerts.runs.map(({ id, outcome }) => `${id} ${outcome}`).join();
  useEffect(() => {
    if (news) void reload({ quiet: true });
  }, [news, reload]);
  useLooksAgain(() => void reload({ quiet: true }));

  // Serves for a new task as well as a changed one: the old entry with this id, if there is one,
  // is dropped and the given task put in front. A value that is undefined or null stays as it is.
  const replace = (task: ScheduledTask) =>
    loaded.change((known) => known && { ...known, tasks: [task, ...known.tasks.filter(({ id }) => id !== task.id)] });
  const focusDetail = () => focusSoon(() => detail.current);
  const goBack = () => {
    // The selected task's row, or the first of the list when there is no selected id; with an
    // empty list there is no row to go to.
    const row = selection.selectedId ?? tasks?.[0]?.id;
    selection.close();
    // The row is looked up inside the callback and not before, because a layout that shows one
    // pane at a time may draw the list only after the selection has closed.
    focusSoon(() => (row ? document.getElementById(scheduledRowId(row)) : null));
  };
  // Worked out once for the whole list; each row then counts the runs that carry its task's id.
  const unread = unreadScheduledAlerts(alerts.runs, readAlertsStore());
  const title = selection.isCreating ? "New scheduled task" : selected && scheduledTaskTitle(selected);
  return (
    <main className="screen scheduled">
      <ListWithDetail
        ref={page}
        layout={layout}
        listLabel="Scheduled tasks"
        className="narrow-list"
        list={
          selection.showsList && (
            <>
              <ScheduledHeader isNewDisabled={isUnavailable} onNew={selection.create} />
              <div className="scheduled-count">
                <span className="grow strong">{tasks?.length ? countText(tasks.length, "task") : "Tasks"}</span>
                {alerts.unread > 0 && <LinkButton onClick={alerts.markAllRead}>Mark all read</LinkButton>}
              </div>
              {loaded.error && (
                <Banner
                  tone="danger"
                  action={
                    <Button small busy={loaded.loading} onClick={() => void loaded.reload()}>
                      Retry
                    </Button>
                  }
                >
                  {loaded.error}
                </Banner>
              )}
              <div className="list-rows scroll">
                {loaded.value === undefined && !loaded.error && <Bones shape="messages" label="Loading" />}
                {isUnavailable && (
                  <EmptyState title={UNAVAILABLE_TEXT}>
                    Your scheduled tasks will appear here once the server supports it.
                  </EmptyState>
                )}
                {tasks?.length === 0 && !loaded.error && (
                  <EmptyState
                    title="No scheduled tasks yet"
                    action={<Button onClick={selection.create}>New task</Button>}
                  >
                    Ask an agent to do something on a schedule, or set a one-off reminder.
                  </EmptyState>
                )}
                <ul>
                  {tasks?.map((task) => (
                    <ScheduledTaskRow
                      key={task.id}
                      task={task}
                      unread={unread.filter((run) => run.task_id === task.id).length}
                      isCurrent={task.id === selected?.id}
                      onOpen={() => {
                        // The detail pane may not exist before the task is open, which is why
                        // focusDetail reads its ref late.
                        selection.open(task.id);
                        focusDetail();
                      }}
                    />
                  ))}
                </ul>
              </div>
            </>
          )
        }
      >
        {selection.showsDetail && (
          <DetailPane
            ref={detail}
            label="Task detail"
            title={layout === "replace" && title ? "Scheduled" : title}
            icon={selected ? scheduledTaskIcon(selected) : CalendarPlus}
            backLabel={layout === "replace" ? "Back to Scheduled" : undefined}
            onBack={goBack}
            emptyTitle="Select a task"
            empty="Pick a task to see its schedule and run history."
          >
            {layout === "replace" && <h3 className="scheduled-title strong">{title}</h3>}
            {selection.isCreating && (
              <ScheduledTaskCreateForm
                channelSlug={selection.channel}
                defaultTimezone={loaded.value?.defaultTimezone ?? null}
                onCreated={(task) => {
                  // The selected task is looked up by id in the loaded list, so the new one is
                  // added there first and can be shown without waiting for a reload.
                  replace(task);
                  selection.open(task.id);
                  focusDetail();
                }}
                onCancel={goBack}
              />
            )}
            {selected && (
              <ScheduledTaskDetail
                key={selected.id}
                task={selected}
                alerts={alerts}
                onChanged={replace}
                onDeleted={() => {
                  // Takes the task out at once, without asking the service again. Its detail held
                  // the focus and goes away with it, so focus moves to the first row that is left.
                  loaded.change(
                    (known) => known && { ...known, tasks: known.tasks.filter(({ id }) => id !== selected.id) },
                  );
                  selection.forget();
                  focusSoon(() => page.current?.querySelector<HTMLElement>(".scheduled-row"));
                }}
                onRunStarted={() => void loaded.reload({ quiet: true })}
              />
            )}
          </DetailPane>
        )}
      </ListWithDetail>
    </main>
  );
}

/**
 * The header leaves for the chat, while the detail pane's own way back returns to the list.
 */
function ScheduledHeader({ isNewDisabled, onNew }: { isNewDisabled: boolean; onNew: () => void }) {
  const navigate = useNavigate();
  return (
    <ScreenHead icon={CalendarClock} title="Scheduled" onBack={() => void navigate("/chat")}>
      <Button small icon={Plus} disabled={isNewDisabled} onClick={onNew}>
        New
      </Button>
    </ScreenHead>
  );
}
