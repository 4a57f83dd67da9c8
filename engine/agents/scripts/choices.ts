import { type Script, say } from "./script";

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\d]{4,}/gu) ?? [];
const usual = ["does", "this", "that", "with", "what", "have", "there", "about", "anybody", "message", "text"];
const mostNamed = 20;
const negative = /^(no|false|not[-_]met)$/i;

/**
 * Picks one of several labels, as workflows ask for it. A stand-in for a judgement: the label that the text names, else
 * yes when the text speaks of what was asked.
 */
export const choice: Script = {
  // What a look ahead has found is never looked for again: people can write as many of these lines as they like.
  when: /^(?=(.*?)\n\n---\n)\1\n\n---\n(.*)\n---\n[^\n:]*: ([^\n]+)$/s,
  async run(stage, [, question = "", text = "", offered = ""]) {
    const labels = offered.split(" | ");
    const beginnings = new Set(wordsOf(text).flatMap((word) => [word.slice(0, 4), word.slice(0, 5)]));
    const isSaid = (word: string) => beginnings.has(word.slice(0, 5));
    const named = labels.find((label) => !negative.test(label) && wordsOf(label).some(isSaid));
    const asked = wordsOf(question).filter((word) => !usual.includes(word));
    const found = asked.filter(isSaid);
    const isYes = found.length > 0 && found.length * 2 >= asked.length;
    const no = labels.find((label) => negative.test(label)) ?? labels.at(-1);
    const label = named ?? (isYes ? labels.find((label) => !negative.test(label)) : no) ?? "";
    const reason = found.length
      ? `The text speaks of ${found.slice(0, mostNamed).join(", ")}.`
      : "The text says nothing of it.";
    await say(stage, `${reason}\n\n${label}`);
  },
};
