import { createHmac, randomBytes } from "node:crypto";
import type { FastifyRequest } from "fastify";
import { Allowance } from "../core/limits/allowance";
import { Refusal } from "../core/refusal";

/** More than anybody mistypes, and far too few to find a password with. */
const burst = 30;
const perSecond = 0.1;
/** Whoever makes addresses up must not fill the memory. */
const mostNames = 10_000;
/** A program that has an old password sends the same one again and again. */
const keptWrong = 5;

/** Each takes long on purpose, in threads that all else needs too, and anybody can make up names for thousands. */
const atOnce = 2;
/** The last of them waits for some ten seconds, and the client for thirty. */
const usuallyWaiting = 400;

export interface Guess {
  /** Whose password it is to be. Wrong ones are counted for each of these. */
  name: string;
  password: string;
  /** What it is compared with. */
  hash: string | null;
}

/**
 * Pages in a browser say where they come from, the client does not: whatever they try, it can sign in. However the address
 * of an account is written, it is the same one.
 */
export function guesserOf({ headers }: FastifyRequest, email: string): string {
  const account = email.trim().toLowerCase();
  return headers.origin === undefined ? account : `page ${account}`;
}

/** Any page in a browser on this computer can try passwords here, so wrong ones are counted for each account. */
export class Guesses {
  private readonly names = new Map<string, { allowance: Allowance; wrong: string[] }>();
  /** By hash: who was let in with a password gets in with it again, however many strangers wait. */
  private readonly right = new Map<string, string>();
  private readonly key = randomBytes(32);
  private underWay = 0;
  /** Addresses without an account can be made up without end: they let all others go first. */
  private readonly waiting = { account: [] as (() => void)[], none: [] as (() => void)[] };

  constructor(private readonly mostWaiting = usuallyWaiting) {}

  /** Says whether the password was right. Those of an address without an account count too, or they would tell it apart. */
  async check({ name, password, hash }: Guess, matches: () => Promise<boolean>): Promise<boolean> {
    const known = this.names.get(name) ?? { allowance: new Allowance(burst, perSecond), wrong: [] };
    const digest = createHmac("sha256", this.key)
      .update(JSON.stringify([hash, password]))
      .digest("base64");
    // Nobody finds a password by what was wrong before, so it locks nobody out either.
    if (known.wrong.includes(digest)) return false;
    if (known.allowance.wait()) throw new Refusal(429, "These were too many wrong passwords. Try again in a minute.");
    if (hash !== null && this.right.get(hash) === digest) return true;
    const line = this.waiting[hash === null ? "none" : "account"];
    if (line.length >= this.mostWaiting)
      throw new Refusal(429, "Too many people sign in at this moment. Try again in a minute.");
    this.names.delete(name);
    this.names.set(name, known);
    const [oldest] = this.names.keys();
    if (this.names.size > mostNames && oldest !== undefined) this.names.delete(oldest);
    // Before it is known: of many at once, all would else be allowed.
    known.allowance.take();
    const isRight = await this.inTurn(line, matches);
    if (isRight) known.allowance.take(-1);
    if (!isRight) known.wrong = [digest, ...known.wrong].slice(0, keptWrong);
    else if (hash !== null) this.right.set(hash, digest);
    return isRight;
  }

  private async inTurn<T>(line: (() => void)[], work: () => Promise<T>): Promise<T> {
    // Whoever is done hands on their place.
    if (this.underWay === atOnce) await new Promise<void>((resolve) => line.push(resolve));
    else this.underWay++;
    try {
      return await work();
    } finally {
      const next = this.waiting.account.shift() ?? this.waiting.none.shift();
      if (next) next();
      else this.underWay--;
    }
  }
}
