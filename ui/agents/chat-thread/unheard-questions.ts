import { parseDedicatedHostError } from "../dedicated-host";
import { messageText, type ThreadMessage } from "./thread-message";

/** Whether the engine has said anything in a reply. */
export const isBegun = ({ id, key, parts }: ThreadMessage) => id !== key || parts.length > 0;

/** Each with its reply. */
export type UnheardQuestions = readonly (readonly [ThreadMessage, ThreadMessage])[];

/** Questions that the engine has not begun to answer: they may never have got there. */
export function unheardQuestions(messages: readonly ThreadMessage[]): UnheardQuestions {
  const isLost = (reply: ThreadMessage) => {
    const { status } = reply;
    if (isBegun(reply)) return false;
    // The machine of an agent's owner may answer later all the same.
    return status.type !== "complete" && !(status.type === "failed" && parseDedicatedHostError(status.error));
  };
  return messages.flatMap((question, at) => {
    const reply = messages[at + 1];
    if (question.role !== "user" || !reply || !isLost(reply)) return [];
    const text = messageText(question);
    const isWrittenAnew = messages.slice(at + 1).some((later) => later.role === "user" && messageText(later) === text);
    return isWrittenAnew ? [] : [[question, reply]];
  });
}
