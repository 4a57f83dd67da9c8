import type { WebSocket } from "ws";
import { z } from "zod";
import type { Caller } from "../agents/tools";
import { newId } from "../core/ids";
import { notFound, Refusal } from "../core/refusal";
import { sendTo } from "../core/sockets";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { hasEnded } from "../runs/run";
import { shopPages } from "./shop-pages";

type EndReason = "user_stop" | "idle_timeout" | "hard_max";

/** A browser that an agent uses for one conversation. None outlives the engine. */
export interface Lease {
  id: string;
  conversationId: string;
  userId: string;
  agentId: string;
  /** The latest run that used it; it stands still while the person steers. */
  traceId: string;
  control: "agent" | "human";
  epoch: number;
  startedAt: number;
  expiresAt: number;
  page: keyof typeof shopPages;
  viewer: WebSocket | null;
  /** The approval that its person last asked for to steer it. */
  wish?: string;
  endReason?: EndReason;
  idle?: NodeJS.Timeout;
  end?: NodeJS.Timeout;
}

const idleSeconds = 300;
/** Whoever watches asks every five seconds, and can still read why it ended. */
const toldSeconds = 12;
const longestMinutes = 15;
const ended = 1000;
const replaced = 4001;
const longestInput = 1000;

const inputs = z.discriminatedUnion("t", [
  z.object({ t: z.literal("mouse"), type: z.string(), x: z.number(), y: z.number(), epoch: z.number() }),
  z.object({ t: z.enum(["wheel", "key"]), epoch: z.number() }),
]);

/** Stands in for browsers in a cloud: it knows one shop, and a person can press the shop's buttons. */
export class CloudBrowsers {
  private readonly leases = new Map<string, Lease>();
  /** The last of each conversation. */
  private readonly justEnded = new Map<string, Lease>();

  constructor(private readonly engine: Engine) {}

  ofConversation(person: Person, conversationId: string): Lease | undefined {
    return [...this.leases.values(), ...this.justEnded.values()].find(
      (lease) => lease.conversationId === conversationId && lease.userId === person.id,
    );
  }

  /** As the pages read it. */
  shown({ id, control, epoch, startedAt, expiresAt, endReason }: Lease) {
    return {
      ...{ status: endReason ? "ended" : "active", end_reason: endReason ?? null },
      ...{ id, control, epoch, idle_timeout_s: idleSeconds, take_control_available: true },
      started_at: new Date(startedAt).toISOString(),
      expires_at: new Date(expiresAt).toISOString(),
      egress_allow: ["feldmann-lohse.example", "pay.feldmann-lohse.example", "parcels.example"],
    };
  }

  own(person: Person, id: string): Lease {
    const lease = this.leases.get(id);
    if (lease?.userId !== person.id) throw notFound("browser");
    return lease;
  }

  byId(id: string): Lease | undefined {
    return this.leases.get(id);
  }

  /** The agent looks at a page, and begins at the shelf. Outside of a person's conversation nobody could watch it. */
  show({ agent, startedBy, conversationId, traceId }: Caller, page: Lease["page"]): void {
    if (!conversationId || !startedBy) return;
    const known = [...this.leases.values()].find((lease) => lease.conversationId === conversationId);
    if (!known && page !== "shelf") throw new Error("The browser has been closed.");
    const now = Date.now();
    const lease: Lease = known ?? {
      ...{ id: newId("lease"), conversationId, userId: startedBy, agentId: agent.id, traceId, page, viewer: null },
      ...{ control: "agent", epoch: 1, startedAt: now, expiresAt: now + longestMinutes * 60_000 },
    };
    if (!known) {
      this.leases.set(lease.id, lease);
      lease.end = setTimeout(() => this.stop(lease, "hard_max"), longestMinutes * 60_000).unref();
    }
    lease.traceId = traceId;
    this.turnTo(lease, page);
  }

  stop(lease: Lease, reason: EndReason): void {
    this.leases.delete(lease.id);
    this.withdrawWish(lease);
    lease.endReason = reason;
    const { conversationId } = lease;
    this.justEnded.set(conversationId, lease);
    const forget = () => this.justEnded.get(conversationId) === lease && this.justEnded.delete(conversationId);
    setTimeout(forget, toldSeconds * 1000).unref();
    clearTimeout(lease.idle);
    clearTimeout(lease.end);
    lease.viewer?.close(ended, "ended");
    if (lease.control === "human") this.free(lease);
  }

  /** What was asked for before, or of a browser that is gone, is nothing that an administrator should still decide. */
  withdrawWish({ wish = "" }: Lease): void {
    const { approvals } = this.engine.turns;
    if (approvals.get(wish)?.status === "pending") approvals.decide(wish, "cancelled", null);
  }

  /** A person has been allowed to steer. The agent's run waits for them. */
  takeControl(id: string, personId: string | null): void {
    const lease = this.leases.get(id);
    const person = this.engine.people.byId(personId ?? "");
    if (!lease || lease.userId !== person?.id) throw new Error("This browser has been closed.");
    const run = this.engine.runs.get(lease.traceId);
    if (run && !hasEnded(run)) this.engine.agentControl.take(person, run);
    this.change(lease, "human");
  }

  handBack(lease: Lease): void {
    if (lease.control !== "human") throw new Refusal(409, "The agent has control already.");
    this.free(lease);
    this.change(lease, "agent");
  }

  private free({ userId, traceId }: Lease): void {
    const { runs, people, agentControl } = this.engine;
    const [run, person] = [runs.get(traceId), people.byId(userId)];
    if (!run || !person || hasEnded(run)) return;
    const { held_by_caller: isHeld, epoch } = agentControl.shown(person, run);
    if (isHeld) agentControl.release(person, run, epoch);
  }

  private change(lease: Lease, control: Lease["control"]): void {
    lease.control = control;
    lease.epoch++;
    this.stayAwake(lease);
    this.tell(lease, { t: "state", owner: control, epoch: lease.epoch });
  }

  private turnTo(lease: Lease, page: Lease["page"]): void {
    lease.page = page;
    this.stayAwake(lease);
    this.sendPicture(lease);
  }

  private stayAwake(lease: Lease): void {
    clearTimeout(lease.idle);
    lease.idle = setTimeout(() => this.stop(lease, "idle_timeout"), idleSeconds * 1000).unref();
  }

  private tell({ viewer }: Lease, frame: object): void {
    if (viewer) sendTo(viewer, JSON.stringify(frame));
  }

  /** The time of the picture, then the picture. */
  private sendPicture({ viewer, page }: Lease): void {
    const time = Buffer.alloc(8);
    time.writeDoubleBE(Date.now());
    if (viewer) sendTo(viewer, Buffer.concat([time, shopPages[page].jpeg]));
  }

  /** Only the latest viewer sees the browser. */
  attach(lease: Lease, socket: WebSocket): void {
    lease.viewer?.close(replaced, "replaced");
    lease.viewer = socket;
    socket.on("message", (data: Buffer, isBinary) => {
      if (!isBinary && data.length <= longestInput && socket.readyState === socket.OPEN) this.take(lease, data);
    });
    socket.on("close", () => {
      if (lease.viewer === socket) lease.viewer = null;
    });
    this.tell(lease, { t: "hello", owner: lease.control, epoch: lease.epoch });
    this.sendPicture(lease);
  }

  private take(lease: Lease, data: Buffer): void {
    let input: z.output<typeof inputs>;
    try {
      input = inputs.parse(JSON.parse(String(data)));
    } catch {
      // A sign of life, or nothing that a browser understands.
      return;
    }
    const { epoch, control } = lease;
    const refusal = control !== "human" ? "control-off" : input.epoch !== epoch ? "stale-epoch" : null;
    if (refusal) {
      this.tell(lease, { t: "rejected", why: refusal, epoch });
      return;
    }
    this.stayAwake(lease);
    if (input.t !== "mouse" || input.type !== "mousePressed") return;
    const { left, top, right, bottom } = shopPages[lease.page].button;
    const isHit = input.x >= left && input.x <= right && input.y >= top && input.y <= bottom;
    if (isHit) this.turnTo(lease, lease.page === "shelf" ? "basket" : "shelf");
  }

  close(): void {
    for (const lease of this.leases.values()) {
      clearTimeout(lease.idle);
      clearTimeout(lease.end);
    }
  }
}
