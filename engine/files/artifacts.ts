import { createHash } from "node:crypto";
import { newId } from "../core/ids";
import type { Place } from "../core/paging";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

/** The kinds of files, with the media type and the ending of each. */
export const artifactKinds = {
  markdown: "text/markdown; charset=utf-8",
  html: "text/html; charset=utf-8",
  csv: "text/csv; charset=utf-8",
  json: "application/json",
  text: "text/plain; charset=utf-8",
  image: "image/png",
  pdf: "application/pdf",
  binary: "application/octet-stream",
} as const;
export type ArtifactKind = keyof typeof artifactKinds;

export interface Artifact {
  id: string;
  owner_id: string | null;
  agent_id: string | null;
  trace_id: string | null;
  title: string;
  kind: ArtifactKind;
  mime: string;
  size_bytes: number;
  content_hash: string;
  superseded_by: string | null;
  created_at: string;
}

export interface NewArtifact {
  id?: string;
  title: string;
  kind: ArtifactKind;
  content: Buffer;
  ownerId: string | null;
  agentId: string | null;
  traceId: string | null;
  createdAt?: string;
}

const columns = `id, owner_id, agent_id, trace_id, title, kind, mime, length(content) AS size_bytes, content_hash,
  superseded_by, created_at`;

/** Files that runs made. A newer one of the same name takes the place of an older one of its run. */
export class Artifacts {
  constructor(private readonly engine: Engine) {}

  /** Answers its id. */
  add(file: NewArtifact): string {
    const id = file.id ?? newId("art");
    const { store, people, runs } = this.engine;
    const owner = people.byId(file.ownerId ?? "");
    const run = runs.get(file.traceId ?? "");
    // Whoever was taken out of a channel meanwhile gets nothing more of what is made there.
    const isTheirs = owner && (!run || runs.mayRead(owner, run));
    store.write(() => {
      const older = this.ofRun(file.traceId ?? "").find(
        ({ title, superseded_by }) => title === file.title && !superseded_by,
      );
      if (older) this.supersede(older, id);
      store.run(
        "INSERT INTO artifacts VALUES (?, ?, ?, ?, ?, ?, ?, ?, NULL, ?, ?)",
        id,
        isTheirs ? owner.id : null,
        file.agentId,
        file.traceId,
        file.title,
        file.kind,
        artifactKinds[file.kind],
        createHash("sha256").update(file.content).digest("hex"),
        file.createdAt ?? new Date().toISOString(),
        file.content,
      );
    });
    return id;
  }

  private supersede(older: Artifact, id: string): void {
    const { store, hub, people } = this.engine;
    store.run("UPDATE artifacts SET superseded_by = ? WHERE id = ?", id, older.id);
    const isMeant = (userId: string) => {
      const person = people.byId(userId);
      return person !== undefined && this.mayRead(person, older);
    };
    const told = { entity_type: "deliverable", id: older.id, version: Date.now() };
    hub.tellPeople(isMeant, { type: "work_object.invalidate", ...told });
  }

  get(id: string): Artifact | undefined {
    return this.engine.store.get<Artifact>(`SELECT ${columns} FROM artifacts WHERE id = ?`, id);
  }

  content(id: string): Buffer | undefined {
    return this.engine.store.get<{ content: Buffer }>("SELECT content FROM artifacts WHERE id = ?", id)?.content;
  }

  ofRun(traceId: string): Artifact[] {
    return this.engine.store.all<Artifact>(
      `SELECT ${columns} FROM artifacts WHERE trace_id = ? ORDER BY created_at, id`,
      traceId,
    );
  }

  /** Newest first, from behind a place on. Whoever has tasks that repeat owns tens of thousands after years. */
  *ofOwner(ownerId: string, after: Place = []): Generator<Artifact> {
    for (let [time = "~", id = ""] = after; ; ) {
      const next = this.engine.store.all<Artifact>(
        `SELECT ${columns} FROM artifacts WHERE owner_id = ? AND (created_at, id) < (?, ?)
         ORDER BY created_at DESC, id DESC LIMIT 100`,
        ...[ownerId, time, id],
      );
      yield* next;
      const last = next.at(-1);
      if (!last) return;
      [time, id] = [last.created_at, last.id];
    }
  }

  /** Its owner, and who may see the run that made it. */
  mayRead(person: Person, artifact: Artifact): boolean {
    if (artifact.owner_id === person.id) return true;
    const run = artifact.trace_id ? this.engine.runs.get(artifact.trace_id) : undefined;
    return run !== undefined && this.engine.runs.mayRead(person, run);
  }
}
