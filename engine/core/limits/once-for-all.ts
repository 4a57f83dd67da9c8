import type { Effort } from "./effort";
import { inTurns } from "./in-turns";
import type { OneByOne } from "./one-by-one";
import { writtenAnswer } from "./written-answer";

/** What is the same for everybody is found and written once for all who look at it in one moment. */
export class OnceForAll {
  private readonly last = new Map<string, Promise<Buffer>>();
  private readonly notBegun = new Map<string, Promise<Buffer>>();

  constructor(private readonly limits: { effort: Effort; line: OneByOne }) {}

  /** The answer's JSON. It tells what was changed before somebody asked, so nobody gets one that has begun already. */
  async answer(question: string, personId: string, find: () => Promise<object>): Promise<Buffer> {
    // What else they ask for waits as for a list of their own.
    const end = this.limits.effort.beginLongWork(personId);
    return this.next(question, async () => inTurns(this.limits, personId, writtenAnswer(await find()))).finally(end);
  }

  private next(question: string, find: () => Promise<Buffer>): Promise<Buffer> {
    const known = this.notBegun.get(question);
    if (known) return known;
    const begin = () => {
      this.notBegun.delete(question);
      return find();
    };
    const answer = Promise.resolve(this.last.get(question)).then(begin, begin);
    this.notBegun.set(question, answer);
    this.last.set(question, answer);
    const forget = () => {
      if (this.last.get(question) === answer) this.last.delete(question);
    };
    answer.then(forget, forget);
    return answer;
  }
}
