/*
 * Holds the wording and the ordering rules of saved items apart from the components. One table of
 * tabs drives the tab bar, the empty texts and the moves offered for an item, so a status is
 * described in a single place. The functions work on their arguments and keep no state.
 */
import {
  ageText,
  buildSafeChatPrompt,
  parseEngineTime,
  type SavedItem,
  type SavedItemStatus,
  SHORT_DAY,
  timeText,
} from "@core";

interface LaterTab {
  value: SavedItemStatus;
  label: string;
  empty: { title: string; body: string };
  /** What can be done with an entry that stands here. */
  moves: readonly { label: string; to: SavedItemStatus }[];
}

export const LATER_TABS: readonly LaterTab[] = [
  {
    value: "in_progress",
    label: "In progress",
    empty: {
      title: "Nothing saved for later",
      body: "Save a message, a run or an approval and it will wait here until you or an agent handle it.",
    },
    moves: [
      { label: "Mark done", to: "done" },
      { label: "Archive", to: "archived" },
    ],
  },
  {
    value: "archived",
    label: "Archived",
    empty: {
      title: "Nothing archived",
      body: "Archive items you want to keep but no longer need to act on.",
    },
    moves: [
      { label: "Move to In progress", to: "in_progress" },
      { label: "Mark done", to: "done" },
    ],
  },
  {
    value: "done",
    label: "Done",
    empty: { title: "Nothing done yet", body: "Items you finish show up here." },
    moves: [
      { label: "Reopen", to: "in_progress" },
      { label: "Archive", to: "archived" },
    ],
  },
];

/**
 * Throws for a status that has no tab rather than returning undefined, so callers can read label
 * and moves directly.
 */
export const laterTab = (status: SavedItemStatus): LaterTab => {
  const tab = LATER_TABS.find(({ value }) => value === status);
  if (!tab) throw new Error(`No tab for ${status}`);
  return tab;
};

const WEEK_MS = 7 * 86_400_000;

export function relativeSavedTime(time: string, now = Date.now()): string {
  // A time that cannot be parsed counts as now, giving 0 weeks. From 15 February to 1 March 2026
  // is 14 days, so "2w ago"; 49.5 days make 7 weeks, which shows the date instead.
  const weeks = Math.floor((now - (parseEngineTime(time) ?? now)) / WEEK_MS);
  if (weeks >= 5) return timeText(SHORT_DAY, time);
  return weeks >= 1 ? `${weeks}w ago` : ageText(time, now);
}

export const laterHandoffDraft = ({ kind, source, savedAt, status, preview, note }: SavedItem): string =>
  buildSafeChatPrompt({
    question: "I saved an item to Later and want your help with it.",
    blocks: [
      {
        label: "Saved item copied from the app",
        fields: [
          ["kind", kind],
          ["source", source.label],
          ["saved", savedAt],
          ["status", status],
          ["preview", preview],
          ...(note ? [["my note", note] as const] : []),
        ],
        caps: { kind: 40, source: 60, saved: 40, status: 40, preview: 200, "my note": 300 },
      },
    ],
    trailer: "What I need: ",
  });

/** Latest first, as the engine lists them. */
export const bySavedTime = (one: SavedItem, other: SavedItem): number => {
  // Equal times are settled by id, so entries saved at the same moment keep a fixed order; times
  // compare as text.
  const [a, b] = one.savedAt === other.savedAt ? [one.id, other.id] : [one.savedAt, other.savedAt];
  return a < b ? 1 : a > b ? -1 : 0;
};

/** Who is next in hand once this entry has left the list. */
export function neighbourOf(items: readonly SavedItem[], id: string): string | null {
  // In a, b, c the place of b goes to c and that of c to b; a lone entry gives null. An unknown id
  // has index -1 and so yields the first entry.
  const at = items.findIndex((item) => item.id === id);
  return (items[at + 1] ?? items[at - 1])?.id ?? null;
}
