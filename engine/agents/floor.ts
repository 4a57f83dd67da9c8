interface Line {
  held: number;
  waiting: { personId: string; begin: () => void }[];
  /** When each person last had the floor. */
  turns: Map<string, number>;
}

/**
 * Lets one of several take its turn at a time, or as many as it is made for: first whoever has had none for the longest time,
 * so that nobody keeps the others waiting by asking for hundreds.
 */
export class Floor {
  private readonly lines = new Map<string, Line>();
  private count = 0;

  constructor(private readonly most = 1) {}

  /** Resolves when the floor is free, with the function that gives it back. */
  async take(key: string, personId: string): Promise<() => void> {
    const line: Line = this.lines.get(key) ?? { held: 0, waiting: [], turns: new Map() };
    this.lines.set(key, line);
    if (line.held < this.most) line.held++;
    // Whoever is done hands on their place.
    else await new Promise<void>((begin) => line.waiting.push({ personId, begin }));
    line.turns.set(personId, ++this.count);
    let isHeld = true;
    return () => {
      if (isHeld) this.pass(key, line);
      isHeld = false;
    };
  }

  private pass(key: string, line: Line): void {
    const { waiting, turns } = line;
    const lastOf = ({ personId }: { personId: string }) => turns.get(personId) ?? 0;
    const next = waiting.reduce<Line["waiting"][number] | undefined>(
      (first, one) => (first && lastOf(first) <= lastOf(one) ? first : one),
      undefined,
    );
    if (next) {
      waiting.splice(waiting.indexOf(next), 1);
      next.begin();
    } else if (--line.held === 0) this.lines.delete(key);
  }
}
