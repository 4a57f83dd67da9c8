import { messageOf } from "../../src/shared/message-of";
import { fitting } from "../agents/post-reply";
import type { Channel } from "../channels/channels";
import { type Message, messageById } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { newId } from "../core/ids";
import { callOutside } from "../core/outside-request";
import { hashOfKey } from "../core/passwords";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { type ExternalAgent, type ExternalRun, type Readiness, refuse } from "./external-agent";
import { signedHeaders } from "./signature";

/** What an agent sends back: its text, or what kept it from answering. */
export type Reply = { text: string } | { error: string };

/** What became of a request to an agent's address. */
interface Outcome {
  /** Missing when nobody answered. */
  httpStatus?: number;
  detail: string;
}

const patienceMs = 30 * 60 * 1000;
/** No request takes as long: the engine has ended meanwhile. */
const lostAfterMs = 60 * 1000;
const keptRuns = 50;

const isOpen = ({ status }: ExternalRun): boolean =>
  status === "dispatching" || status === "accepted" || status === "acceptance_unknown";

const isGood = (httpStatus: number): boolean => httpStatus >= 200 && httpStatus < 300;

/** Keeps what pages would draw cards and files from as the letters that it is. */
const withoutCards = (text: string): string => text.replace(/([[<])(?=block:|attachment:|antArtifact)/gi, "$1\u2060");

const messageFields = ({ id, author_name, content, created_at }: Message) => ({
  id,
  author: author_name,
  text: content,
  created_at,
});

/** Takes mentions to agents outside, and their answers back into the thread. */
export class Deliveries {
  private readonly runs: Records<ExternalRun>;
  /** The last request to each agent. */
  private readonly last = new Map<string, Promise<void>>();
  /** Mentions that wait for the one before them. */
  private readonly waiting = new Set<string>();

  constructor(private readonly engine: Engine) {
    this.runs = recordsOf(engine.store, "external_run");
  }

  private now(): string {
    return new Date(this.engine.scheduler.now()).toISOString();
  }

  /** An agent's newest run, in one channel or in any. */
  latest(agentId: string, channelId?: string): ExternalRun | undefined {
    this.closeOverdue(agentId);
    return this.runs.list(agentId).findLast((run) => channelId === undefined || run.channel_id === channelId);
  }

  /** A run of a time that was never live. */
  recall(agentId: string, channelId: string, at: string): void {
    const run = {
      id: newId("xrun"),
      agent_id: agentId,
      channel_id: channelId,
      thread_id: "",
      status: "completed",
    } as const;
    this.runs.put(agentId, { ...run, at, updated_at: at, expires_at: at, answer_hash: null });
  }

  private change(run: ExternalRun, status: ExternalRun["status"], answer_hash = run.answer_hash): ExternalRun {
    const changed = { ...run, status, answer_hash, updated_at: this.now() };
    this.runs.put(run.agent_id, changed);
    return changed;
  }

  /** Ends what waits for an answer: that of one channel, or all. */
  expire(agentId: string, channelId?: string): void {
    for (const run of this.runs.list(agentId))
      if (isOpen(run) && (channelId === undefined || run.channel_id === channelId)) this.change(run, "expired");
  }

  private closeOverdue(agentId: string): void {
    const now = this.now();
    const lost = new Date(this.engine.scheduler.now() - lostAfterMs).toISOString();
    // The time of those that wait begins when they are sent.
    const sent = this.runs.list(agentId).filter(({ id }) => !this.waiting.has(id));
    for (const run of sent) if (run.status === "dispatching" && run.at <= lost) this.change(run, "acceptance_unknown");
    const overdue = sent.filter((run) => isOpen(run) && run.expires_at <= now);
    if (!overdue.length) return;
    this.engine.store.write(() => {
      for (const run of overdue) this.change(run, "expired");
      const agent = this.engine.externalAgents.all.get(agentId);
      if (agent?.transport === "grok_routine" && overdue.some(({ status }) => status === "accepted"))
        this.engine.externalAgents.setReadiness(agentId, "degraded", "no_reply");
    });
  }

  private times(): Pick<ExternalRun, "at" | "updated_at" | "expires_at"> {
    const at = this.now();
    return { at, updated_at: at, expires_at: new Date(this.engine.scheduler.now() + patienceMs).toISOString() };
  }

  /** Keeps a mention for an agent, in the write that stores its message, and sends it after that. */
  add(agent: ExternalAgent, message: Message): void {
    const run: ExternalRun = {
      ...{ id: newId("xrun"), agent_id: agent.id, channel_id: message.channel_id, message_id: message.id },
      ...{ thread_id: message.parent_id ?? message.id, status: "dispatching", answer_hash: null, ...this.times() },
    };
    this.engine.store.write(() => {
      this.runs.put(agent.id, run);
      for (const old of this.runs.list(agent.id).slice(0, -keptRuns)) if (!isOpen(old)) this.runs.remove(old.id);
      this.engine.store.after(() => this.begin(run));
    });
  }

  /** Sends what was on its way when an earlier start of the engine ended. Nobody knows whether it had arrived. */
  resume(): void {
    for (const run of this.runs.list()) if (run.status === "dispatching" && run.message_id) this.begin(run);
  }

  /** One after the other: for a host that never answers thousands of messages would else lie in memory. */
  private begin({ id, agent_id }: ExternalRun): void {
    this.waiting.add(id);
    const sent = Promise.resolve(this.last.get(agent_id))
      .then(() => this.sendNext(id, agent_id))
      .catch((error: unknown) => {
        if (!this.engine.closing.aborted) console.error(`The mention ${id} was not delivered:`, error);
      })
      .finally(() => {
        if (this.last.get(agent_id) === sent) this.last.delete(agent_id);
      });
    this.last.set(agent_id, sent);
  }

  private async sendNext(id: string, agentId: string): Promise<void> {
    await this.engine.line.next(`mentions of ${agentId}`);
    this.waiting.delete(id);
    const run = this.engine.closing.aborted ? undefined : this.runs.get(id);
    if (run?.status !== "dispatching") return;
    const renewed = { ...run, ...this.times() };
    this.runs.put(run.agent_id, renewed);
    await this.carry(renewed);
  }

  /** Sends a mention. The agent gets this message and the one that its thread begins with, and nothing else. */
  private async carry(run: ExternalRun): Promise<void> {
    const { store, channels, externalAgents } = this.engine;
    const agent = externalAgents.all.get(run.agent_id);
    const channel = channels.byId(run.channel_id);
    const message = messageById(store, run.message_id ?? "");
    if (!agent || !channel || !message) return void this.change(run, "expired");
    const root = message.parent_id ? messageById(store, message.parent_id) : undefined;
    const said = {
      agent: this.nameOf(agent),
      channel: { id: channel.id, slug: channel.slug, name: channel.name },
      thread: { id: run.thread_id },
      message: messageFields(message),
      thread_root: root ? messageFields(root) : null,
    };
    const outcome = await this.send(
      agent,
      agent.transport === "grok_routine"
        ? { source: "qor", qor: said, reply: { run_id: run.id } }
        : {
            event: "mention",
            run_id: run.id,
            ...said,
            reply: { url: this.engine.externalAgents.replyAddress(agent.id), expires_at: run.expires_at },
          },
    );
    // The store is closed by then.
    if (this.engine.closing.aborted) return;
    this.engine.store.write(() => {
      const { httpStatus } = outcome;
      const current = this.runs.get(run.id);
      // Its answer may have come back sooner than the one to this request.
      if (current?.status === "dispatching")
        this.change(
          current,
          httpStatus === undefined ? "acceptance_unknown" : isGood(httpStatus) ? "accepted" : "rejected",
        );
      this.noteOutcome(agent.id, outcome);
    });
  }

  private nameOf({ id }: ExternalAgent) {
    const { slug = "", name = "" } = this.engine.agents.find(id) ?? {};
    return { id, slug, name };
  }

  /** Asks a webhook whether it takes signed requests. */
  async probe(agent: ExternalAgent, channel?: Channel): Promise<Outcome> {
    const outcome = await this.send(agent, {
      event: "test",
      agent: this.nameOf(agent),
      channel: channel ? { id: channel.id, slug: channel.slug, name: channel.name } : null,
    });
    if (!this.engine.closing.aborted) this.noteOutcome(agent.id, outcome);
    return outcome;
  }

  private async send(agent: ExternalAgent, content: object): Promise<Outcome> {
    const { sealed, letThrough } = this.engine;
    const key = sealed.open(agent.secret ?? agent.routine_key ?? "");
    if (key === null) return { detail: "key_unreadable" };
    const body = JSON.stringify(content);
    const credentials = agent.secret ? signedHeaders(key, body) : { Authorization: `Bearer ${key}` };
    const headers = { "Content-Type": "application/json", ...credentials };
    try {
      // Its answer to the mention comes later.
      const call = { method: "POST", headers, body, letThrough, enough: 1 };
      const { status } = await callOutside(agent.endpoint_url, call);
      return { httpStatus: status, detail: isGood(status) ? "" : `http_${status}` };
    } catch (error) {
      return { detail: messageOf(error).slice(0, 200) };
    }
  }

  private noteOutcome(agentId: string, { httpStatus, detail }: Outcome): void {
    const { externalAgents } = this.engine;
    const agent = externalAgents.all.get(agentId);
    if (agent?.status !== "active") return;
    const readiness: Readiness =
      httpStatus === undefined
        ? "offline"
        : httpStatus === 401 || httpStatus === 403
          ? "needs_auth"
          : isGood(httpStatus)
            ? "connected"
            : "degraded";
    // A routine that takes a mention has not shown yet that it can answer.
    if (agent.transport === "signed_webhook" || readiness !== "connected")
      externalAgents.setReadiness(agentId, readiness, detail);
    else if (agent.readiness === "needs_auth" || agent.readiness === "offline")
      externalAgents.setReadiness(agentId, "unknown", "");
  }

  /** Posts an agent's answer, once. A repeat of it changes nothing and is answered as the first was. */
  answer(agent: ExternalAgent, runId: string, reply: Reply): { run_id: string; status: ExternalRun["status"] } {
    this.closeOverdue(agent.id);
    const run = this.runs.get(runId, agent.id);
    if (!run) throw refuse("run_not_found");
    const answerHash = hashOfKey(JSON.stringify(reply));
    if (run.answer_hash === answerHash) return { run_id: run.id, status: run.status };
    const channel = this.engine.channels.byId(run.channel_id);
    if (!isOpen(run) || !channel) throw refuse("run_closed");
    const wantedBy = messageById(this.engine.store, run.message_id ?? "")?.author_id ?? null;
    return this.engine.store.write(() => {
      if ("text" in reply)
        postMessage(this.engine, {
          channel,
          author: { id: agent.id, type: "agent", name: this.nameOf(agent).name },
          content: fitting(this.engine, wantedBy, withoutCards(reply.text)),
          parentId: run.thread_id,
          metadata: { external_agent_run: run.id },
          mentionsNobody: true,
        });
      const { status } = this.change(run, "text" in reply ? "completed" : "failed", answerHash);
      if (agent.transport === "grok_routine") this.engine.externalAgents.setReadiness(agent.id, "connected", "");
      return { run_id: run.id, status };
    });
  }
}
