interface UserMessage {
  type: "user";
  message: { role: "user"; content: { type: "text"; text: string }[] };
  parent_tool_use_id: null;
}

/** The prompts of a session, as a stream: the host is asked about tool calls only while there is one. */
export function createInput() {
  const waiting: UserMessage[] = [];
  let closed = false;
  let wake = () => {};
  return {
    /** False when nothing more is read. */
    push(text: string): boolean {
      if (closed) return false;
      const content = [{ type: "text" as const, text }];
      waiting.push({ type: "user", message: { role: "user", content }, parent_tool_use_id: null });
      wake();
      return true;
    },
    close() {
      closed = true;
      wake();
    },
    async *iterate(): AsyncGenerator<UserMessage, void> {
      for (;;) {
        const next = waiting.shift();
        if (next) yield next;
        else if (closed) return;
        else
          await new Promise<void>((resolve) => {
            wake = resolve;
          });
      }
    },
  };
}

export type PromptQueue = ReturnType<typeof createInput>;
