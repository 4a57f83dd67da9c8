import { Allowance } from "./allowance";

const unit = 4 * 1024;

/** So many units are in a text. What people usually write holds none. */
export const unitsIn = (bytes: number): number => Math.floor(bytes / unit);

/** How much one person may do, on however many sockets and through whatever programs. */
export class PersonAllowances {
  private readonly allowances = new Map<string, Allowance>();

  constructor(
    private readonly burst: number,
    private readonly perSecond: number,
  ) {}

  private of(personId: string): Allowance {
    const known = this.allowances.get(personId) ?? new Allowance(this.burst, this.perSecond);
    this.allowances.set(personId, known);
    return known;
  }

  /** Milliseconds until this person may do as much. */
  waitOf(personId: string, units = 1): number {
    return units > 0 ? this.of(personId).wait() : 0;
  }

  take(personId: string, units = 1): void {
    if (units > 0) this.of(personId).take(units);
  }
}
