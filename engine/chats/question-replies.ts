import { z } from "zod";
import type { Answer } from "../agents/agent-mind";
import { type OpenQuestion, readAnswer } from "../agents/questions";

const FORM = "[ask_user reply] ";

const formReply = z.object({
  request_id: z.string(),
  skip: z.boolean().optional(),
  answers: z.record(z.string(), z.string().nullable()).optional(),
});

/** A title as the pages repeat it. */
const cleanTitle = (title: string) => title.replace(/[\u0000-\u001f\u007f-\u009f]/g, "").slice(0, 200);

function parseForm(text: string): z.infer<typeof formReply> | null {
  try {
    return formReply.parse(JSON.parse(text));
  } catch {
    return null;
  }
}

/**
 * The open question that a message answers, with its answer: the pages send it as an ordinary message in one of two forms.
 * An answer that was given before, elsewhere, counts.
 */
export function readQuestionReply(
  text: string,
  open: OpenQuestion[],
): { question: OpenQuestion; answer: Answer } | null {
  const form = text.startsWith(FORM) ? parseForm(text.slice(FORM.length)) : null;
  if (form) {
    const question = open.find(({ id }) => id === form.request_id);
    return question ? { question, answer: question.answer ?? readAnswer(form) } : null;
  }
  for (const question of open) {
    const start = `[ask_user response] For "${cleanTitle(question.payload.title)}": `;
    if (text.startsWith(start))
      return { question, answer: question.answer ?? { kind: "value", value: text.slice(start.length) } };
  }
  return null;
}

/** What such a message says where the question is over: it may have been answered on another machine as well. */
export function spokenReply(text: string): string {
  const { answers = {} } = (text.startsWith(FORM) && parseForm(text.slice(FORM.length))) || {};
  const given = Object.values(answers).filter(Boolean);
  return given.join("\n") || text.replace(/^\[ask_user response\] For ".*?": /s, "");
}
