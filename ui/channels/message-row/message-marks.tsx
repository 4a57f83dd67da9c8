import { formatMessageDateTime, Icon } from "@core";
import { CircleAlert, Clock, Pin, Webhook } from "lucide-react";
import type { ChannelMessage } from "../record";
import { webhookSourceLabel } from "./message-state";

export interface MessageMarksProps {
  message: ChannelMessage;
  hasBlocks: boolean;
}

/** Whether a row without a head needs a line for them. Whether it was sent is said beside or below its text in any case. */
export function hasMarks({ editedAt, isPinned }: ChannelMessage): boolean {
  return Boolean(editedAt || isPinned);
}

export const SendingMark = () => (
  <span className="msg-mark" title="Sending...">
    <Icon icon={Clock} size="sm" label="Sending..." />
  </span>
);

/** What has happened to a message: changed, on its way, not sent, pinned. */
export function MessageMarks({ message, hasBlocks }: MessageMarksProps) {
  const { editedAt, sendStatus, isPinned } = message;
  const source = hasBlocks ? webhookSourceLabel(message.metadata) : null;
  return (
    <>
      {editedAt && (
        <span className="meta" title={`Edited ${formatMessageDateTime(editedAt)}`}>
          (edited)
        </span>
      )}
      {source && (
        <span className="msg-mark cut">
          <Icon icon={Webhook} size="sm" />
          <span className="cut">{source}</span>
        </span>
      )}
      {sendStatus === "sending" && <SendingMark />}
      {sendStatus === "failed" && (
        <span className="msg-mark tone-danger" title="Failed to send">
          <Icon icon={CircleAlert} size="sm" label="Failed to send" />
        </span>
      )}
      {isPinned && (
        <span className="msg-mark">
          <Icon icon={Pin} size="sm" />
          <span>Pinned</span>
        </span>
      )}
    </>
  );
}
