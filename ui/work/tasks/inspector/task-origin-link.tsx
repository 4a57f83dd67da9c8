/*
 * Puts a button next to the assignee when the description names the conversation that the task
 * came from. Finding that line and opening the place are left to the task-origin helpers.
 */
import { Button } from "@core";
import { Bot, Hash } from "lucide-react";
import { openTaskOrigin, taskOriginIn } from "./task-origin";

export interface TaskOriginLinkProps {
  description: string;
  onOpen: () => void;
}

/** Leads back to the conversation that a task comes from. */
export function TaskOriginLink({ description, onOpen }: TaskOriginLinkProps) {
  const origin = taskOriginIn(description);
  // Without a recognised origin line there is no button at all.
  if (!origin) return null;
  const title =
    origin.kind === "dm"
      ? "Open the chat this task was created from"
      : `Open the #${origin.slug} thread this task was created from`;
  return (
    <Button
      kind="quiet"
      small
      flush="end"
      icon={origin.kind === "dm" ? Bot : Hash}
      title={title}
      onClick={() => {
        // Goes to the conversation first, then lets the caller close its pane.
        openTaskOrigin(origin);
        onOpen();
      }}
    >
      Open originating chat
    </Button>
  );
}
