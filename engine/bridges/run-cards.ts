import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import type { LiveRun } from "../agents/live-run";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { hasEnded } from "../runs/run";
import type { Bot } from "./bridges";
import type { Update } from "./messenger";

/** Shorter work is done before anybody could answer. */
const patienceMs = 5000;
const mostCards = 500;

/** Tells people in their messengers of the work that they have set off. What they reply goes to the agent at work. */
export class RunCards {
  private readonly wishes: Records<{ id: string; enabled: boolean }>;
  /** Runs by the messages that tell of them. */
  private readonly cards = new Map<string, LiveRun>();

  constructor(private readonly engine: Engine) {
    this.wishes = recordsOf(engine.store, "run_steering");
  }

  isWanted = (personId: string): boolean => this.wishes.get(personId)?.enabled ?? false;

  want(personId: string, enabled: boolean): void {
    this.wishes.put(personId, { id: personId, enabled });
  }

  /** Where somebody can be reached alone, and through whom. */
  private placesOf({ id, email, slack_linked_at }: Person): { bot: Bot; room: string }[] {
    const { bots, accounts } = this.engine.bridges;
    const rooms = { slack: slack_linked_at ? `@${email}` : undefined, telegram: accounts.accountOf(id) };
    return (["slack", "telegram"] as const).flatMap((messenger) => {
      const [bot] = bots.list(messenger);
      const room = rooms[messenger];
      return bot && room ? { bot, room } : [];
    });
  }

  async tellOf(run: LiveRun, input: string): Promise<void> {
    const { people, bridges, closing, speed } = this.engine;
    const person = people.byId(run.origin.startedBy ?? "");
    if (!person || !this.isWanted(person.id)) return;
    await sleep(patienceMs / speed, undefined, { signal: closing, ref: false }).catch(() => {});
    if (closing.aborted || this.isOver(run) || !this.isSeenBy(person, run)) return;
    const text = `${run.origin.agent.name} is at work: “${input.slice(0, 200)}”. Reply to this to guide it. qor://run/${run.id}`;
    for (const { bot, room } of this.placesOf(person))
      bridges
        .messengerOf(bot)
        .send(bridges.accountOf(bot), { room, text })
        .then(({ id }) => this.keep(`${bot.id}:${id}`, run))
        .catch((error: unknown) => console.error("A run's card was not sent:", messageOf(error)));
  }

  private isOver = ({ id }: LiveRun): boolean => hasEnded(this.engine.runs.get(id) ?? { status: "completed" });

  /** Whoever was taken out of a private channel has no more to say there. */
  private isSeenBy(person: Person, { id }: LiveRun): boolean {
    const run = this.engine.runs.get(id);
    return run !== undefined && this.engine.runs.mayRead(person, run);
  }

  private keep(card: string, run: LiveRun): void {
    this.cards.set(card, run);
    const [oldest] = this.cards.keys();
    if (this.cards.size > mostCards && oldest) this.cards.delete(oldest);
  }

  /** Whether it was the reply to a run's card. It is no message for a channel then. */
  take(bot: Bot, written: Update, writer: Person | undefined): boolean {
    const run = this.cards.get(`${bot.id}:${written.thread}`);
    if (!run) return false;
    if (writer?.id !== run.origin.startedBy || !this.isWanted(writer.id) || !this.isSeenBy(writer, run)) return true;
    if (this.isOver(run))
      this.engine.bridges.reply(bot, written, `${run.origin.agent.name} had finished before this arrived.`);
    else run.guide(written.text);
    return true;
  }
}
