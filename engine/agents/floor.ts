interface Line {
  waiting: { personId: string; begin: () => void }[];
  /** When each person last had the floor. */
  turns: Map<string, number>;
}

/**
 * Lets one of several take its turn at a time: first whoever has had none for the longest time, so that nobody keeps the
 * others waiting by asking for hundreds.
 */
export class Floor {
  private readonly lines = new Map<string, Line>();
  private count = 0;

  /** Resolves when the floor is free, with the function that gives it back. */
  async take(key: string, personId: string): Promise<() => void> {
    const line = this.lines.get(key);
    if (line) await new Promise<void>((begin) => line.waiting.push({ personId, begin }));
    else this.lines.set(key, { waiting: [], turns: new Map() });
    this.lines.get(key)?.turns.set(personId, ++this.count);
    let isHeld = true;
    return () => {
      if (isHeld) this.pass(key);
      isHeld = false;
    };
  }

  private pass(key: string): void {
    const { waiting = [], turns } = this.lines.get(key) ?? {};
    const lastOf = ({ personId }: { personId: string }) => turns?.get(personId) ?? 0;
    const next = waiting.reduce<Line["waiting"][number] | undefined>(
      (first, one) => (first && lastOf(first) <= lastOf(one) ? first : one),
      undefined,
    );
    if (!next) this.lines.delete(key);
    else {
      waiting.splice(waiting.indexOf(next), 1);
      next.begin();
    }
  }
}
