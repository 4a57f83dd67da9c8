import type { Artifact } from "../../agents";
import type { ChannelMessage } from "../record";

/**
 * What a message's row can ask for. An absent handler hides or disables what needs it. The set and its functions stay
 * the same from one render to the next, or all rows would be drawn again.
 */
export interface MessageRowHandlers {
  onOpenThread?: (message: ChannelMessage) => void;
  /** These two tell whether it will be done. */
  onReact?: (messageId: string, emoji: string) => boolean;
  onUnreact?: (messageId: string, emoji: string) => boolean;
  onOpenArtifact?: (artifact: Artifact) => void;
  onPin?: (messageId: string) => void;
  onUnpin?: (messageId: string) => void;
  onBookmark?: (messageId: string) => void;
  onUnbookmark?: (messageId: string) => void;
  /** These three resolve to whether it was sent. */
  onDelete?: (messageId: string) => Promise<boolean>;
  onEdit?: (messageId: string, text: string) => Promise<boolean>;
  onBlockAction?: (action: string, payload: Record<string, unknown>) => Promise<boolean>;
  onRetrySend?: (messageId: string) => void;
  onMarkUnread?: (messageId: string) => void;
  onAskAgent?: (message: ChannelMessage) => void;
}
