import { readAskUserReply } from "../ask-user";
import { messageText, type ThreadMessage, unheardQuestions } from "../chat-thread";
import { type AskResult, askOf } from "./tool-result";

/** Whether a question has an answer further down in its thread, and the agent has that, too. */
export function isAnswered(messages: readonly ThreadMessage[], { requestId, payload }: AskResult): boolean {
  const at = messages.findIndex(({ parts }) =>
    parts.some((part) => part.type === "tool-call" && askOf(part.result)?.requestId === requestId),
  );
  const answer = messages
    .slice(at + 1)
    .find((message) => message.role === "user" && readAskUserReply(messageText(message))?.title === payload.title);
  return answer !== undefined && unheardQuestions(messages).every(([question]) => question !== answer);
}
