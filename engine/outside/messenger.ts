import { createHmac, randomUUID } from "node:crypto";
import { messengerPage } from "./messenger-page";
import { keep, type Reply, type SmallServer, startSmallServer, type Visit } from "./small-server";

/** What one reads in a room. */
export interface Line {
  id: string;
  author: string;
  text: string;
  thread: string | null;
}

interface Delivery extends Line {
  room: string;
  author_id: string;
}

interface Webhook {
  url: string;
  secret: string;
  waiting: Delivery[];
  lastError: string | null;
  isDelivering: boolean;
}

export interface MessengerOptions {
  name: string;
  /** From which the tokens of its bots follow. */
  secret: string;
  /** Rooms to begin with, by their ids. */
  rooms: () => Map<string, string>;
  /** How long it waits before it delivers again what was refused. */
  patienceMs?: number;
}

/** Whoever writes here can pass for anybody in the workspace: only who knows the engine's output finds the way. */
const wayIn = (secret: string, name: string): string =>
  `/${createHmac("sha256", secret).update(`${name} page`).digest("base64url").slice(0, 22)}`;

const refusal = (status: number, error: string): Reply => ({ status, content: { error } });

/** Digits, a colon and the rest: the only token with which the stand-in knows this bot. */
export function standInToken(secret: string, bot: string): string {
  const digest = createHmac("sha256", secret).update(`messenger ${bot}`).digest();
  return `${100_000_000 + (digest.readUInt32BE() % 900_000_000)}:${digest.toString("base64url").slice(0, 35)}`;
}

/**
 * A messenger to try bridges with. Its page is where people write; bots read along by their webhooks. On wish it refuses
 * what bots send, and delivers everything twice.
 */
export async function startMessenger(port: number, options: MessengerOptions): Promise<SmallServer> {
  const { name, secret, rooms, patienceMs = 2000 } = options;
  const lines: (Line & { room: string })[] = [];
  const webhooks = new Map<string, Webhook>();
  let hasClosed = false;
  const mood = { refuses: false, repeats: false };

  const add = (room: string, line: Omit<Line, "id">): Line => {
    const added = { id: randomUUID(), ...line };
    keep(lines, { ...added, room });
    return added;
  };

  /** In the order in which it was written; what is refused comes again until it is taken. */
  const deliver = async (webhook: Webhook) => {
    if (webhook.isDelivering) return;
    webhook.isDelivering = true;
    for (let next = webhook.waiting[0]; next && !hasClosed; next = webhook.waiting[0]) {
      const { author, author_id, ...rest } = next;
      const headers = { "Content-Type": "application/json", "X-Webhook-Secret": webhook.secret };
      const body = JSON.stringify({ ...rest, author: { id: author_id, name: author } });
      const send = () =>
        fetch(webhook.url, { method: "POST", headers, body }).then(
          ({ status }) => status,
          () => 0,
        );
      const status = await send();
      if (mood.repeats) await send();
      const isTaken = status >= 200 && status < 300;
      webhook.lastError = isTaken ? null : status ? `The webhook answered ${status}.` : "The webhook did not answer.";
      if (!isTaken) await new Promise((resolve) => setTimeout(resolve, patienceMs).unref());
      else if (webhook.waiting[0] === next) webhook.waiting.shift();
    }
    webhook.isDelivering = false;
  };

  const answerBot = ({ method, headers, body }: Visit, bot: string, path: string): Reply => {
    if (headers.authorization !== `Bearer ${standInToken(secret, bot)}`) return refusal(401, "Unknown bot or token");
    const webhook = webhooks.get(bot);
    switch (`${method} ${path}`) {
      case "GET ":
        return {};
      case "GET /webhook": {
        const { url = null, waiting = [], lastError = null } = webhook ?? {};
        return { content: { url, pending: waiting.length, lastError } };
      }
      case "PUT /webhook": {
        const waiting = webhook?.waiting.splice(0) ?? [];
        const next = {
          url: String(body.url),
          secret: String(body.secret),
          waiting,
          lastError: null,
          isDelivering: false,
        };
        webhooks.set(bot, next);
        void deliver(next);
        return {};
      }
      case "POST /messages": {
        if (mood.refuses) return refusal(429, "Too many messages, try again later");
        const thread = typeof body.thread === "string" ? body.thread : null;
        return { content: { id: add(String(body.room), { author: bot, text: String(body.text), thread }).id } };
      }
      default:
        return refusal(404, "There is nothing here");
    }
  };

  const way = wayIn(secret, name);
  const server = await startSmallServer(port, (visit) => {
    const { method, query, headers, body } = visit;
    if (!`${visit.path}/`.startsWith(`${way}/`)) return refusal(404, "There is nothing here");
    // The page asks for what lies below its own address.
    if (visit.path === way) return { status: 302, headers: { location: `${way}/` } };
    const path = visit.path.slice(way.length);
    const [, bot, rest = ""] = /^\/bots\/([^/]+)(\/.*)?$/.exec(path) ?? [];
    if (bot) return answerBot(visit, decodeURIComponent(bot), rest);
    // Another page in the same browser must not write here.
    if (method === "POST" && !headers["content-type"]?.startsWith("application/json")) return refusal(415, "Send JSON");
    switch (`${method} ${path}`) {
      case "GET /":
        return { content: messengerPage(name) };
      case "GET /state": {
        const names = rooms();
        const ids = [...new Set([...names.keys(), ...lines.map(({ room }) => room)])];
        const linesOf = (id: string) => lines.filter(({ room }) => room === id);
        return { content: { mood, rooms: ids.map((id) => ({ id, name: names.get(id), lines: linesOf(id) })) } };
      }
      case "GET /token":
        return { content: { token: standInToken(secret, query.get("bot") ?? "") } };
      case "POST /mood":
        mood.refuses = body.refuses === true;
        mood.repeats = body.repeats === true;
        return {};
      case "POST /write": {
        const room = String(body.room);
        const author = String(body.author || "Somebody");
        const thread = typeof body.thread === "string" ? body.thread : null;
        const line = add(room, { author, text: String(body.text), thread });
        for (const webhook of webhooks.values()) {
          keep(webhook.waiting, { ...line, room, author_id: author.toLowerCase() });
          void deliver(webhook);
        }
        return { content: { id: line.id } };
      }
      default:
        return refusal(404, "There is nothing here");
    }
  });
  return {
    url: server.url + way,
    close() {
      hasClosed = true;
      return server.close();
    },
  };
}
