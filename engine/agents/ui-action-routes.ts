import { z } from "zod";
import type { Api } from "../core/api";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Answer } from "./agent-mind";
import { readAnswer } from "./questions";

const response = {
  action: z.string(),
  data: z
    .object({
      answers: z.record(z.string(), z.string().nullable()).optional(),
      value: z.string().optional(),
      text: z.string().optional(),
    })
    .optional(),
};

/** The answer to a question, in the words of the several places that give it. */
function answerFrom({ action, data = {} }: z.output<z.ZodObject<typeof response>>): Answer {
  const value = data.value ?? data.text;
  if (data.answers || value !== undefined) return readAnswer({ answers: data.answers, value });
  if (action === "skip") return { kind: "skipped" };
  const said: Record<string, string> = { accept: "confirmed", decline: "declined" };
  return { kind: "value", value: said[action] ?? action };
}

/** Answers to questions that reach a person outside the live stream. */
export function registerUiActions(api: Api, engine: Engine): void {
  const { questions } = engine.turns;

  api.anyCaller("POST /api/admin/ui-actions/:id/respond", ({ person, params, body }) => {
    const question = questions.get(params.id);
    const conversation = engine.conversations.get(question?.conversationId ?? "");
    // To everybody else there is no such question, administrators included; a 401 would end the secret's session.
    if (!question || question.answer || !person || conversation?.user_id !== person.id) throw notFound("question");
    const answer = answerFrom(body(response));
    questions.keepAnswer(question, answer);
    return answer.kind === "value"
      ? { suggested_message: `[ask_user response] For "${question.payload.title}": ${answer.value}` }
      : {};
  });
}
