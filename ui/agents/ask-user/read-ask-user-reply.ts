import { asFields, isText } from "../wire-values";

/** An answer to an agent's question, as people read it. */
export interface SpokenAnswer {
  title: string;
  /** One line for each answer. */
  lines: readonly string[];
}

const FORM = "[ask_user reply] ";
const RESPONSE = /^\[ask_user response\] For "(.*?)": (.+)$/s;

function readForm(json: string): SpokenAnswer | null {
  try {
    const { title, answers, skip } = asFields(JSON.parse(json)) ?? {};
    if (!isText(title)) return null;
    const given = Object.values(asFields(answers) ?? {}).filter(isText);
    if (given.length === 0 && !skip) return null;
    return { title, lines: given.length ? given : ["Skipped"] };
  } catch {
    return null;
  }
}

/** What a message that answers a question says; null for every other message. */
export function readAskUserReply(text: string): SpokenAnswer | null {
  if (text.startsWith(FORM)) return readForm(text.slice(FORM.length));
  const [, title, answer] = RESPONSE.exec(text) ?? [];
  return title !== undefined && answer ? { title, lines: [answer] } : null;
}
