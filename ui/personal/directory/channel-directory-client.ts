import { fetchWithTimeout, listOf, recordOf, textOf, userHeaders } from "@core";
import { isRecord } from "@shared/is-record";
import { bodyOf, refusalOf, SESSION_EXPIRED_TEXT, StatusError } from "../frame";
import type { ChannelDirectoryShow } from "./channel-directory-rules";

export const CHANNEL_DIRECTORY_LIMIT = 50;
const TIMEOUT_MS = 15_000;

/** A public channel of the workspace. */
export interface DirectoryChannel {
  id: string;
  slug: string;
  name: string;
  description: string;
  memberCount: number;
  messageCount: number;
  /** Whether the user is a member, as the engine tells it. */
  joined: boolean;
}

export class ChannelDirectoryError extends StatusError {
  override name = "ChannelDirectoryError";
}

export async function toChannelDirectoryError(answer: Response, action: string): Promise<ChannelDirectoryError> {
  const { status } = answer;
  if (status === 401) return new ChannelDirectoryError(SESSION_EXPIRED_TEXT, status);
  const text = refusalOf(await bodyOf(answer)) || `Could not ${action} (HTTP ${status}).`;
  return new ChannelDirectoryError(text, status);
}

export function buildChannelDirectoryQuery(search: string, show: ChannelDirectoryShow): string {
  const wanted = search.trim();
  return new URLSearchParams({
    ...(wanted && { search: wanted }),
    limit: String(CHANNEL_DIRECTORY_LIMIT),
    ...(show !== "not-joined" && { includeJoined: "1" }),
  }).toString();
}

const countOf = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0 ? Math.floor(value) : 0;

const isYes = (value: unknown): boolean => value === true || value === 1;

const listIn = (body: unknown, name: string): unknown[] => listOf(recordOf(body)[name]);

export function parseChannelDirectory(body: unknown): DirectoryChannel[] {
  const known = new Set<string>();
  return listIn(body, "channels").flatMap((channel) => {
    if (!isRecord(channel)) return [];
    const slug = textOf(channel["slug"]);
    if (!slug || known.has(slug) || isYes(channel["is_private"])) return [];
    known.add(slug);
    return {
      id: textOf(channel["id"]) ?? slug,
      slug,
      name: textOf(channel["name"]) ?? slug,
      description: textOf(channel["description"]) ?? "",
      memberCount: countOf(channel["member_count"]),
      messageCount: countOf(channel["message_count"]),
      joined: isYes(channel["joined"]),
    };
  });
}

const ask = (path: string, method = "GET") =>
  fetchWithTimeout(path, { method, headers: userHeaders(), timeout: TIMEOUT_MS });

const channelPath = (slug: string) => `/api/channels/${encodeURIComponent(slug)}`;

export async function loadChannelDirectory(search: string, show: ChannelDirectoryShow): Promise<DirectoryChannel[]> {
  const answer = await ask(`/api/channels/discover?${buildChannelDirectoryQuery(search, show)}`);
  if (!answer.ok) throw await toChannelDirectoryError(answer, "load the channel directory");
  return parseChannelDirectory(await bodyOf(answer));
}

/** "requested" where an admin of the channel decides first. */
export async function joinDirectoryChannel(slug: string): Promise<"joined" | "requested" | "already"> {
  const answer = await ask(`${channelPath(slug)}/join`, "POST");
  if (answer.status === 409) return "already";
  if (!answer.ok) throw await toChannelDirectoryError(answer, "join the channel");
  return recordOf(await bodyOf(answer))["status"] === "requested" ? "requested" : "joined";
}

export interface DirectoryChannelMember {
  member_id: string;
  role: string;
}

export async function loadChannelMembers(slug: string): Promise<DirectoryChannelMember[]> {
  const answer = await ask(channelPath(slug));
  if (!answer.ok) throw await toChannelDirectoryError(answer, "check the channel members");
  return listIn(await bodyOf(answer), "members").flatMap((member) => {
    const { member_id, role } = recordOf(member);
    return typeof member_id === "string" ? { member_id, role: textOf(role) ?? "" } : [];
  });
}
