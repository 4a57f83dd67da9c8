import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { StormClientSettings, StormReport, StormRequest } from "./storm-client";
import { isRecord, type Program, startProgram } from "./storm-program";

export interface SeenMessage {
  content: string;
  createdAt: string;
}

type Settings = Omit<StormClientSettings, "folder">;

const HISTORY = 500;

/** Somebody at the client: writes and sees what a page would show. */
export class StormPerson {
  /** By channel, then by message id. */
  readonly seen = new Map<string, Map<string, SeenMessage>>();
  readonly sent: { slug: string; content: string }[] = [];
  /** What must not happen: a frame out of its order, a message shown twice, a message refused. */
  readonly faults: string[] = [];
  private readonly unconfirmed = new Map<string, StormRequest>();
  private readonly heads = new Map<string, number>();
  private readonly folder = mkdtempSync(join(tmpdir(), "tamberlyn-storm-"));
  private program: Program | null = null;
  private onCounts = (_counts: Record<string, number>) => {};

  constructor(
    readonly name: string,
    private readonly settings: Settings,
    /** The engine without the weather: pages read the history by themselves. */
    private readonly historyUrl: string,
  ) {}

  open(): void {
    this.heads.clear();
    this.program = startProgram("storm-client", { ...this.settings, folder: this.folder });
    this.program.process.on("message", (report: StormReport) => {
      if ("unread" in report) this.onCounts(report.unread);
      else if (report.push === "qor:channel-event") this.hear(report.payload);
      else if (report.push === "qor:auth-expired") this.faults.push("signed out");
    });
    // The kill may have come between the author and the host; all else the host has kept.
    for (const request of this.unconfirmed.values()) this.request(request);
  }

  kill = async () => {
    const program = this.program;
    this.program = null;
    await program?.kill();
  };

  async leave(): Promise<void> {
    await this.kill();
    rmSync(this.folder, { recursive: true, force: true });
  }

  write(slug: string): void {
    if (!this.program) return;
    const content = `${this.name} ${this.sent.length}`;
    this.sent.push({ slug, content });
    const clientRequestId = `${this.name}.${this.sent.length}`;
    const request: StormRequest = { kind: "send", slug, content, clientRequestId };
    this.unconfirmed.set(clientRequestId, request);
    this.request(request);
  }

  get waiting(): number {
    return this.unconfirmed.size;
  }

  get log(): string {
    return this.program?.output() ?? "";
  }

  /** As the page does it: the badge at once, the engine's mark behind it. */
  async read(slug: string): Promise<void> {
    this.request({ kind: "read", slug });
    await this.ask(`/api/channels/${slug}/activity/mark-read`, "POST");
  }

  /** What the badge adds up. */
  counts(): Promise<Record<string, number>> {
    return new Promise((resolve) => {
      this.onCounts = resolve;
      this.request({ kind: "count" });
    });
  }

  /** What the engine says that it should be. */
  async rightCounts(): Promise<Record<string, unknown>> {
    const { unreads } = await this.ask("/api/channels/me/channel-unreads");
    return isRecord(unreads) ? Object.fromEntries(Object.entries(unreads).filter(([, count]) => count)) : {};
  }

  private request(request: StormRequest): void {
    if (this.program?.process.connected) this.program.process.send(request);
  }

  private hear(event: Record<string, unknown>): void {
    const slug = String(event.slug);
    const { type, streamSeq } = event;
    if (type === "command_ack") {
      if (event.applied !== true) this.faults.push(`refused: ${event.clientRequestId}`);
      this.unconfirmed.delete(String(event.clientRequestId));
    }
    if (typeof streamSeq !== "number") return;
    if ((type === "connected" && event.resumeSince === null) || type === "cursor_expired") {
      if (this.heads.has(slug)) this.faults.push(`#${slug}: did not resume`);
      this.heads.set(slug, streamSeq);
      void this.readHistory(slug);
    } else if (type !== "connected" && type !== "replay_complete") {
      const expected = (this.heads.get(slug) ?? 0) + 1;
      if (streamSeq !== expected) this.faults.push(`#${slug}: frame ${streamSeq} in place of ${expected}`);
      this.heads.set(slug, streamSeq);
    }
    if (type === "message") this.show(slug, String(event.id), String(event.content), String(event.createdAt));
  }

  private async readHistory(slug: string): Promise<void> {
    const { messages } = await this.ask(`/api/channels/${slug}/messages?limit=${HISTORY}`);
    for (const row of Array.isArray(messages) ? messages.filter(isRecord) : [])
      this.show(slug, String(row.id), String(row.content), String(row.created_at));
  }

  private show(slug: string, id: string, content: string, createdAt: string): void {
    const channel = this.seen.get(slug) ?? new Map<string, SeenMessage>();
    this.seen.set(slug, channel.set(id, { content, createdAt }));
  }

  /** Patient: the engine may be away. */
  private async ask(path: string, method = "GET"): Promise<Record<string, unknown>> {
    for (;;) {
      try {
        const headers = { Authorization: `Bearer ${this.settings.token}` };
        const response = await fetch(this.historyUrl + path, { method, headers });
        const body: unknown = await response.json();
        if (response.ok && isRecord(body)) return body;
      } catch {
        // It is being restarted.
      }
      await new Promise((resolve) => setTimeout(resolve, 200));
    }
  }
}

/** What somebody sees in a channel, in the order in which the page shows it. */
export function shown(person: StormPerson, slug: string): string[] {
  const messages = [...(person.seen.get(slug)?.values() ?? [])];
  return messages.toSorted((one, other) => one.createdAt.localeCompare(other.createdAt)).map(({ content }) => content);
}
