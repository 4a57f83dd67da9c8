import type { PersonCall } from "../core/api";
import { madeIn } from "../core/once";
import { Refusal } from "../core/refusal";
import { fingerprint } from "../core/request-keys";
import type { Engine } from "../engine";

/** A person may try again for so long; the pages do for half an hour. */
const keptMinutes = 60;

/**
 * Applies a request once for each key that its body brings. A repeat is answered with what the first one did; one with
 * other content is refused. A refusal frees the key.
 */
export function keyed<T extends Record<string, unknown>>(
  { keys, store }: Engine,
  { person, request }: PersonCall,
  key: string,
  content: unknown,
  apply: () => T,
): { applied: T | Record<string, unknown>; isRepeat: boolean } {
  const path = request.url.split("?")[0] ?? "";
  const mark = fingerprint(content);
  const known = keys.find(person.id, path, key);
  if (known) {
    if (known.fingerprint !== mark)
      throw new Refusal(409, "This key belongs to another request.", { code: "idempotency_key_reused" });
    return { applied: known.answer, isRepeat: true };
  }
  return store.write(() => {
    const applied = apply();
    const kept = { fingerprint: mark, status: 200, answer: applied, made: madeIn(applied) };
    keys.keep(person.id, path, key, kept, keptMinutes);
    return { applied, isRepeat: false };
  });
}
