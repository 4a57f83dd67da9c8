import { Allowance } from "../core/limits/allowance";
import { Refusal } from "../core/refusal";

/** More than anybody mistypes, and far too few to find a password with. */
const burst = 30;
const perSecond = 0.1;
/** Whoever makes addresses up must not fill the memory. */
const mostNames = 10_000;

/** Each takes long on purpose, in threads that all else needs too, and anybody can make up names for thousands. */
const atOnce = 2;
/** The last of them waits for some seconds. */
const mostWaiting = 100;

/** Any page in a browser on this computer can try passwords here, so wrong ones are counted for each account. */
export class Guesses {
  private readonly allowances = new Map<string, Allowance>();
  private underWay = 0;
  private readonly waiting: (() => void)[] = [];

  /** Says whether the password was right. Those of an address without an account count too, or they would tell it apart. */
  async check(email: string, matches: () => Promise<boolean>): Promise<boolean> {
    const name = email.trim().toLowerCase().slice(0, 320);
    const allowance = this.allowances.get(name) ?? new Allowance(burst, perSecond);
    if (this.waiting.length >= mostWaiting)
      throw new Refusal(429, "Too many people sign in at this moment. Try again in a minute.");
    if (allowance.wait()) throw new Refusal(429, "These were too many wrong passwords. Try again in a minute.");
    this.allowances.delete(name);
    this.allowances.set(name, allowance);
    const [oldest] = this.allowances.keys();
    if (this.allowances.size > mostNames && oldest !== undefined) this.allowances.delete(oldest);
    // Before it is known: of many at once, all would else be allowed.
    allowance.take();
    const isRight = await this.inTurn(matches);
    if (isRight) allowance.take(-1);
    return isRight;
  }

  private async inTurn<T>(work: () => Promise<T>): Promise<T> {
    // Whoever is done hands on their place.
    if (this.underWay === atOnce) await new Promise<void>((resolve) => this.waiting.push(resolve));
    else this.underWay++;
    try {
      return await work();
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.underWay--;
    }
  }
}
