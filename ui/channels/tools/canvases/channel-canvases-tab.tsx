/*
 * Switches between the list of a channel's canvases and the one that is open, with `open` deciding
 * which. The open canvas is held as a copy of its own beside the loaded list, so whatever is saved
 * or deleted has to reach both. Answers that come late are matched by id before they replace the
 * open copy.
 */
import { useLoaded } from "@core";
import { useState } from "react";
import type { ChannelMember, Skin } from "../../record";
import { useChanges } from "../frame";
import { type Canvas, fetchCanvases, isGone, openCanvas } from "./canvas";
import { CanvasDetail } from "./canvas-detail";
import { CanvasList, type OpenCanvas } from "./canvas-list";
import type { Actor } from "./last-editor";
import "./canvases.css";

export interface ChannelCanvasesTabProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  /** Sends a text into the channel as the user's message. */
  onShareToChannel?: (text: string) => void;
  skin?: Skin;
  /** Rises with each change of the canvases. */
  changes?: number;
}

/** The documents that a channel writes together: all of them, or the open one. */
export function ChannelCanvasesTab(props: ChannelCanvasesTabProps) {
  const { channelSlug, members, onShareToChannel, skin = "classic", changes = 0 } = props;
  const loaded = useLoaded(channelSlug, fetchCanvases);
  const [open, setOpen] = useState<OpenCanvas | null>(null);
  const [lastId, setLastId] = useState("");
  useChanges(changes, () => {
    void loaded.reload({ quiet: true });
    // A canvas known to be deleted is not asked for again, so its last text stays on the screen.
    if (open && !open.isDeleted) void lookAgain(open.canvas);
  });

  const lookAgain = async (canvas: Canvas) => {
    // By the time of the answer the user may have gone back or opened another canvas; the id check
    // then drops it.
    const take = (next: OpenCanvas) => setOpen((now) => (now?.canvas.id === canvas.id ? next : now));
    await openCanvas(channelSlug, canvas.id).then(
      (stored) => take({ canvas: stored }),
      (failure: unknown) => isGone(failure) && take({ canvas, isDeleted: true }),
    );
  };
  // An editor who is not among the members, or has an empty name, is shown by the raw id.
  const resolveActor = ({ last_edited_by, last_edited_by_type }: Canvas): Actor => ({
    kind: last_edited_by_type === "agent" ? "agent" : "human",
    label: members.find(({ member_id }) => member_id === last_edited_by)?.name || last_edited_by,
  });
  const show = (next: OpenCanvas | null) => {
    if (open) setLastId(open.canvas.id);
    setOpen(next);
    void loaded.reload();
  };
  const replace = (saved: Canvas) => {
    loaded.change((canvases) => canvases.map((canvas) => (canvas.id === saved.id ? saved : canvas)));
    setOpen((now) => (now?.canvas.id === saved.id ? { ...now, canvas: saved } : now));
  };

  if (!open) return <CanvasList {...{ channelSlug, skin, loaded, lastId, resolveActor }} onOpen={show} />;
  return (
    <CanvasDetail
      key={open.canvas.id}
      channelSlug={channelSlug}
      {...open}
      resolveActor={resolveActor}
      onBack={() => show(null)}
      onDelete={() => {
        // Takes the canvas out at once, so the list does not show it while the reload is still
        // running.
        loaded.change((all) => all.filter(({ id }) => id !== open.canvas.id));
        show(null);
      }}
      onSaved={replace}
      onSavedAnew={(canvas) => {
        setOpen((now) => (now?.canvas.id === open.canvas.id ? { canvas } : now));
        void loaded.reload();
      }}
      onShareToChannel={onShareToChannel}
    />
  );
}
