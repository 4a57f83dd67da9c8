import { Button, Icon, mergeClassNames } from "@core";
import { Square, SquareCheck, SquareMinus } from "lucide-react";
import type { CrewlineTodo } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { completeTaskTodo, skipTaskTodo } from "./approval-operations";
import type { ApprovalActions } from "./use-approval-actions";

const MARKS = {
  completed: { icon: SquareCheck, label: "Done", className: "tone-ok", title: "task-struck" },
  skipped: { icon: SquareMinus, label: "Skipped", className: undefined, title: "faint" },
  open: { icon: Square, label: "Open", className: undefined, title: undefined },
};

/**
 * A status other than "completed" or "skipped" counts as open. The shared objects themselves are
 * returned, because the code below compares them by identity with MARKS.open; a copy would lose
 * count and buttons.
 */
const markOf = ({ status }: CrewlineTodo) =>
  status === "completed" || status === "skipped" ? MARKS[status] : MARKS.open;

/** The steps of a plan, in their order. */
export function TodosSection({ todos, actions }: { todos: readonly CrewlineTodo[]; actions: ApprovalActions }) {
  return (
    <TaskSection title="Todos" count={todos.filter((todo) => markOf(todo) === MARKS.open).length}>
      <ul>
        {todos.map((todo) => {
          const { id, title } = todo;
          const mark = markOf(todo);
          return (
            <li key={id} className="item task-todo">
              <span className={mergeClassNames("mark", mark.className)} role="img" aria-label={mark.label}>
                <Icon icon={mark.icon} />
              </span>
              <span className="item-body item-line">
                <span className={mergeClassNames("item-title cut", mark.title)} title={title}>
                  {title}
                </span>
                {mark === MARKS.open && (
                  <span className="task-todo-acts">
                    <Button
                      kind="quiet"
                      small
                      aria-label={`Complete ${title}`}
                      {...actions.button(`todo:complete:${id}`, () => completeTaskTodo(id))}
                    >
                      Complete
                    </Button>
                    <Button
                      kind="quiet"
                      small
                      flush="end"
                      aria-label={`Skip ${title}`}
                      {...actions.button(`todo:skip:${id}`, () => skipTaskTodo(id))}
                    >
                      Skip
                    </Button>
                  </span>
                )}
              </span>
            </li>
          );
        })}
      </ul>
    </TaskSection>
  );
}
