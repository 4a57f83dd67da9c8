/*
 * Loads one page of the user's files, checking both what goes out and what comes back.
 * `listArtifacts` first has the query validated; a refusal is thrown as an error with status 400
 * and no request is made. The answer is read entry by entry, so a malformed entry is dropped and
 * counted instead of failing the page. The cursor of one page is meant for the next query and must
 * match the same pattern in both directions.
 */
import { RequestError, recordOf, requestJson, shownText, textOf } from "@core";
import { isRecord } from "@shared/is-record";
import { refusalOf } from "../frame/refusals";
import { isArtifactKind } from "./artifact-kinds";

const MAX_SEARCH = 100;
const MAX_PAGE = 100;
const PAGE_SIZE = 50;
const TIMEOUT_MS = 15_000;
const AGENT_ID = /^[A-Za-z0-9_-]{1,64}$/;
const CURSOR = /^[A-Za-z0-9_-]{1,200}$/;

export interface ArtifactQuery {
  kind?: string;
  /** Searched in titles. */
  q?: string;
  agentId?: string;
  limit?: number;
  cursor?: string | null;
}

/** A file that an agent made in a run. */
export interface ArtifactSummary {
  id: string;
  title: string;
  createdAt: string;
  kind: string;
  mime: string;
  size: number;
  traceId: string | null;
  runLabel: string | null;
  agentId: string | null;
  channelSlug: string | null;
}

export interface ArtifactPage {
  artifacts: ArtifactSummary[];
  nextCursor: string | null;
  /** How many entries could not be read. */
  dropped: number;
}

/** The text of the query, or why it would be refused. */
export function validateArtifactQuery(query: ArtifactQuery): { query: string } | { refusal: string } {
  const { kind, agentId, limit = PAGE_SIZE, cursor } = query;
  // The length is measured after trimming, so 100 letters between two spaces pass and 101 letters
  // do not.
  const q = (query.q ?? "").trim();
  if (kind && !isArtifactKind(kind)) return { refusal: "Unknown file type." };
  if (q.length > MAX_SEARCH) return { refusal: `Search must be at most ${MAX_SEARCH} characters.` };
  // Only undefined skips this check, so an empty id is refused, while an empty kind or cursor
  // counts as not given.
  if (agentId !== undefined && !AGENT_ID.test(agentId)) return { refusal: "Unknown teammate." };
  if (!Number.isInteger(limit) || limit < 1 || limit > MAX_PAGE)
    return { refusal: `Page size must be 1 to ${MAX_PAGE}.` };
  if (cursor && !CURSOR.test(cursor)) return { refusal: "The list position is invalid. Reload the list." };
  // Spreading a falsy value adds nothing, so unset filters leave no empty parameters: `{}` gives
  // `scope=mine&limit=50`.
  const wanted = new URLSearchParams({
    scope: "mine",
    ...(kind && { kind }),
    ...(q && { q }),
    ...(agentId !== undefined && { agent_id: agentId }),
    limit: String(limit),
    ...(cursor && { cursor }),
  });
  return { query: wanted.toString() };
}

export function parseArtifactSummary(value: unknown): ArtifactSummary | null {
  if (!isRecord(value)) return null;
  const [id, title, createdAt] = [textOf(value["id"]), textOf(value["title"]), textOf(value["createdAt"])];
  // These three are required; the other fields have fallbacks. A kind that is text but unknown is
  // kept as it came, so readers of `kind` must expect values outside `ArtifactKind`.
  if (!id || !title || !createdAt) return null;
  const size = value["size"];
  return {
    id,
    title: shownText(title) || "Untitled file",
    createdAt,
    kind: textOf(value["kind"]) ?? "binary",
    mime: textOf(value["mime"]) ?? "application/octet-stream",
    size: typeof size === "number" && size > 0 ? size : 0,
    traceId: textOf(value["traceId"]) ?? null,
    runLabel: textOf(value["runLabel"]) ?? null,
    agentId: textOf(value["agentId"]) ?? null,
    channelSlug: textOf(value["channelSlug"]) ?? null,
  };
}

export function parseArtifactPage(body: unknown): ArtifactPage {
  const { artifacts, nextCursor } = recordOf(body);
  const list: unknown[] = Array.isArray(artifacts) ? artifacts : [];
  // Null becomes an empty array, which `flatMap` removes. Of two entries, one without a title, one
  // is kept and `dropped` is 1.
  const read = list.flatMap((entry) => parseArtifactSummary(entry) ?? []);
  // A cursor that does not match the pattern becomes null, which ends the list here instead of
  // having the next query refused.
  return {
    artifacts: read,
    nextCursor: typeof nextCursor === "string" && CURSOR.test(nextCursor) ? nextCursor : null,
    dropped: list.length - read.length,
  };
}

const refusalTexts = (status: number) =>
  status === 400 ? "That search was not accepted. Change it and retry." : refusalOf("load files")(status, null);

export async function listArtifacts(query: ArtifactQuery): Promise<ArtifactPage> {
  const checked = validateArtifactQuery(query);
  if ("refusal" in checked) throw new RequestError(checked.refusal, 400);
  return requestJson(`/api/artifacts?${checked.query}`, {
    timeout: TIMEOUT_MS,
    refusal: refusalTexts,
    unanswered: "Could not reach the server. Check your connection and retry.",
    parse: parseArtifactPage,
  });
}
