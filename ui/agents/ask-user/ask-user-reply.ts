import { sanitizeText } from "@core";
import type { ChannelCommand } from "@shared/bridge";
import { type AskUserAnswer, type AskUserAnswers, cleanAskAnswer } from "./ask-user";

const MAX_TITLE = 200;

export const cleanAskAnswers = (answers: Readonly<Record<string, unknown>>): AskUserAnswers =>
  Object.fromEntries(
    Object.entries(answers).map(([key, answer]) => [
      key,
      typeof answer === "string" && answer.trim() ? cleanAskAnswer(answer.trim()) : null,
    ]),
  );

/** What an answer that is no single text says, in the fields that frame and message share. */
function replyFields(answer: Exclude<AskUserAnswer, string>): { answers?: AskUserAnswers; skip?: true } {
  if (answer.kind === "skip") return { skip: true };
  return { answers: cleanAskAnswers(answer.answers), ...(answer.skipAll && { skip: true }) };
}

/** The answer as a frame of the channel's socket. */
export const toAskUserResponse = (requestId: string, answer: AskUserAnswer): ChannelCommand => ({
  type: "ask_user_response",
  requestId,
  ...(typeof answer === "string" ? { value: answer } : replyFields(answer)),
});

/** The answer as the text of the user's next message to the agent. */
export function askUserReplyText(title: string, requestId: string, answer: AskUserAnswer): string {
  const asked = sanitizeText(title, MAX_TITLE);
  if (typeof answer === "string") return `[ask_user response] For "${asked}": ${cleanAskAnswer(answer)}`;
  return `[ask_user reply] ${JSON.stringify({ request_id: requestId, title: asked, ...replyFields(answer) })}`;
}
