/*
 * Reads and joins channels through the engine's HTTP API. Each request carries a time limit and a
 * text for refusals, and the reads also carry a parser that turns the untyped answer into rows the
 * directory can use. The parsers drop entries they cannot use rather than fail on them, so one bad
 * entry does not cost the user the whole list. Joining reports its outcome as a word, and failures
 * other than a conflict reach the caller as rejections.
 */
import { listOf, RequestError, recordOf, requestJson, safePath, textOf } from "@core";
import { isRecord } from "@shared/is-record";
import { refusalOf } from "../frame";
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

/**
 * Leaves `search` out when it is blank, so "  " asks for the same list as "". "joined" and "all"
 * build the same query, because the engine is only told whether to include joined channels;
 * `filterAndSortChannels` tells the two apart afterwards.
 */
export function buildChannelDirectoryQuery(search: string, show: ChannelDirectoryShow): string {
  const wanted = search.trim();
  return new URLSearchParams({
    ...(wanted && { search: wanted }),
    limit: String(CHANNEL_DIRECTORY_LIMIT),
    ...(show !== "not-joined" && { includeJoined: "1" }),
  }).toString();
}

/**
 * Makes a count that can be shown and sorted: 2.7 becomes 2, while -3, NaN and the string "5"
 * become 0.
 */
const countOf = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0 ? Math.floor(value) : 0;

const isYes = (value: unknown): boolean => value === true || value === 1;

const listIn = (body: unknown, name: string): unknown[] => listOf(recordOf(body)[name]);

/**
 * The slug identifies a channel here, so an entry without one is dropped, and of two with the same
 * slug the first wins. Returning [] from `flatMap` drops an entry; returning an object keeps it.
 */
export function parseChannelDirectory(body: unknown): DirectoryChannel[] {
  const known = new Set<string>();
  return listIn(body, "channels").flatMap((channel) => {
    if (!isRecord(channel)) return [];
    const slug = textOf(channel["slug"]);
    if (!slug || known.has(slug) || isYes(channel["is_private"])) return [];
    // Noted only after the private check, so a private entry does not hide a later public one with
    // its slug.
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

const channelPath = (slug: string) => safePath`/api/channels/${slug}`;

export const loadChannelDirectory = (search: string, show: ChannelDirectoryShow): Promise<DirectoryChannel[]> =>
  requestJson(`/api/channels/discover?${buildChannelDirectoryQuery(search, show)}`, {
    timeout: TIMEOUT_MS,
    refusal: refusalOf("load the channel directory"),
    parse: parseChannelDirectory,
  });

/** "requested" where an admin of the channel decides first. */
export async function joinDirectoryChannel(slug: string): Promise<"joined" | "requested" | "already"> {
  const request = { method: "POST", timeout: TIMEOUT_MS, refusal: refusalOf("join the channel") };
  try {
    const answer = await requestJson(`${channelPath(slug)}/join`, request);
    // Any other status, or none, counts as joined.
    return recordOf(answer)["status"] === "requested" ? "requested" : "joined";
  } catch (failure) {
    // A conflict means the user is in the channel already, which is an outcome for the caller and
    // not an error.
    if (failure instanceof RequestError && failure.status === 409) return "already";
    throw failure;
  }
}

export interface DirectoryChannelMember {
  member_id: string;
  role: string;
}

export const loadChannelMembers = (slug: string): Promise<DirectoryChannelMember[]> =>
  requestJson(channelPath(slug), {
    timeout: TIMEOUT_MS,
    refusal: refusalOf("check the channel members"),
    // A member without a string id is dropped, since the id is what identifies them; a missing
    // role becomes "".
    parse: (answer) =>
      listIn(answer, "members").flatMap((member) => {
        const { member_id, role } = recordOf(member);
        return typeof member_id === "string" ? { member_id, role: textOf(role) ?? "" } : [];
      }),
  });
