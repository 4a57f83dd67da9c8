import { Allowance } from "./allowance";

const unit = 16 * 1024;
/** Some fifty of the longest messages at once, and two a second from then on. */
const burst = 300;
const refillPerSecond = 12;

/** So many units are in a text. What people usually write holds none. */
export const unitsIn = (bytes: number): number => Math.floor(bytes / unit);

/** How much long text one person may send, on however many sockets and through whatever programs. */
export class Sending {
  private readonly allowances = new Map<string, Allowance>();

  private of(personId: string): Allowance {
    const known = this.allowances.get(personId) ?? new Allowance(burst, refillPerSecond);
    this.allowances.set(personId, known);
    return known;
  }

  /** Milliseconds until this person may send as much. */
  waitOf(personId: string, units: number): number {
    return units > 0 ? this.of(personId).wait() : 0;
  }

  take(personId: string, units: number): void {
    if (units > 0) this.of(personId).take(units);
  }
}
