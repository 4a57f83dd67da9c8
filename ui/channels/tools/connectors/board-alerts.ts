import { failureText, sharedQuery } from "@core";
import {
  type CrewlineBoard,
  type CrewlineChannelLink,
  CrewlineServiceError,
  deleteCrewlineChannelLink,
  listCrewlineBoards,
  listCrewlineChannelLinks,
  putCrewlineChannelLink,
  refusedWith,
} from "../../../crewline";
import { createConnector, deleteConnector } from "./connectors-client";

/** Stands for every board, also those that come later. */
export const ALL_BOARDS_ID = "00000000-0000-0000-0000-000000000000";

export const CREWLINE_ALERT_KINDS = [
  { key: "status", label: "Status changes" },
  { key: "create", label: "New tasks" },
  { key: "comment", label: "Comments" },
] as const;

export type AlertKinds = CrewlineChannelLink["notify_on"];
export const FIRST_KINDS: AlertKinds = { create: true, status: true, comment: false };

export const alertKindsText = (kinds: AlertKinds): string =>
  CREWLINE_ALERT_KINDS.flatMap(({ key, label }) => (kinds[key] ? label : [])).join(" · ") || "no events";

export const boardAlertLabel = (boardId: string, boards: readonly CrewlineBoard[]): string =>
  boardId === ALL_BOARDS_ID ? "All boards (global feed)" : (boards.find(({ id }) => id === boardId)?.name ?? boardId);

/** Of all channels. A link ends with its connector. */
export const BOARD_ALERTS = sharedQuery("board-alerts", async (_: "all") => {
  const [boards, links] = await Promise.all([listCrewlineBoards(), listCrewlineChannelLinks()]);
  return { boards, links };
});

type AlertState = { kind: "free" | "mine" } | { kind: "movable" | "blocked"; channel: string | null };

/** Whether a board may send its alerts to this channel. A board has one channel; only administrators move it. */
export function boardAlertState(
  boardId: string,
  slug: string,
  links: readonly CrewlineChannelLink[],
  canMove: boolean,
): AlertState {
  const own = links.filter(({ board_id }) => board_id === boardId);
  const other = own.find(({ qor_channel }) => qor_channel !== slug);
  if (!other) return { kind: own.length ? "mine" : "free" };
  return { kind: canMove ? "movable" : "blocked", channel: other.qor_channel };
}

const sendsTo = (channel: string | null) =>
  `This board already sends alerts to ${channel === null ? "another channel" : `#${channel}`}.`;
export const boardBlockedText = (channel: string | null) => `${sendsTo(channel)} Remove it there first.`;
export const boardMoveConfirmText = (channel: string | null) =>
  `${sendsTo(channel)} Moving it here stops alerts there.`;

export const CREWLINE_ADMIN_ONLY_TEXT =
  "Only system admins can change Crewline alert links right now. Ask a system admin.";

/** A refusal of the boards' service; the engine gives its reasons itself. */
export const crewlineAlertErrorText = (failure: unknown, fallback: string): string =>
  refusedWith(failure, 403) ? CREWLINE_ADMIN_ONLY_TEXT : failureText(failure, fallback);

const LONGEST_NAME = 80;
const REFUSED = "Couldn't create the channel webhook";
const isRefusal = (failure: unknown) =>
  failure instanceof CrewlineServiceError && failure.status >= 400 && failure.status < 500;

export interface WantedAlerts {
  slug: string;
  boardId: string;
  boardName: string;
  kinds: AlertKinds;
}

/** Somebody else may have ended them meanwhile. */
export async function unlinkBoard(boardId: string): Promise<void> {
  await deleteCrewlineChannelLink(boardId).catch((failure: unknown) => {
    if (!refusedWith(failure, 404)) throw failure;
  });
}

/** Makes an address of the channel and gives it to the board. */
export async function linkBoard({ slug, boardId, boardName, kinds }: WantedAlerts): Promise<void> {
  const config = { authorName: "Task Alerts", messageTemplate: "**{{source}}**: {{body.message}}" };
  const name = `Crewline: ${boardName}`.slice(0, LONGEST_NAME);
  const { id, address } = await createConnector(slug, { name, type: "inbound_webhook", config }, REFUSED);
  if (!address) throw new Error(`${REFUSED} (HTTP 200)`);
  try {
    await putCrewlineChannelLink(boardId, { webhook_url: address, qor_channel: slug, notify_on: kinds });
  } catch (failure) {
    // After any other failure the link may stand, and needs its connector.
    if (id && isRefusal(failure)) await deleteConnector(slug, id).catch(() => undefined);
    throw failure;
  }
}
