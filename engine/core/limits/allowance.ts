import { elapsed } from "../clock";

/** How often something may happen: so many times at once, and from then on so many times a second. */
export class Allowance {
  private left: number;
  private countedAt = elapsed();

  constructor(
    private readonly burst: number,
    private readonly perSecond: number,
  ) {
    this.left = burst;
  }

  /** Milliseconds until it may happen again. */
  wait(): number {
    const now = elapsed();
    this.left = Math.min(this.burst, this.left + ((now - this.countedAt) / 1000) * this.perSecond);
    this.countedAt = now;
    return this.left < 1 ? Math.ceil(((1 - this.left) / this.perSecond) * 1000) : 0;
  }

  take(cost = 1): void {
    this.left -= cost;
  }
}
