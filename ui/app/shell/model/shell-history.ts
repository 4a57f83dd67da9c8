import type { AgentConfig } from "@core";
import type { ShellView } from "./shell-view";
import type { Selection } from "./use-shell-selection";

/** A place in the shell, as far as "Back" returns to it. */
export interface ShellPlace {
  view: ShellView;
  activity: boolean;
  /** The open channel, in the view of the channels. */
  channelSlug: string | null;
  /** The agent, where neither a channel nor the activity covers it. */
  agentSlug: string | null;
}

export function placeOf({ view, activity, channel }: Selection, activeAgent: AgentConfig | null): ShellPlace {
  const channelSlug = view === "channels" && !activity ? (channel?.channel.slug ?? null) : null;
  const agentSlug = activity || channelSlug ? null : (activeAgent?.slug ?? null);
  return { view, activity: activity !== null, channelSlug, agentSlug };
}

export interface ShellHistory {
  places: readonly ShellPlace[];
  at: number;
}

const MOST_PLACES = 50;

export const EMPTY_HISTORY: ShellHistory = { places: [], at: -1 };

const isSamePlace = (one: ShellPlace | undefined, other: ShellPlace): boolean =>
  one !== undefined &&
  one.view === other.view &&
  one.activity === other.activity &&
  one.channelSlug === other.channelSlug &&
  one.agentSlug === other.agentSlug;

/** A new place ends what lay ahead. */
export function visitPlace(history: ShellHistory, place: ShellPlace): ShellHistory {
  if (isSamePlace(history.places[history.at], place)) return history;
  const places = [...history.places.slice(0, history.at + 1), place].slice(-MOST_PLACES);
  return { places, at: places.length - 1 };
}

export const canMove = ({ places, at }: ShellHistory, steps: number): boolean => places[at + steps] !== undefined;
