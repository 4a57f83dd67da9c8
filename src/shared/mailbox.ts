/** What the mailbox service is sent at once, a letter with its address and subject, may have so many bytes. */
export const MAX_BODY_BYTES = 16_384;
