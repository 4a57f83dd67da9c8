import type { Stage, Turn } from "../agent-mind";

/** What an agent does when it hears something that fits. */
export interface Script {
  /** Reads whatever people write, also 100,000 characters that nearly fit: it may not try many ways to read one text. */
  when: RegExp;
  run(stage: Stage, match: RegExpExecArray, turn: Turn): Promise<void>;
}

/** Writes a text word by word, as a model would. */
export async function say(stage: Stage, text: string): Promise<void> {
  for (const word of text.split(/(?<=\s)(?=\S)/)) {
    stage.write(word);
    await stage.pause(40);
  }
}

/** Takes along what people have told the agent while it worked. */
export async function heed(stage: Stage): Promise<void> {
  for (const text of stage.heard?.() ?? []) await say(stage, `\n\nYou tell me ${quote(text)}. I keep to it.\n\n`);
}

export const quote = (text: string): string => `“${text.length > 80 ? `${text.slice(0, 79)}…` : text}”`;
