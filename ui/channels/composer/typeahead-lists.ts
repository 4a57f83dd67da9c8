/*
 * Works out the lists for mentions, channels and commands without holding any state. requestedList
 * turns text and caret into a request, typeaheadList turns that request and the current sources
 * into rows, and listKeyAction says what a key does in the result. The caller keeps the request
 * and carries out the action. Because rows are computed apart from the request, they can follow a
 * change of members or channels while the text stays the same.
 */
import {
  availableSlashCommands,
  channelRow,
  filterSlashCommands,
  type MentionCandidate,
  matchingChannels,
  matchingMentions,
  mentionRow,
  offersTaskRouter,
  pickSlashCommandOnEnter,
  type SlashCommand,
  slashQueryAt,
  slashRow,
  TASK_ROUTER,
  type TypeaheadRow,
  taskRouterRow,
  typeaheadTokenAt,
} from "../mentions";
import type { KnownChannel, Skin } from "../record";

/** Which list the text before the caret asks for, and what has been done in it since. */
export interface ListRequest {
  kind: "slash" | "mention" | "channel";
  query: string;
  /**
   * May lie past the end when the rows have become fewer; typeaheadList limits it.
   */
  highlight: number;
  /** An arrow key has moved the highlight, or the list was opened by its button. */
  movedByKeyboard: boolean;
}

/** What a picked row does. */
export type ListChoice = { sign: "@" | "#"; slug: string } | { command: SlashCommand };

/**
 * Rows and choices run in parallel: the choice at an index is what the row at that index does.
 */
export interface TypeaheadList extends ListRequest {
  label: string;
  rows: readonly TypeaheadRow[];
  choices: readonly ListChoice[];
  /** The one row stands in for rows that were not found: arrows still move the caret. */
  isHint?: boolean;
}

export interface ListSources {
  skin: Skin;
  connected: boolean;
  candidates: readonly MentionCandidate[];
  channels: readonly KnownChannel[];
}

export function requestedList(
  text: string,
  caret: number,
  { hasChannels, hasCommands }: { hasChannels: boolean; hasCommands: boolean },
): ListRequest | null {
  const token = typeaheadTokenAt(text, caret);
  // Every request made from text starts at the first row, so typing on discards an earlier
  // highlight.
  const fresh = { highlight: 0, movedByKeyboard: false };
  if (token?.sign === "@") return { kind: "mention", query: token.query, ...fresh };
  // Without channels, a token with this sign falls through to the check for commands.
  if (token && hasChannels) return { kind: "channel", query: token.query, ...fresh };
  const slash = hasCommands ? slashQueryAt(text, caret) : null;
  return slash && { kind: "slash", query: slash.query, ...fresh };
}

function slashList(query: string, { connected, candidates, channels }: ListSources) {
  const commands = filterSlashCommands(
    query,
    availableSlashCommands({
      connected,
      hasChannels: channels.length > 0,
      hasCrewline: candidates.some(({ member }) => member.slug === TASK_ROUTER && member.member_type === "agent"),
    }),
  );
  return { label: "Commands", rows: commands.map(slashRow), choices: commands.map((command) => ({ command })) };
}

function channelList(query: string, { channels }: ListSources) {
  const found = matchingChannels(channels, query);
  return {
    label: "Channels",
    rows: found.map(channelRow),
    choices: found.map(({ slug }) => ({ sign: "#" as const, slug })),
  };
}

function mentionList(query: string, { candidates, skin }: ListSources) {
  const label = "Mention";
  const found = matchingMentions(candidates, query);
  // The hint still has a choice, so Enter and Tab can pick it although the arrows pass it by.
  if (offersTaskRouter(candidates, found, query)) {
    return { label, rows: [taskRouterRow(skin)], choices: [{ sign: "@" as const, slug: TASK_ROUTER }], isHint: true };
  }
  return {
    label,
    rows: found.map((candidate) => mentionRow(candidate, skin)),
    choices: found.map(({ member }) => ({ sign: "@" as const, slug: member.slug })),
  };
}

const LISTS = { slash: slashList, channel: channelList, mention: mentionList };

/** The list as it shows. None without a row. */
export function typeaheadList(request: ListRequest | null, sources: ListSources): TypeaheadList | null {
  if (!request || !sources.connected) return null;
  const list = LISTS[request.kind](request.query, sources);
  if (list.rows.length === 0) return null;
  // The highlight comes last to override the one in the request: with highlight 4 and three rows
  // left it becomes 2.
  return { ...request, ...list, highlight: Math.min(request.highlight, list.rows.length - 1) };
}

export type ListKeyAction =
  { type: "move"; highlight: number } | { type: "pick"; choice: ListChoice } | { type: "close" };

/** What a key does in an open list; null leaves it to the text box. */
export function listKeyAction(list: TypeaheadList, key: string, shift: boolean): ListKeyAction | null {
  const { kind, highlight, rows, choices, isHint, query, movedByKeyboard } = list;
  const chosen = choices[highlight];
  const pick: ListKeyAction | null = chosen ? { type: "pick", choice: chosen } : null;
  switch (key) {
    case "ArrowDown":
      // Stops at the ends instead of going round: in three rows, down from 2 stays at 2, and up
      // from 0 stays at 0.
      return isHint ? null : { type: "move", highlight: Math.min(highlight + 1, rows.length - 1) };
    case "ArrowUp":
      return isHint ? null : { type: "move", highlight: Math.max(highlight - 1, 0) };
    case "Tab":
      return pick;
    case "Escape":
      return { type: "close" };
    case "Enter": {
      // Mentions and channels are picked by Enter with or without Shift. Among commands,
      // Shift+Enter is left to the box for a new line.
      if (kind !== "slash") return pick;
      if (shift) return null;
      const commands = choices.flatMap((choice) => ("command" in choice ? [choice.command] : []));
      // Gets movedByKeyboard as well, so it can tell a row that was chosen on purpose from the
      // first one that is merely highlighted. If it gives null, the caller treats the Enter as
      // sending.
      const command = pickSlashCommandOnEnter(query, commands, highlight, movedByKeyboard);
      return command && { type: "pick", choice: { command } };
    }
    default:
      return null;
  }
}
