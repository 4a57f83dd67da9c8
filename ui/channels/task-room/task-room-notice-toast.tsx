/*
 * Shows the current task room notice as a toast and nothing while there is none. The text comes
 * from the shared store, so a run started anywhere in the window appears here. Dismissing sets the
 * store back to null.
 */
import { Button, IconButton, OverlayPortal, openPlace, Toast } from "@core";
import { X } from "lucide-react";
import { useStore } from "zustand";
import { setTaskRoomNotice, taskRoomNotice } from "./task-room-notice";
import "./task-room.css";

/** Stands once in the window. What has failed stays until the user has seen to it. */
export function TaskRoomNoticeToast() {
  const { notice } = useStore(taskRoomNotice);
  if (!notice) return null;
  // A busy notice gets no dismiss button; the run replaces it when it ends.
  const { kind, text, roomSlug } = notice;
  const dismiss = () => setTaskRoomNotice(null);
  const open = (slug: string) => {
    openPlace({ kind: "channel", slug });
    // Opening the room also settles the notice, so it does not stay over the room.
    dismiss();
  };
  return (
    <OverlayPortal>
      <Toast
        className="task-room-notice"
        tone={kind === "error" ? "danger" : "plain"}
        data-testid="task-room-notice"
        action={
          <>
            {roomSlug && (
              <Button small onClick={() => open(roomSlug)}>
                Open room
              </Button>
            )}
            {kind === "error" && <IconButton icon={X} label="Dismiss" onClick={dismiss} />}
          </>
        }
      >
        {text}
      </Toast>
    </OverlayPortal>
  );
}
