import { bridge, takeAnswer } from "@core";
import { type ComponentType, useEffect, useState } from "react";
import type { ChannelMember, ChannelUser } from "../record";

export interface ChannelCodePaneProps {
  channelId: string;
  channelName: string;
  slug: string;
  currentUser: ChannelUser | null;
  members: ChannelMember[];
}

export interface ChannelCodeChipProps {
  channelId: string;
  slug: string;
  /** Shows also where there is nothing to say. */
  always: boolean;
}

/** Empty until the code workspace is loaded; it sets its own parts here, so that channels need not know it. */
export const channelCodeSlot: {
  Pane?: ComponentType<ChannelCodePaneProps>;
  Chip?: ComponentType<ChannelCodeChipProps>;
} = {};

/** False until the host has said that the code workspace is on. */
export function useCodeWorkspaceEnabled(): boolean {
  const [enabled, setEnabled] = useState(false);
  useEffect(
    () => takeAnswer(bridge()?.codeStatus?.(), (status) => setEnabled("enabled" in status && status.enabled)),
    [],
  );
  return enabled;
}
