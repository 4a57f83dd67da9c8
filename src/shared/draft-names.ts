/** Pages keep drafts under these names, and the host ends one in the moment in which it takes the message. */
export const DRAFT_KEY_PREFIX = "channel-draft:";
export const THREAD_DRAFT = "thread:";

/** The draft of a thread's reply box. That of a channel goes by the channel's slug. */
export const threadDraftKey = (slug: string, rootId: string): string => `${THREAD_DRAFT}${slug}:${rootId}`;

/** Whether pages keep under this name what somebody is writing, and not a list, a mark or a choice. */
export const isDraftName = (name: string): boolean => /-draft:|^qor:(being-written$|chat-sent:|unsent:)/.test(name);
