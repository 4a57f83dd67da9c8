/*
 * Turns a person's answer to something an agent put before them into a request to the engine, and
 * the response into an outcome. askAnswerToAction picks the action and its data, and
 * respondToUiAction sends them and sorts the result. answerConversationAsk joins the two for a
 * question in a conversation and reduces the outcome to whether it worked.
 */
import { failureText, fetchWithTimeout, safePath, statusText, userHeaders } from "@core";
import type { AskUserAnswer, AskUserPayload } from "../ask-user";
import type { Fetcher } from "../fetcher";

/** Something that an agent put before people; "ask_user" is a question to the person in its conversation. */
export interface UiAction {
  id: string;
  action_type: string;
  payload?: { request_id?: string } | null;
}

export type UiActionAnswer =
  { kind: "ok"; result: unknown } | { kind: "not_owner" } | { kind: "error"; message: string };

export const ANSWER_NOT_OWNER_TEXT = "Only the person in this conversation can answer this.";
export const ANSWER_OWNER_HINT_TEXT = "Answers to agent questions come from the person in the conversation.";

export const isAskUserAction = ({ action_type }: Pick<UiAction, "action_type">): boolean => action_type === "ask_user";

/**
 * The limits apply to "ask_user" alone: such a question is closed to the admin token and after a
 * refusal, while other kinds stay open in both cases.
 */
export const canAnswerUiAction = (
  action: Pick<UiAction, "action_type">,
  { adminTokenMode, refused }: { adminTokenMode: boolean; refused: boolean },
): boolean => !isAskUserAction(action) || !(adminTokenMode || refused);

export interface UiActionReply {
  action: "accept" | "decline" | "skip";
  data?: Record<string, unknown>;
}

/** "confirmed" and "declined" are words of a confirmation only; a choice may offer them as its own options. */
export function askAnswerToAction(answer: AskUserAnswer, type: AskUserPayload["type"] = "confirm"): UiActionReply {
  if (typeof answer === "string") {
    if (type === "confirm" && answer === "declined") return { action: "decline" };
    if (type === "confirm" && answer === "confirmed") return { action: "accept" };
    return { action: "accept", data: { value: answer } };
  }
  // skipAll wins over answers that were already given: they are not sent.
  if (answer.kind === "skip" || answer.skipAll) return { action: "skip" };
  return { action: "accept", data: { answers: answer.answers } };
}

export async function respondToUiAction(
  send: Fetcher,
  uiAction: UiAction,
  headers: Record<string, string>,
  action: string,
  data?: Record<string, unknown>,
): Promise<UiActionAnswer> {
  // An empty request_id falls back to the action's own id too, hence || and not ??.
  const id = uiAction.payload?.request_id || uiAction.id;
  try {
    const response = await send(safePath`/api/admin/ui-actions/${id}/respond`, {
      method: "POST",
      headers: { ...headers, "Content-Type": "application/json" },
      body: JSON.stringify({ action, data }),
    });
    // For a question to a person, 404 is taken to mean that somebody else is asking; for other
    // kinds it stays a plain error with its status.
    if (response.status === 404 && isAskUserAction(uiAction)) return { kind: "not_owner" };
    if (!response.ok) return { kind: "error", message: statusText(response.status) };
    // Awaited inside the try, so a body that isn't JSON becomes an error outcome even though the
    // status was fine.
    return { kind: "ok", result: await response.json() };
  } catch (error) {
    return { kind: "error", message: failureText(error, "Failed to respond") };
  }
}

/**
 * False covers both a refusal and a failure. Without a type the answer counts as one to a
 * confirmation, so a choice has to pass its own, or its option "declined" would be sent as a
 * decline.
 */
export async function answerConversationAsk(
  requestId: string,
  answer: AskUserAnswer,
  type?: AskUserPayload["type"],
  send: Fetcher = fetchWithTimeout,
  headers: Record<string, string> = userHeaders(),
): Promise<boolean> {
  const { action, data } = askAnswerToAction(answer, type);
  const uiAction = { id: requestId, action_type: "ask_user" };
  return (await respondToUiAction(send, uiAction, headers, action, data)).kind === "ok";
}
