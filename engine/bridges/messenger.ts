import { z } from "zod";
import { messageOf } from "../../src/shared/message-of";
import { callOutside } from "../core/outside-request";
import { Refusal } from "../core/refusal";

/** A bot's account at a messenger, with what it signs in with. */
export interface Account {
  name: string;
  token: string;
}

const cutTo = (length: number) => z.string().transform((text) => text.trim().slice(0, length));

/** People there call themselves what they like: markup, lines of their own or an "@" could pass for somebody else's words. */
const plainName = z.string().transform((name) =>
  name
    .replace(/[\s\p{Cc}\u200e\u200f\u202a-\u202e\u2066-\u2069]+/gu, " ")
    .replace(/[*`~<>[\]\\|]|(?<![\p{L}\p{N}])@/gu, "")
    .trim()
    .slice(0, 100),
);

/**
 * Something that was written in one of the messenger's rooms. It may come more than once. What is too long is cut: the
 * messenger would deliver a refused one for ever, and nothing that came after it.
 */
export const update = z.object({
  id: z.string().min(1),
  room: z.string(),
  /** Empty for pictures and the like. */
  text: cutTo(20_000),
  author: z.object({ id: z.string(), name: plainName }),
  /** What it replies to. */
  thread: z.string().nullish(),
});
export type Update = z.infer<typeof update>;

/** Where a messenger delivers, and how that goes. */
const webhook = z.object({ url: z.string().nullable(), pending: z.number(), lastError: z.string().nullable() });
const reason = z.object({ error: z.string() });
const nothing = z.object({});

/** The messenger has answered, and it will answer the same again. */
class FinalRefusal extends Refusal {}
export const isFinal = (error: unknown): boolean => error instanceof FinalRefusal;

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The way to one of the messengers that channels can be joined to. */
export class Messenger {
  /** A setting; there may be none. */
  address = "";

  constructor(readonly name: string) {}

  private async ask<Shape extends z.ZodType>(
    { name, token }: Account,
    request: string,
    shape: Shape,
    body?: object,
  ): Promise<z.infer<Shape>> {
    if (!this.address) throw new Refusal(503, `This engine has no way to ${this.name}.`);
    const [method = "", path = ""] = request.split(" ");
    const { status, text } = await callOutside(`${this.address}/bots/${encodeURIComponent(name)}${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
      body: body && JSON.stringify(body),
      letThrough: [new URL(this.address).origin],
    }).catch((error: unknown) => {
      throw new Refusal(502, `${this.name} could not be reached: ${messageOf(error)}`);
    });
    const answer = readJson(text);
    if (status < 200 || status >= 300) {
      const Refused = status === 429 || status >= 500 ? Refusal : FinalRefusal;
      throw new Refused(502, `${this.name}: ${reason.safeParse(answer).data?.error ?? `it answered ${status}`}`);
    }
    const read = shape.safeParse(answer);
    if (!read.success) throw new FinalRefusal(502, `${this.name} gave an answer that can't be read.`);
    return read.data;
  }

  /** Refuses an account that the messenger does not know. */
  check = (account: Account) => this.ask(account, "GET", nothing);

  webhook = (account: Account) => this.ask(account, "GET /webhook", webhook);

  /** From now on everything comes to `url`, with the secret by which the messenger is known. */
  connect = (account: Account, url: string, secret: string) =>
    this.ask(account, "PUT /webhook", nothing, { url, secret });

  /** Gives the id to which others can reply. */
  send = (account: Account, message: { room: string; text: string; thread?: string }) =>
    this.ask(account, "POST /messages", z.object({ id: z.string() }), message);
}
