import { elapsed } from "../core/clock";
import type { Records } from "../core/records";
import type { Store } from "../core/store";
import { latestTime, nextTime, type Schedule } from "./schedule";

/** Something that happens by itself whenever its time comes. */
export interface Appointment extends Schedule {
  id: string;
  enabled: boolean;
  next_run_at: string | null;
  last_run_at: string | null;
}

/** What a family lets happen by itself, such as scheduled tasks or repeating missions. */
export interface Timetable<T extends Appointment> {
  /** Those that are on, at least all whose next time comes by then. Asked every other second. */
  list(until: string): T[];
  save(appointment: T): void;
  /**
   * Its time has come. Called in the write that moves the appointment on, so that nothing happens twice when the engine
   * ends just then; work begins after it (`store.after`). The promise ends when it is known what came of it.
   */
  fire(appointment: T, scheduledFor: string): Promise<unknown>;
}

/** The `list` of a timetable that is kept as records: what is off, or comes later, costs nothing. */
export const appointmentsIn =
  <T extends Appointment>(records: Records<T>) =>
  (until: string): T[] =>
    records.find("appointments", "data ->> 'next_run_at' <= ?", until);

/** After all times that are written with four digits for the year. */
const everything = "9999";

/** How many milliseconds what is due at one look may take until others have their turn. */
const mostAtOnce = 100;

/** The time of day on a clock that only counts up. It changes when the time of day is set. */
const startOfCount = () => Date.now() - elapsed();

const isoOf = (time: number | null) => (time === null ? null : new Date(time).toISOString());

/** Keeps everybody's appointments. What was missed while the engine was off happens once, as soon as it is back. */
export class Scheduler {
  private readonly checks: ((now: number) => void)[] = [];
  private readonly corrections: ((now: number) => void)[] = [];
  private readonly lists: ((until: string) => Appointment[])[] = [];
  private readonly running = new Set<Promise<unknown>>();
  private readonly moves: ((ms: number) => void)[] = [];
  private countedFrom = startOfCount();
  private timer?: NodeJS.Timeout;
  private lastCheck = Number.POSITIVE_INFINITY;

  constructor(
    private readonly store: Store,
    /** Milliseconds by which tests have moved the clock. */
    private ahead = 0,
  ) {}

  now(): number {
    return Date.now() + this.ahead;
  }

  /** Calls when the time of day was set forward or back. What is to last for so long, whatever the hour, moves with it. */
  onTimeSet(move: (ms: number) => void): void {
    this.moves.push(move);
  }

  /** Looks whether the time of day was set; by itself every other second. */
  noticeTimeSet(): void {
    const countedFrom = startOfCount();
    const ms = countedFrom - this.countedFrom;
    this.countedFrom = countedFrom;
    // Less is how a clock is put right bit by bit.
    if (Math.abs(ms) > 1000) for (const move of this.moves) move(ms);
  }

  keep<T extends Appointment>(timetable: Timetable<T>): void {
    this.lists.push((until) => timetable.list(until));
    this.corrections.push((now) => {
      for (const appointment of timetable.list(everything))
        if (isAstray(appointment, now)) timetable.save(this.plan(appointment));
    });
    const failed = new Set<string>();
    this.checks.push((now) => {
      const due = timetable.list(new Date(now).toISOString()).filter((one) => isDue(one, now));
      const others = due.filter(({ id }) => !failed.has(id));
      if (!others.length) failed.clear();
      // Once they are read: where that alone takes as long, none would ever begin.
      const until = elapsed() + mostAtOnce;
      for (const appointment of others.length ? others : due) {
        // At full hours hundreds may be due. The others come at the next look.
        if (elapsed() > until) break;
        try {
          this.fire(timetable, appointment, now);
        } catch (error) {
          // It is tried again once the others had their turn.
          failed.add(appointment.id);
          console.error(`What was due (${appointment.id}) could not begin:`, error);
        }
      }
    });
  }

  private fire<T extends Appointment>(timetable: Timetable<T>, appointment: T, now: number): void {
    const due = Date.parse(appointment.next_run_at ?? "");
    const next = nextTime(appointment, now, due);
    const moved = { ...appointment, last_run_at: isoOf(now), next_run_at: isoOf(next), enabled: next !== null };
    const scheduledFor = new Date(latestTime(appointment, due, now)).toISOString();
    const { settled } = this.store.write(() => {
      timetable.save(moved);
      return { settled: timetable.fire(moved, scheduledFor) };
    });
    const run = settled.catch((error: unknown) => console.error(`What was due (${appointment.id}) failed:`, error));
    this.running.add(run);
    run.finally(() => this.running.delete(run));
  }

  /** The appointment with the time at which it happens next, for a new, changed or resumed one. */
  plan<T extends Appointment>(appointment: T): T {
    const next = appointment.enabled ? nextTime(appointment, this.now()) : null;
    return { ...appointment, next_run_at: isoOf(next) };
  }

  start(): void {
    this.check();
    this.timer = setInterval(() => this.check(), 2_000);
  }

  private check(): void {
    this.noticeTimeSet();
    const now = this.now();
    // The time of day was ahead until now: what happened meanwhile has its next time as far ahead.
    if (now < this.lastCheck) for (const correct of this.corrections) correct(now);
    this.lastCheck = now;
    for (const check of this.checks)
      try {
        check(now);
      } catch (error) {
        // What other families have planned keeps its hour.
        console.error("What is due could not be read:", error);
      }
  }

  /** Lets time pass, for tests: all that falls due happens in its order, each once the one before has come to an end. */
  async pass(ms: number): Promise<void> {
    const end = this.now() + ms;
    const before = new Set(this.running);
    for (;;) {
      const times = this.lists.flatMap((list) => list(new Date(end).toISOString())).filter((one) => isDue(one, end));
      const next = Math.min(...times.map(({ next_run_at }) => Date.parse(next_run_at ?? "")));
      if (next > end) break;
      this.ahead += Math.max(0, next - this.now());
      this.check();
      await Promise.all([...this.running].filter((run) => !before.has(run)));
    }
    this.ahead += Math.max(0, end - this.now());
  }

  close(): void {
    clearInterval(this.timer);
  }
}

/** Whether it would pass over an hour of its own. The next one alone may just have been kept. */
function isAstray(appointment: Appointment, now: number): boolean {
  const { enabled, next_run_at } = appointment;
  if (!enabled || next_run_at === null) return false;
  const next = nextTime(appointment, now);
  const second = next === null ? null : nextTime(appointment, next);
  return second !== null && Date.parse(next_run_at) > second;
}

const isDue = ({ enabled, next_run_at }: Appointment, now: number): boolean =>
  enabled && next_run_at !== null && Date.parse(next_run_at) <= now;
