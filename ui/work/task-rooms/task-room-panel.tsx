/*
 * Shows one task room: its state, its Crewline task, the evidence of its runs and the button that
 * closes it. `useTaskRoom` does the loading and writing, and its result is passed down whole, so
 * the sections read the same room, task and runs. What may be offered follows from the room's
 * state and links together with the health that the rules derive from the runs. A write or a close
 * puts the new room into that shared state, and the sections redraw from it.
 */
import { Bones, Button, FailedState, IconButton, LinkButton, openPlace, StateLabel, useKeptFocus } from "@core";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import type { TaskRoom } from "../../channels";
import { type CrewlineRun, showTask } from "../../crewline";
import { RunRecordLoader } from "../runs";
import { TaskRunList } from "../tasks";
import { CloseTaskRoomDialog } from "./close-task-room-dialog";
import { latestTaskRoomRun, TASK_ROOM_HEALTH_TEXTS, taskRoomOutcomeLabel, taskRoomRunHealth } from "./task-room-rules";
import { useTaskRoom } from "./use-task-room";
import "./task-rooms.css";

/** What a task room is for: its task, what agents have done for it, and the way to end it. */
export const TaskRoomPanel = ({ slug }: { slug: string }) => <OpenedRoom key={slug} slug={slug} />;

/**
 * Mounted with the slug as key, so another room starts with fresh state and no dialog left open.
 * An error is tested before the value and therefore hides the room, leaving a retry in its place.
 */
function OpenedRoom({ slug }: { slug: string }) {
  const state = useTaskRoom(slug);
  const { value: room, error, loading, reload } = state.loaded;
  if (error)
    return (
      <FailedState retryLabel="Try again" retrying={loading} onRetry={() => void reload()}>
        {error}
      </FailedState>
    );
  return room ? <ReadyRoom room={room} state={state} /> : <Bones label="Loading task room" />;
}

interface ReadyRoomProps {
  room: TaskRoom;
  /**
   * Taken from the hook's return type, so a change there reaches these props without a second
   * declaration.
   */
  state: ReturnType<typeof useTaskRoom>;
}

function ReadyRoom({ room, state }: ReadyRoomProps) {
  const [isClosing, setClosing] = useState(false);
  const panel = useKeptFocus<HTMLDivElement>();
  const isOpen = room.state === "open";
  // The jump needs both the channel and the message; if either is missing, the note about an
  // unseen channel stands instead.
  const { originChannelSlug: origin, originMessageId: messageId, traceId } = room;
  return (
    <div ref={panel} className="room-panel scroll" tabIndex={-1}>
      <header>
        <h2 className="grow">{room.name}</h2>
        <StateLabel tone={isOpen ? "ok" : undefined}>
          {isOpen ? "Open" : `Closed · ${taskRoomOutcomeLabel(room.outcome)}`}
        </StateLabel>
        <IconButton icon={RefreshCw} label="Refresh task room" busy={state.loaded.loading} onClick={state.refresh} />
      </header>
      {origin && messageId ? (
        <LinkButton onClick={() => openPlace({ kind: "channel", slug: origin, messageId })}>
          Jump to the original message in #{origin}
        </LinkButton>
      ) : (
        <p className="meta">The original thread is in a channel you can't see.</p>
      )}
      <TaskSection room={room} state={state} />
      {room.cwlTaskId && (
        <section>
          <h3 className="rule">Run evidence</h3>
          <div className="room-runs">
            <RunEvidence room={room} state={state} />
          </div>
        </section>
      )}
      {traceId && (
        <section>
          <h3 className="rule">Run record</h3>
          <RunRecordLoader runId={traceId} />
        </section>
      )}
      <footer>
        {isOpen ? (
          <Button onClick={() => setClosing(true)}>Close task room</Button>
        ) : (
          <p className="meta">This room is closed and read-only. The summary was posted to the original thread.</p>
        )}
      </footer>
      {isClosing && <CloseTaskRoomDialog room={room} onClosed={state.replace} onCancel={() => setClosing(false)} />}
    </div>
  );
}

function TaskSection({ room, state }: ReadyRoomProps) {
  const { task, runs, writes } = state;
  const { cwlTaskId, cwlRunId } = room;
  const isOpen = room.state === "open";
  // With a linked run this is that run, not the newest.
  const latest = latestTaskRoomRun(room, runs.value ?? []);
  // Only "completed" brings up the link button. A latest run with status "succeeded" gives
  // "finished_unverifiable", so no link is offered for it.
  const health = taskRoomRunHealth(room, latest);
  // One busy mark for both buttons, as creating and linking go through the same `writes`.
  const isBusy = writes.running();
  return (
    <section>
      <h3 className="rule">Crewline task</h3>
      {cwlTaskId && (
        <p className="room-task">
          <Button small disabled={!task} onClick={() => task && showTask(task.id)}>
            {task?.key ?? "Task"}
          </Button>
          {task?.title ?? "Loading task…"}
        </p>
      )}
      {(!cwlTaskId || runs.value) && <p className="room-words">{TASK_ROOM_HEALTH_TEXTS[health]}</p>}
      {cwlRunId && <p className="room-words">Run linked to this room.</p>}
      {isOpen && !cwlTaskId && (
        <Button small busy={isBusy} onClick={state.createTask}>
          Create and link a task
        </Button>
      )}
      {isOpen && cwlTaskId && !cwlRunId && latest && health === "completed" && (
        <Button small busy={isBusy} onClick={() => state.linkRun(latest.id)}>
          Link the latest run to this room
        </Button>
      )}
      {writes.error && (
        <p className="tone-danger" role="alert">
          {writes.error}
        </p>
      )}
    </section>
  );
}

function RunEvidence({ room, state: { runs, task } }: ReadyRoomProps) {
  const { cwlTaskId, cwlRunId, state } = room;
  // The error shows only while there is no list at all; runs that are already there stay on screen
  // even if `runs.error` is set. An empty list is a value too and goes on to `TaskRunList`.
  if (!runs.value)
    return runs.error ? (
      <p className="tone-danger">Crewline runs could not be loaded. Use refresh to try again.</p>
    ) : (
      <Bones count={2} />
    );
  // Left undefined for a closed room, so no dispatch is handed to the list there. In an open one a
  // changed list is written back into the shared `runs`, and the health text in `TaskSection`
  // follows it.
  const dispatch =
    state === "open" && cwlTaskId
      ? { taskId: cwlTaskId, onRunsChange: (next: CrewlineRun[]) => runs.change(() => next) }
      : undefined;
  return <TaskRunList runs={runs.value} prLinks={task?.prLinks} initialOpenRunId={cwlRunId} dispatch={dispatch} />;
}
