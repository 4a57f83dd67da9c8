import type { ReactNode } from "react";
import { RichBlockButton } from "../../agents";
import { crewlineTaskIdFromUrl } from "../../crewline";

export type OpenTask = (taskIdOrKey: string) => void;

export interface TaskLinkProps {
  url: string;
  onTaskOpen?: OpenTask;
  variant?: string;
  /** Only the given class, without a button's look. */
  bare?: boolean;
  className?: string;
  children: ReactNode;
}

/** A link out of the program, unless it leads to a task: that opens here. */
export function TaskLink({ url, onTaskOpen, ...look }: TaskLinkProps) {
  const taskId = onTaskOpen ? crewlineTaskIdFromUrl(url) : null;
  return taskId ? (
    <RichBlockButton onClick={() => onTaskOpen?.(taskId)} {...look} />
  ) : (
    <RichBlockButton href={url} {...look} />
  );
}
