const randomDigits = (): string => Math.random().toString(36).slice(2);

/** The page names a conversation before the engine has heard of it. */
export const newConversationId = (): string =>
  `conv_${globalThis.crypto?.randomUUID?.().replaceAll("-", "") ?? randomDigits() + randomDigits()}`;
