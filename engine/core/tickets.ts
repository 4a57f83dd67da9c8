import { elapsed } from "./clock";
import { newSecret } from "./ids";

/** Anybody can ask for some of them, so the oldest give way before they fill the memory. */
const mostHeld = 10_000;

/** Keys for one use that soon run out. They open what carries no bearer credential: sockets and pages in a browser. */
export class Tickets<T> {
  private readonly held = new Map<string, { content: T; endsAt: number }>();

  constructor(
    private readonly seconds: number,
    private readonly make = newSecret,
  ) {}

  issue(content: T): string {
    const now = elapsed();
    for (const [ticket, { endsAt }] of this.held) {
      // They were issued in the order in which they end.
      if (endsAt > now && this.held.size < mostHeld) break;
      this.held.delete(ticket);
    }
    const ticket = this.make();
    this.held.set(ticket, { content, endsAt: now + this.seconds * 1000 });
    return ticket;
  }

  /** What the ticket stands for; it stays good. */
  look(ticket: string): T | null {
    const found = this.held.get(ticket);
    return found && found.endsAt > elapsed() ? found.content : null;
  }

  use(ticket: string): T | null {
    const content = this.look(ticket);
    this.held.delete(ticket);
    return content;
  }
}
