/** Turns that wait for a person, by the id of what they wait for. */
export class Waiting<T> {
  private readonly waiting = new Map<string, (answer: T) => void>();

  /** Rejects when the signal is raised first. */
  wait(id: string, signal: AbortSignal): Promise<T> {
    return new Promise((resolve, reject) => {
      const end = () => {
        this.waiting.delete(id);
        reject(signal.reason);
      };
      if (signal.aborted) return end();
      signal.addEventListener("abort", end, { once: true });
      this.waiting.set(id, (answer) => {
        signal.removeEventListener("abort", end);
        this.waiting.delete(id);
        resolve(answer);
      });
    });
  }

  /** Answers false when nobody waits, as after a restart of the engine. */
  settle(id: string, answer: T): boolean {
    const resolve = this.waiting.get(id);
    resolve?.(answer);
    return resolve !== undefined;
  }
}
