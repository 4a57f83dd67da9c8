/** Pages keep drafts under these names, and the host ends one in the moment in which it takes the message. */
export const DRAFT_KEY_PREFIX = "channel-draft:";
export const DRAFT_PICTURE_PREFIX = "channel-draft-picture:";
export const THREAD_DRAFT = "thread:";

/** The draft of a thread's reply box. That of a channel goes by the channel's slug. */
export const threadDraftKey = (slug: string, rootId: string): string => `${THREAD_DRAFT}${slug}:${rootId}`;

/** The pictures that were chosen for a draft, counted from 0. */
export const draftPictureName = (key: string, index: number): string => `${DRAFT_PICTURE_PREFIX}${key}:${index}`;

export const isDraftPicture = (name: string): boolean => name.startsWith(DRAFT_PICTURE_PREFIX);

/** Whether pages keep under this name what somebody is writing, and not a list, a mark or a choice. */
export const isDraftName = (name: string): boolean => /-draft:|^qor:(being-written$|chat-sent:|unsent:)/.test(name);
