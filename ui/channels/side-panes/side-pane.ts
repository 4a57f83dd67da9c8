import type { ProfileTarget } from "../members";
import type { ChannelMessage } from "../record";

/** Beside the messages, or in their place. */
export type PaneMode = "split" | "replace";

export type SidePaneEntry =
  | { kind: "thread"; parent: ChannelMessage }
  | { kind: "members" }
  /** `all`: over all channels. */
  | { kind: "search"; query: string; all: boolean }
  | ({ kind: "profile" } & ProfileTarget);

export const SPLIT_PANE_MIN_WIDTH = 930;

export function sidePaneKey(pane: SidePaneEntry | undefined): string | null {
  if (!pane) return null;
  if (pane.kind === "thread") return pane.parent.id;
  return pane.kind === "profile" ? `profile:${pane.memberId}` : pane.kind;
}

/** A width of 0 is a row that is not laid out yet. */
export const channelPaneLayout = (width: number): PaneMode =>
  width > 0 && width < SPLIT_PANE_MIN_WIDTH ? "replace" : "split";
