import { fetchShared, fetchWithTimeout, safePath, sharedQuery, shownText } from "@core";
import { asFields, filledText } from "../wire-values";

/** A file that a run has left on the engine, in the engine's own field names. */
export interface ArtifactRecord {
  id: string;
  title: string;
  kind: string;
  size_bytes: number;
  content_hash: string | null;
  /** The newer version that took its place. */
  superseded_by: string | null;
  /** The run that made it. */
  trace_id: string | null;
  created_at: string | null;
}

const LINK = /^artifact:([A-Za-z0-9_-]{4,64})$/;
const MARKDOWN_LINK = /\]\(artifact:[A-Za-z0-9_-]{4,64}\)/;

export const parseArtifactLink = (href: unknown): string | null =>
  typeof href === "string" ? (LINK.exec(href.trim())?.[1] ?? null) : null;

export const hasArtifactLink = (text: string): boolean => MARKDOWN_LINK.test(text);

export function parseArtifactRecord(value: unknown): ArtifactRecord | null {
  const record = asFields(value);
  const id = filledText(record?.id);
  if (!record || !id) return null;
  return {
    id,
    title: shownText(filledText(record.title)),
    kind: filledText(record.kind) ?? "binary",
    size_bytes: typeof record.size_bytes === "number" ? record.size_bytes : 0,
    content_hash: filledText(record.content_hash),
    superseded_by: filledText(record.superseded_by),
    trace_id: filledText(record.trace_id),
    created_at: filledText(record.created_at),
  };
}

async function askForRecord(id: string): Promise<ArtifactRecord | null> {
  const response = await fetchWithTimeout(safePath`/api/artifacts/${id}`);
  if (response.status === 403 || response.status === 404) return null;
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return parseArtifactRecord(asFields(await response.json())?.artifact);
}

/** Null for what this user may not see. */
export const ARTIFACT_RECORDS = sharedQuery("artifact records", askForRecord, { freshMs: Number.POSITIVE_INFINITY });

/** Null for what this user may not see, and after a failure. */
export const fetchArtifactRecord = (id: string): Promise<ArtifactRecord | null> =>
  fetchShared(ARTIFACT_RECORDS, id).catch(() => null);
