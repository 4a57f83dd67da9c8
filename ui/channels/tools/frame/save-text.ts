export interface Merged<T> {
  text: T;
  /** The place of the first lines that both changed: both versions stand there, one below the other. */
  clashAt: number | null;
}

/** A text that several people and agents write, and how the engine keeps it: `S` is the text with all that is known of it. */
export interface TextKeeper<T, S extends T> {
  isSame: (one: T, other: T) => boolean;
  /** What the user made of a text, together with what others have made of it since. */
  merge: (base: T, mine: T, theirs: T) => Merged<T>;
  /** What has become of a text that was sent and had no answer. */
  load: (sent: T) => Promise<S>;
  /** Stores a text that was written over `base`, or answers with what others have stored since. */
  store: (text: T, base: S) => Promise<{ stored: S; isRefused?: boolean }>;
}

/** What somebody writes, until the engine has it. */
export interface Writing<T, S extends T> {
  text: T;
  /** Over which it is written: what others have stored since is put together with it. */
  base: S;
  /** What was sent to be saved and has no answer yet: the engine may have it. */
  sent?: T;
}

export interface SavedText<S> {
  /** As the engine has it now. */
  stored: S;
  /** Where others changed the same lines: nothing was saved, and a person has to look at both versions. */
  clashAt: number | null;
}

/**
 * Once `sent` is stored, what was written on counts from there. Where others' changes came back with it, the old base
 * with the user's words stands for what they went on from; the engine knows that it is outdated.
 */
const baseAfter = <T, S extends T>({ isSame }: TextKeeper<T, S>, base: S, sent: T, stored: S): S =>
  isSame(sent, stored) ? stored : { ...base, ...sent };

/** What is left to save where the last save arrived and only its answer was lost: its words are the user's own. */
export function settle<T, S extends T>(
  keeper: TextKeeper<T, S>,
  writing: Writing<T, S>,
  stored: S,
): Writing<T, S> | null {
  const { text, base, sent } = writing;
  if (!sent || !keeper.isSame(keeper.merge(base, sent, stored).text, stored)) return writing;
  return keeper.isSame(text, sent) ? null : { text, base: baseAfter(keeper, base, sent, stored) };
}

/** An older draft with what others have stored since. Lines that both changed wait for the next save, which shows them. */
export function catchUp<T, S extends T>(
  { merge, isSame }: TextKeeper<T, S>,
  writing: Writing<T, S>,
  stored: S,
): Writing<T, S> | null {
  const { base, sent } = writing;
  const { text, clashAt } = merge(base, writing.text, stored);
  if (clashAt !== null) return writing;
  return isSame(text, stored) ? null : { text, base: stored, sent: sent && merge(base, sent, stored).text };
}

async function store<T, S extends T>(keeper: TextKeeper<T, S>, text: T, base: S): Promise<[S, Merged<T>?]> {
  const { stored, isRefused } = await keeper.store(text, base);
  if (!isRefused) return [stored];
  const both = keeper.merge(base, text, stored);
  return both.clashAt === null ? store(keeper, both.text, stored) : [stored, both];
}

/**
 * Saves a text and leaves what others have stored meanwhile. An engine that doesn't look at the base keeps the last text.
 * The user may write on: `now` tells what there is to save by then, if anything, and `take` what remains of it.
 */
export async function saveText<T, S extends T>(
  keeper: TextKeeper<T, S>,
  begun: Writing<T, S>,
  now: () => Writing<T, S> | null,
  take: (next: Writing<T, S> | null) => void,
): Promise<SavedText<S>> {
  const { text } = begun;
  let { base } = begun;
  const change = (next: (written: T) => Writing<T, S> | null) => {
    const writing = now();
    if (writing) take(next(writing.text));
  };
  const end = (stored: S): SavedText<S> => {
    const left = (written: T) => ({ text: written, base: baseAfter(keeper, base, text, stored) });
    change((written) => (keeper.isSame(written, text) ? null : left(written)));
    return { stored, clashAt: null };
  };
  if (begun.sent) {
    const stored = await keeper.load(begun.sent);
    const left = settle(keeper, begun, stored);
    if (!left) return end(stored);
    base = left.base;
  }
  change((written) => ({ text: written, base, sent: text }));
  const [stored, both] = await store(keeper, text, base);
  if (!both) return end(stored);
  change((written) => ({ text: keeper.merge(text, written, both.text).text, base: stored }));
  return { stored, clashAt: both.clashAt };
}
