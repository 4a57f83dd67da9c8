/*
 * Shows a task in a modal layer, looked up when the layer opens or its task changes. The lookup
 * gives either the task or a sentence saying why there is none, and the type of that answer
 * decides what is drawn. A sentence stays for 3.5 seconds, then the layer closes itself.
 */
import { Busy, Button, OverlayLayer } from "@core";
import { useEffect, useState } from "react";
import { type CrewlineTask, crewlineStatusLabel, fetchTaskById, fetchTaskByKey } from "..";
import "./work-objects.css";
import { taskPriorityLabel } from "../text";

const ERROR_MS = 3_500;
const UNAVAILABLE = "Could not open task — Crewline is unavailable";

export interface TaskLayerProps {
  /** "TASK-12", or an id. */
  task: string;
  onClose: () => void;
}

/**
 * "task-12" counts as a key, in either case of letters; "TASK-12a" is looked up as an id.
 */
const isKey = (task: string) => /^TASK-\d+$/i.test(task);

/**
 * Never rejects: a failed request becomes a sentence too, so the caller has one kind of answer to
 * handle.
 */
async function find(task: string): Promise<CrewlineTask | string> {
  try {
    const found = await (isKey(task) ? fetchTaskByKey(task) : fetchTaskById(task));
    // An empty answer to a key means that there is no such task. For an id it gets the same words
    // as a failed request.
    return found ?? (isKey(task) ? `Could not find ${task.toUpperCase()} in Crewline` : UNAVAILABLE);
  } catch {
    return UNAVAILABLE;
  }
}

/** A task that a message names. */
export function TaskLayer({ task, onClose }: TaskLayerProps) {
  const [found, setFound] = useState<CrewlineTask | string | null>(null);
  useEffect(() => {
    let isOpen = true;
    // An answer that comes after the layer has closed, or after another task was asked for, is
    // dropped.
    void find(task).then((answer) => isOpen && setFound(answer));
    return () => {
      isOpen = false;
    };
  }, [task]);

  const hasFailed = typeof found === "string";
  // Closing by hand clears the timer, so onClose is not called a second time. A new onClose
  // function starts the wait afresh.
  useEffect(() => {
    if (!hasFailed) return;
    const timer = setTimeout(onClose, ERROR_MS);
    return () => clearTimeout(timer);
  }, [hasFailed, onClose]);

  return (
    <OverlayLayer kind="modal" label="Task" onClose={onClose} className="task-layer">
      {found && !hasFailed ? (
        <TaskFacts task={found} onClose={onClose} />
      ) : (
        <p role="status">
          {!found && <Busy />}
          {found ?? "Opening task…"}
        </p>
      )}
    </OverlayLayer>
  );
}

function TaskFacts({ task, onClose }: { task: CrewlineTask; onClose: () => void }) {
  // Pairs without a value are left out when drawn. The due time is cut to its first ten
  // characters, the day in an ISO time.
  const facts = [
    ["Status", crewlineStatusLabel(task.status)],
    ["Assignee", task.assigneeName],
    ["Priority", task.priority && taskPriorityLabel(task.priority)],
    ["Due", task.dueDate?.slice(0, 10)],
  ];
  return (
    <>
      <p className="mono faint">{task.key}</p>
      <h2>{task.title}</h2>
      <dl className="pairs">
        {facts.map(
          ([name, value]) =>
            value && (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      <div className="dialog-acts">
        <Button kind="primary" onClick={onClose}>
          Close
        </Button>
      </div>
    </>
  );
}
