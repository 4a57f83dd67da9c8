import { onUserAuthCleared } from "@core";

export interface UserLookup<T> {
  /** Undefined for what was never answered; null for what does not exist. */
  known(key: string): T | null | undefined;
  /** Never rejects; null also for a failure, which the next call tries again. */
  find(key: string): Promise<T | null>;
}

/** Things asked for once and kept for as long as the same user is signed in. */
export function createUserLookup<T>(ask: (key: string) => Promise<T | null>): UserLookup<T> {
  let answers = new Map<string, T | null>();
  let running = new Map<string, Promise<T | null>>();
  onUserAuthCleared(() => {
    // What is still on its way settles into the old maps, which nobody reads any more.
    answers = new Map();
    running = new Map();
  });

  return {
    known: (key) => answers.get(key),
    find(key) {
      const known = answers.get(key);
      if (known !== undefined) return Promise.resolve(known);
      const [kept, open] = [answers, running];
      const request =
        open.get(key) ??
        ask(key)
          .then(
            (answer) => {
              if (kept !== answers) return null;
              kept.set(key, answer);
              return answer;
            },
            () => null,
          )
          .finally(() => open.delete(key));
      open.set(key, request);
      return request;
    },
  };
}
