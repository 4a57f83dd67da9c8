/*
 * Renders the line above a reply that tells it belongs to a thread. With both a root message and a
 * handler it ends in a colon and a button with a preview of the root, which opens the thread;
 * lacking either, it is plain text.
 */
import { Icon } from "@core";
import { CornerDownRight } from "lucide-react";
import type { ChannelMessage } from "../record";
import { broadcastRootPreview } from "./reply-texts";
import "./reactions.css";

export interface BroadcastReplyLineProps {
  /**
   * Can be absent, and the line then still says that this is a reply.
   */
  root?: ChannelMessage;
  onOpenThread?: (root: ChannelMessage) => void;
}

/** Says above a reply that was also posted to the channel which thread it belongs to. */
export const BroadcastReplyLine = ({ root, onOpenThread }: BroadcastReplyLineProps) => (
  <div className="reply-line" data-testid="broadcast-reply-line">
    <span className="mark">
      <Icon icon={CornerDownRight} size="sm" />
    </span>
    <span>{root && onOpenThread ? "replied to a thread:" : "replied to a thread"}</span>
    {root && onOpenThread && (
      <button type="button" className="text-link cut" title="Open thread" onClick={() => onOpenThread(root)}>
        {broadcastRootPreview(root)}
      </button>
    )}
  </div>
);
