/** Commands of an agent's chat that begin a new conversation. */
export const NEW_CHAT_COMMANDS: readonly string[] = ["/new", "/clear", "/reset"];
