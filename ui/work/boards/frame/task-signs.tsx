import { mergeClassNames } from "@core";
import type { ReactNode } from "react";

/** "TASK-12", which people use in messages. */
export const TaskKey = ({ children }: { children: ReactNode }) => <span className="board-key">{children}</span>;

/** How pressing a task is: its dot, and the word where there is room for one. Without a priority it keeps the place. */
export const PriorityMark = ({ priority = "none", children }: { priority?: string; children?: ReactNode }) => (
  <span
    className={mergeClassNames("board-prio", priority)}
    title={priority === "none" ? undefined : `Priority: ${priority}`}
  >
    {children}
  </span>
);
