/*
 * Holds what the user has on screen and the key of what they took back. The viewContextFor
 * functions check ids, tidy labels and pass the result to setViewContext, which tells a new
 * subject from a new label. Readers go through shared, so a dismissed context stays in the store
 * but is seen by nobody.
 */
import { createUserStore, stripControlChars } from "@core";

export interface ViewContextIds {
  channelSlug?: string;
  threadId?: string;
  runId?: string;
  listId?: string;
  taskId?: string;
}

/** What the user is looking at. Only the ids go to an agent; the labels are for the user. */
export interface ViewContext {
  ids: ViewContextIds;
  primary: string;
  detail?: string;
}

const MAX_LABEL = 40;
const SLUG = /^[\w-]{1,80}$/;
const ID = /^[\w-]{1,128}$/;
/**
 * 8 to 64 characters, the first a letter or digit: "-1234567" is refused for its dash.
 */
const TASK_ID = /^[A-Za-z0-9][\w-]{7,63}$/;

interface Current {
  context: ViewContext | null;
  /** The key of what the user does not want to share. */
  dismissed: string | null;
}

const current = createUserStore<Current>(() => ({ context: null, dismissed: null }));

/**
 * Empty places are kept, so an id of one kind cannot pass for another: thread m1 in firmware gives
 * "firmware|m1|||", list m1 gives "firmware|||m1|". The id patterns allow no "|", which keeps the
 * parts apart.
 */
export const viewContextKey = ({ channelSlug, threadId, runId, listId, taskId }: ViewContextIds): string =>
  [channelSlug, threadId, runId, listId, taskId].map((id) => id ?? "").join("|");

/**
 * Control characters turn into blanks before blanks are merged, so "frost\n tonight" becomes
 * "frost tonight". Null and undefined give an empty text.
 */
export function cleanViewLabel(value: unknown): string {
  const text = String(value ?? "")
    .replace(/[\0-\x1f\x7f-\x9f]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return text.length > MAX_LABEL ? `${text.slice(0, MAX_LABEL - 1)}…` : text;
}

/**
 * A missing id is tested as an empty text, which the pattern refuses because it wants at least one
 * character.
 */
const isId = (id: string | null | undefined): id is string => ID.test(id ?? "");

/**
 * An equal context returns early, so listeners are not woken for nothing. The same key with
 * another label keeps the dismissal; another key, or null, clears it, so a user who leaves and
 * comes back shares again.
 */
export function setViewContext(next: ViewContext | null): void {
  const { context: before, dismissed } = current.getState();
  const key = next && viewContextKey(next.ids);
  const isSameKey = key === (before && viewContextKey(before.ids));
  if (isSameKey && next?.primary === before?.primary && next?.detail === before?.detail) return;
  current.setState({ context: next, dismissed: isSameKey ? dismissed : null });
}

const named = (kind: string, label: string): string => (label ? `${kind}: ${label}` : kind);

export interface ViewedChannel {
  slug: string;
  name: string;
  isDm?: boolean;
}

export interface ViewedInChannel {
  threadId?: string | null;
  threadText?: string | null;
  listId?: string | null;
  listName?: string | null;
}

/**
 * A slug of another form leaves the store as it was.
 */
export function viewContextForChannel(channel: ViewedChannel, within: ViewedInChannel = {}): void {
  const { slug, name, isDm } = channel;
  const { threadId, threadText, listId, listName } = within;
  if (!SLUG.test(slug)) return;
  const primary = isDm ? "Direct message" : `#${cleanViewLabel(name || slug)}`;
  const ids: ViewContextIds = { channelSlug: slug };
  // An open thread goes before a list. An id that fails its check falls through, at the end to the
  // channel alone.
  if (isId(threadId)) {
    setViewContext({ ids: { ...ids, threadId }, primary, detail: named("thread", cleanViewLabel(threadText)) });
  } else if (isId(listId)) {
    setViewContext({ ids: { ...ids, listId }, primary, detail: named("list", cleanViewLabel(listName)) });
  } else setViewContext({ ids, primary });
}

/** A channel that the user has left is no longer theirs to share. */
export function forgetViewedChannel(slug: string): void {
  if (current.getState().context?.ids.channelSlug === slug) setViewContext(null);
}

/** Adds the list that is open in the channel on screen, or takes it away. */
export function viewContextForChannelList(slug: string, list: { id: string; name: string } | null): void {
  const { context } = current.getState();
  // Amends only the context of this same channel, and not while a thread is open. A null list
  // passes, and the key then goes back to the channel's own.
  if (context?.ids.channelSlug !== slug || context.ids.threadId || (list && !isId(list.id))) return;
  setViewContext({
    ids: { channelSlug: slug, ...(list && { listId: list.id }) },
    primary: context.primary,
    ...(list && { detail: named("list", cleanViewLabel(list.name)) }),
  });
}

export function viewContextForRun(runId: string): void {
  if (isId(runId)) setViewContext({ ids: { runId }, primary: "Run", detail: cleanViewLabel(runId) });
}

export function viewContextForTask({
  id,
  key,
  title,
}: {
  id: string;
  key?: string | null;
  title?: string | null;
}): void {
  if (!TASK_ID.test(id)) return;
  // An empty title leaves the detail out altogether, and without a key the primary label is just
  // "Task".
  const label = cleanViewLabel(title);
  setViewContext({
    ids: { taskId: id },
    primary: `Task ${cleanViewLabel(key)}`.trim(),
    ...(label && { detail: label }),
  });
}

export function dismissViewContext(): void {
  const { context } = current.getState();
  // The key is stored and not a mere flag, so the dismissal holds for this subject only.
  current.setState({ dismissed: context && viewContextKey(context.ids) });
}

/**
 * Hands out the stored object itself: useSyncExternalStore compares snapshots by reference, and a
 * fresh copy on each read would make it render again and again.
 */
const shared = ({ context, dismissed }: Current): ViewContext | null =>
  context && viewContextKey(context.ids) !== dismissed ? context : null;

/** What the user shares; null while they look at nothing that could be shared, or do not want to. */
export const currentViewContext = (): ViewContext | null => shared(current.getState());

export const subscribeViewContext = (listener: () => void): (() => void) => current.subscribe(listener);

export function getViewContextIds(): ViewContextIds | null {
  const context = currentViewContext();
  // A copy, so that a caller who changes it does not change the store.
  return context && { ...context.ids };
}

/** The whole label, as one reads it. */
export const viewContextLabel = ({ primary, detail }: ViewContext): string =>
  stripControlChars(detail ? `${primary} › ${detail}` : primary);
