import {
  AtSign,
  CalendarClock,
  CodeXml,
  Hash,
  ImageUp,
  Link,
  type LucideIcon,
  Route,
  Smile,
  TextQuote,
} from "lucide-react";
import { lineStart, type TextEdit } from "../formatting";
import type { TypeaheadRow } from "./typeahead-row";

export type SlashCommandId =
  "mention" | "channel" | "crewline" | "schedule" | "attach" | "emoji" | "link" | "code" | "quote";

export interface SlashCommand {
  id: SlashCommandId;
  /** What follows the "/". */
  name: string;
  description: string;
  icon: LucideIcon;
}

export const SLASH_COMMANDS: readonly SlashCommand[] = [
  { id: "mention", name: "mention", description: "Mention a person or an agent", icon: AtSign },
  { id: "channel", name: "channel", description: "Link to a channel", icon: Hash },
  { id: "crewline", name: "crewline", description: "Ask @crewline to route this to the right agent", icon: Route },
  { id: "schedule", name: "schedule", description: "Schedule a task or reminder", icon: CalendarClock },
  { id: "attach", name: "attach", description: "Upload an image from your computer", icon: ImageUp },
  { id: "emoji", name: "emoji", description: "Insert an emoji", icon: Smile },
  { id: "link", name: "link", description: "Add a link", icon: Link },
  { id: "code", name: "code", description: "Start a code block", icon: CodeXml },
  { id: "quote", name: "quote", description: "Quote the current line", icon: TextQuote },
];

/** The command that is being typed: a "/" and letters, alone on their line up to the caret. */
export function slashQueryAt(text: string, caret: number): { start: number; query: string } | null {
  const start = lineStart(text, caret);
  const query = /^\/([a-z]*)$/i.exec(text.slice(start, caret))?.[1];
  return query === undefined ? null : { start, query };
}

export interface SlashOffer {
  connected: boolean;
  hasChannels: boolean;
  hasCrewline: boolean;
}

export function availableSlashCommands({ connected, hasChannels, hasCrewline }: SlashOffer): SlashCommand[] {
  if (!connected) return [];
  return SLASH_COMMANDS.filter(({ id }) => (id !== "channel" || hasChannels) && (id !== "crewline" || hasCrewline));
}

/** Commands whose name begins with the query; after them, for a longer query, those that hold it anywhere. */
export function filterSlashCommands(query: string, commands: readonly SlashCommand[]): SlashCommand[] {
  const wanted = query.trim().toLowerCase();
  const begins = commands.filter(({ name }) => name.startsWith(wanted));
  if (wanted.length < 3) return begins;
  const holds = commands.filter(
    ({ name, description }) => name.includes(wanted) || description.toLowerCase().includes(wanted),
  );
  return [...new Set([...begins, ...holds])];
}

/** What Enter runs: only a command that was written out or chosen, so that "/co" can be sent as it stands. */
export function pickSlashCommandOnEnter(
  query: string,
  rows: readonly SlashCommand[],
  highlight: number,
  movedByKeyboard: boolean,
): SlashCommand | null {
  if (movedByKeyboard) return rows[Math.min(highlight, rows.length - 1)] ?? null;
  const wanted = query.trim().toLowerCase();
  return (wanted && rows.find(({ name }) => name === wanted)) || null;
}

/** A command begins its line. */
export const slashInsertText = ({ value, start }: TextEdit): string =>
  lineStart(value, start) === start ? "/" : "\n/";

export const slashRow = ({ id, name, description, icon }: SlashCommand): TypeaheadRow => ({
  key: id,
  icon,
  label: `/${name}`,
  sub: description,
});
