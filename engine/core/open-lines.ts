/**
 * Sockets and streams, which outlast the request that opened them. Each was let in by what its person might do then: when
 * that changes they all end, and whoever still may opens them again.
 */
export class OpenLines {
  private readonly lines = new Set<{ personId: string | null; end: () => void }>();

  /** Nobody stands for the administrator's secret. Answers what to call once the line has ended. */
  add(personId: string | null, end: () => void): () => void {
    const line = { personId, end };
    this.lines.add(line);
    return () => this.lines.delete(line);
  }

  endOf(person: string): void {
    for (const { personId, end } of this.lines) if (personId === person) end();
  }

  endAll(): void {
    for (const { end } of this.lines) end();
  }
}

/** "Service restart": an ordinary end, after which clients come back. */
export const comeBack = 1012;
