/*
 * Shows one saved item in full: its content, the actions its kind and status allow, and its note.
 * Approvals get a freshly loaded preview, the other kinds their clipped source and text. Nothing
 * is changed here; the buttons call back to the owner, which holds the list.
 */
import { Button, type SavedItem, type SavedItemStatus } from "@core";
import { Compass } from "lucide-react";
import { clipText } from "../frame";
import { LaterApprovalPreview } from "./later-approval-preview";
import { LaterNote } from "./later-note";
import { laterTab, relativeSavedTime } from "./later-texts";
import { SAVED_KIND } from "./saved-kind";

export interface LaterItemDetailProps {
  item: SavedItem;
  onMove: (status: SavedItemStatus) => void;
  onRemove: () => void;
  onNote: (note: string | null) => Promise<void>;
  onHandOff: () => void;
  onJump: () => void;
  onOpenRun: () => void;
}

/**
 * Jumping needs both the channel and the message id; Boolean turns the string that && yields into
 * true or false.
 */
const canJump = ({ kind, ref }: SavedItem): boolean => kind === "message" && Boolean(ref.channelSlug && ref.messageId);

/**
 * The move buttons come from the tab that matches the item's status, so an archived item offers
 * "Move to In progress" and "Mark done" but not "Archive". "Open run" is the primary button for a
 * run and a default one for an approval.
 */
export function LaterItemDetail({ item, ...does }: LaterItemDetailProps) {
  const { id, kind, source, savedAt, preview, ref, note, status } = item;
  return (
    <>
      {kind === "approval" ? (
        <LaterApprovalPreview item={item} />
      ) : (
        <div className="words">
          <p className="strong">{clipText(source.label, 120)}</p>
          <p className="meta">
            {SAVED_KIND[kind].label} · Saved {relativeSavedTime(savedAt)}
          </p>
          {preview && <blockquote className="said-by-others">{clipText(preview, 1000)}</blockquote>}
        </div>
      )}
      <div className="words acts">
        {canJump(item) && (
          <Button kind="primary" onClick={does.onJump}>
            Jump to message
          </Button>
        )}
        {kind !== "message" && ref.traceId && (
          <Button kind={kind === "run" ? "primary" : "default"} onClick={does.onOpenRun}>
            Open run
          </Button>
        )}
        <Button icon={Compass} onClick={does.onHandOff}>
          Hand to agent
        </Button>
        {laterTab(status).moves.map(({ label, to }) => (
          <Button key={to} onClick={() => does.onMove(to)}>
            {label}
          </Button>
        ))}
        <Button kind="danger" onClick={does.onRemove}>
          Remove
        </Button>
      </div>
      <div className="words">
        <LaterNote itemId={id} note={note} onNote={does.onNote} />
      </div>
    </>
  );
}
