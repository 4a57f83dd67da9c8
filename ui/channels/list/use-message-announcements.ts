/*
 * Watches a channel's messages from render to render and speaks in two ways: of failed sends at
 * once, and of what others write as a count after a delay. What was already told is kept in refs,
 * so noting it causes no further render. When the slug changes, a cleanup empties these refs, and
 * React runs it before the effects that see the new channel.
 */
import { announce, countText } from "@core";
import { useEffect, useRef } from "react";
import { type ChannelMessage, isOptimisticId } from "../record";

export const NEW_MESSAGE_ANNOUNCE_DELAY_MS = 1_500;
const MAX_SPOKEN = 99;

function newMessagesText(count: number): string {
  if (count > MAX_SPOKEN) return `More than ${MAX_SPOKEN} new messages`;
  return countText(count, "new message");
}

function failedSendsText(count: number): string {
  return `${count === 1 ? "Message" : `${count} messages`} failed to send. Retry is available.`;
}

/** Tells a screen reader what comes, gathered so that it is not interrupted by every message. */
export function useMessageAnnouncements(
  enabled: boolean,
  slug: string,
  messages: ChannelMessage[],
  userId: string,
  hasHistory: boolean,
): void {
  const failed = useRef(new Set<string>());
  /** Undefined before the first count; null for an empty channel. */
  const lastCounted = useRef<string | null | undefined>(undefined);
  const waiting = useRef<{ count: number; timer?: ReturnType<typeof setTimeout> }>({ count: 0 });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another channel begins anew
  useEffect(
    () => () => {
      clearTimeout(waiting.current.timer);
      waiting.current = { count: 0 };
      failed.current.clear();
      lastCounted.current = undefined;
    },
    [slug],
  );

  useEffect(() => {
    if (!enabled) return;
    const fresh = messages.filter((message) => message.sendStatus === "failed" && !failed.current.has(message.id));
    for (const message of fresh) failed.current.add(message.id);
    if (fresh.length) announce(failedSendsText(fresh.length), "assertive");
  }, [enabled, messages]);

  useEffect(() => {
    // A history that comes at the second try is no news either.
    if (!enabled || !hasHistory) return;
    const last = lastCounted.current;
    // Moved on even when nothing is announced, so the user's own and optimistic messages count as
    // seen.
    lastCounted.current = messages.at(-1)?.id ?? null;
    const known = last === null ? -1 : messages.findLastIndex((message) => message.id === last);
    // Without a mark, or when the marked message has left the list, nobody can tell what is new,
    // so this run only sets the mark. For null, `known` is -1 and the slice starts at 0: the first
    // messages of an empty channel do count.
    if (last === undefined || (last !== null && known === -1)) return;
    const others = messages
      .slice(known + 1)
      .filter((message) => !isOptimisticId(message.id) && message.authorId !== userId);
    if (!others.length) return;
    const gathered = waiting.current;
    gathered.count += others.length;
    // Later messages raise the count but leave the timer alone, so steady traffic cannot put the
    // announcement off. The fresh object afterwards has no timer, which lets `??=` start the next
    // round.
    gathered.timer ??= setTimeout(() => {
      announce(newMessagesText(gathered.count));
      waiting.current = { count: 0 };
    }, NEW_MESSAGE_ANNOUNCE_DELAY_MS);
  }, [enabled, messages, userId, hasHistory]);
}
