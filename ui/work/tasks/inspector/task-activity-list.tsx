/*
 * Lists the recorded events of a task in the order in which they are given, each with its kind in
 * words, its time and, where present, the reason and the note.
 */
import type { CrewlineHistoryEvent } from "../../../crewline";
import { shownTime } from "../parts/shown-time";
import { asWords } from "../parts/status-chip";

export interface TaskActivityListProps {
  events: readonly CrewlineHistoryEvent[] | undefined;
}

/** What has happened to a task. */
export function TaskActivityList({ events }: TaskActivityListProps) {
  // Undefined and an empty list end up here alike. The inspector leaves the empty case to this
  // line, as it tells its `ListStates` that the history is not empty.
  if (!events?.length) return <p className="task-words meta">No activity recorded.</p>;
  return (
    <ul className="task-events">
      {events.map(({ id, kind, createdAt, reason, contextNote }) => (
        <li key={id} className="item">
          <span className="item-body">
            <span className="item-line">
              <span className="item-title">{asWords(kind)}</span>
              <time className="item-end">{shownTime(createdAt)}</time>
            </span>
            {reason && <span className="task-said">{reason}</span>}
            {contextNote && <span className="task-said">{contextNote}</span>}
          </span>
        </li>
      ))}
    </ul>
  );
}
