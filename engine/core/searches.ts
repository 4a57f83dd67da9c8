import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { fileURLToPath } from "node:url";
import type { FastifyRequest } from "fastify";
import type { Person } from "../people/people";
import { elapsed } from "./clock";
import type { Effort } from "./limits/effort";
import { Refusal } from "./refusal";

const longestInLine = 10_000;
const longestSearch = 5000;
/** Whoever types a word hangs up at each letter, and to begin the program anew takes longer than most searches. */
const longestUnheard = 1000;
const lookAgainMs = 250;

export interface Asker {
  /** Whose time it takes. */
  id: string;
  /** Nobody waits for the answer any more. */
  isGone(): boolean;
}

export const askerOf = ({ raw }: FastifyRequest, person: Person | null): Asker => ({
  id: person?.id ?? "",
  isGone: () => raw.socket.destroyed,
});

/**
 * The rows that a statement finds. It can use `in_time(ms)`, to leave out costly work from then on, and `message_words`,
 * which tells how often each word stands in messages.
 */
export type LookUp = <Row>(sql: string, values: Record<string, string | number | null>) => Promise<Row[]>;

interface Found<Row> {
  rows: Row[];
  fault?: string;
  workedMs: number;
}

/**
 * What is searched for in all that people have written. A program beside the engine looks it up, one search after another,
 * and nobody else waits. It is no thread: a statement that takes too long ends only with its process.
 */
export class Searches {
  private readonly line = new Set<{ personId: string; begin(): void }>();
  private isBusy = false;
  private program: { child: ChildProcess; ended: AbortSignal } | null = null;

  constructor(
    private readonly file: string,
    private readonly effort: Effort,
    private readonly closing: AbortSignal,
  ) {}

  async run<T>(asker: Asker, search: (lookUp: LookUp) => Promise<T>): Promise<T> {
    await this.turnOf(asker.id);
    const begun = elapsed();
    const isTooLong = () => elapsed() - begun > (asker.isGone() ? longestUnheard : longestSearch);
    const watch = setInterval(() => isTooLong() && this.close(), lookAgainMs);
    try {
      return await search(async <Row>(sql: string, values: object) => {
        const isOver = this.closing.aborted || asker.isGone() || isTooLong();
        const found = isOver ? null : await this.ask<Row>(asker.id, { sql, values });
        if (!found) throw new Refusal(503, "This search takes too long. Try it with rarer words.");
        if (found.fault) throw new Error(found.fault);
        return found.rows;
      });
    } finally {
      clearInterval(watch);
      this.isBusy = false;
      this.callNext();
    }
  }

  private turnOf(personId: string): Promise<void> {
    return new Promise((begin, refuse) => {
      const place = { personId, begin };
      this.line.add(place);
      const giveUp = () => {
        if (this.line.delete(place)) refuse(new Refusal(503, "Many people are searching. Try again in a moment."));
      };
      setTimeout(giveUp, longestInLine).unref();
      this.callNext();
    });
  }

  /** Whoever has taken least of the engine's time comes first, so that nobody keeps the program for themselves. */
  private callNext(): void {
    if (this.isBusy) return;
    const takenBy = ({ personId }: { personId: string }) => this.effort.takenBy(personId);
    const [next] = [...this.line].sort((one, other) => takenBy(one) - takenBy(other));
    if (!next) return;
    this.isBusy = true;
    this.line.delete(next);
    next.begin();
  }

  /** Null when the program has ended before it was done. */
  private async ask<Row>(personId: string, question: object): Promise<Found<Row> | null> {
    const begun = elapsed();
    this.program ??= this.start();
    const { child, ended } = this.program;
    const answer = once(child, "message", { signal: ended });
    child.send(question);
    const found: Found<Row> | null = await answer.then(
      ([message]) => message,
      () => null,
    );
    this.effort.add(personId, found?.workedMs ?? elapsed() - begun);
    return found;
  }

  private start() {
    const path = fileURLToPath(new URL("./search-program.js", import.meta.url));
    const child = fork(path, [this.file], { execArgv: [] });
    const ending = new AbortController();
    const end = () => {
      if (this.program?.child === child) this.program = null;
      ending.abort();
    };
    child.on("exit", end).on("error", end);
    return { child, ended: ending.signal };
  }

  /** Ends the program, with what it is looking up; the next search begins another one. */
  async close(): Promise<void> {
    const { program } = this;
    this.program = null;
    if (!program) return;
    program.child.kill("SIGKILL");
    await once(program.child, "exit");
  }
}
