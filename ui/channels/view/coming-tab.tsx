import { EmptyState } from "@core";
import { CircleDashed } from "lucide-react";
import type { ChannelTabKey } from "../top-bar";

/** Tabs whose screens this version does not have, with what will be in them. */
const SENTENCES: Partial<Record<ChannelTabKey, string>> = {
  conversations: "Topics will gather the longer conversations of this channel.",
};

export const ComingTab = ({ tab }: { tab: ChannelTabKey }) => (
  <EmptyState icon={CircleDashed} title="Not in this version yet">
    {SENTENCES[tab]}
  </EmptyState>
);
