import type { ComponentType } from "react";
import type { ChannelMessage } from "../record";

interface AutomationDialogProps {
  channelSlug: string;
  message: ChannelMessage;
  onClose: () => void;
}

/** Makes something happen for every message like one. Empty until the application sets it: channels know no workflows. */
export const automationSlot: { Dialog?: ComponentType<AutomationDialogProps> } = {};
