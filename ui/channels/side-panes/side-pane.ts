import { type PaneLayout, SPLIT_PANE_MIN_WIDTH } from "@core";
import type { JumpRequest } from "../list";
import type { ProfileTarget } from "../members";
import type { ChannelMessage } from "../record";

export type SidePaneEntry =
  /** At one of its replies, where somebody has jumped to that. */
  | { kind: "thread"; parent: ChannelMessage; reply?: JumpRequest | null }
  | { kind: "members" }
  /** `all`: over all channels. */
  | { kind: "search"; query: string; all: boolean }
  | ({ kind: "profile" } & ProfileTarget);

export function sidePaneKey(pane: SidePaneEntry | undefined): string | null {
  if (!pane) return null;
  if (pane.kind === "thread") return pane.parent.id;
  return pane.kind === "profile" ? `profile:${pane.memberId}` : pane.kind;
}

/** A width of 0 is a row that is not laid out yet. */
export const channelPaneLayout = (width: number): PaneLayout =>
  width > 0 && width < SPLIT_PANE_MIN_WIDTH ? "replace" : "split";
