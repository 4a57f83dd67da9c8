/*
 * Serves artifacts to people and takes in the files they send along. The routes for a single
 * artifact go through find, which settles reading rights before anything is returned. The list
 * gathers candidates from one run or from the person's own artifacts, filters them, lets pageOf
 * cut the page and renames fields with listed. An upload is stored under its sender and answered
 * with its id alone.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { inTurns } from "../core/limits/in-turns";
import { nameUpTo } from "../core/names";
import { limit, pageOf, readCursor } from "../core/paging";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { type Artifact, type ArtifactKind, artifactKinds } from "./artifacts";

/** A file that a person gives to an agent with a message. */
export interface Upload {
  id: string;
  name: string;
  mimeType: string;
  /** Text, or a data address for anything else. */
  content: string;
}

export const uploads = (store: Store) => recordsOf<Upload>(store, "upload");

const kinds = new Set<string>(Object.keys(artifactKinds));
const kind = z
  .string()
  .refine((value): value is ArtifactKind => kinds.has(value))
  .optional();

const mebibyte = 1024 * 1024;

export function registerFilesOfRuns(api: Api, engine: Engine): void {
  const { artifacts, runs, agents, channels, store } = engine;

  // A missing artifact and one that the person may not read get the same refusal, so the answer
  // doesn't tell that somebody else's file exists.
  const find = (person: Person, id: string): Artifact => {
    const artifact = artifacts.get(id);
    if (!artifact || !artifacts.mayRead(person, artifact)) throw notFound("file");
    return artifact;
  };

  /** The list has names of its own for the same things. */
  const listed = (artifact: Artifact) => {
    const run = artifact.trace_id ? runs.get(artifact.trace_id) : undefined;
    return {
      id: artifact.id,
      title: artifact.title,
      kind: artifact.kind,
      mime: artifact.mime,
      size: artifact.size_bytes,
      createdAt: artifact.created_at,
      traceId: artifact.trace_id,
      runLabel: run?.goal ?? (run?.input_text.slice(0, 120) || null),
      agentId: artifact.agent_id,
      channelSlug: run?.channel_id ? (channels.byId(run.channel_id)?.slug ?? null) : null,
    };
  };

  api.user("GET /api/artifacts", async ({ person, query }) => {
    const wanted = query({
      kind,
      q: z.string().max(100).default(""),
      agent_id: z.string().optional(),
      trace_id: z.string().optional(),
      limit: limit(50, 100),
      cursor: z.string().optional(),
    });
    const text = wanted.q.trim().toLowerCase();
    // An agent that can't be found keeps the value as given, so the filter still applies and
    // doesn't quietly fall away.
    const agentId = wanted.agent_id && (agents.find(wanted.agent_id)?.id ?? wanted.agent_id);
    // Without q the text is empty, and every title includes the empty string.
    const isWanted = (artifact: Artifact) =>
      (!wanted.kind || artifact.kind === wanted.kind) &&
      (!agentId || artifact.agent_id === agentId) &&
      artifact.title.toLowerCase().includes(text);
    /** One more than the page holds tells whether there is a next one. */
    function* newest() {
      const found: Artifact[] = [];
      for (const artifact of artifacts.ofOwner(person.id, readCursor(wanted.cursor) ?? undefined)) {
        if (isWanted(artifact) && found.push(artifact) > wanted.limit) break;
        // Hands control back after each artifact that was looked at, matching or not, so a search
        // with few matches doesn't hold the thread for the whole list.
        yield;
      }
      return found;
    }
    // A run's artifacts may belong to somebody else, so here each one is checked with mayRead; the
    // other branch reads only what the person owns.
    const found = wanted.trace_id
      ? artifacts.ofRun(wanted.trace_id).filter((artifact) => isWanted(artifact) && artifacts.mayRead(person, artifact))
      : await inTurns(engine, person.id, newest());
    const { page, nextCursor } = pageOf(found, ({ created_at, id }) => [created_at, id], {
      direction: "down",
      count: wanted.limit,
      cursor: wanted.cursor,
    });
    return { artifacts: page.map(listed), nextCursor };
  });

  api.user("GET /api/artifacts/:id", ({ person, params }) => {
    const { owner_id: _, mime: _mime, ...artifact } = find(person, params.id);
    return { artifact };
  });

  api.user("GET /api/artifacts/:id/content", ({ person, params, reply }) => {
    const { id, mime } = find(person, params.id);
    return reply
      .headers({
        "Content-Type": mime,
        "Content-Disposition": "attachment",
        "X-Content-Type-Options": "nosniff",
        "Cache-Control": "private, no-store",
      })
      .send(artifacts.content(id));
  });

  api.user("POST /api/uploads", ({ person, body }) => {
    const file = body({
      name: nameUpTo(255),
      content: z.string(),
      mimeType: z.string().max(255).default("application/octet-stream"),
    });
    // Base64 spends four letters on three bytes. A data address of 1,300,022 letters counts as
    // 975,016.5 bytes and passes; its prefix is counted too, which the extra 1,024 below leaves
    // room for. Plain text is measured in UTF-8 bytes, not letters.
    const bytes = file.content.startsWith("data:") ? (file.content.length * 3) / 4 : Buffer.byteLength(file.content);
    if (bytes > mebibyte + 1024) throw new Refusal(413, "A file may have up to 1 MB.");
    const id = newId("upl");
    uploads(store).put(person.id, { id, ...file });
    return { id };
  });
}
