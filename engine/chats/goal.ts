/** As much of a conversation as tells whether it has arrived. */
const tellingLength = 20_000;
/** Words that say what to do rather than what about. */
const common = new Set(
  "that this these those with from into until then them they their when what which where have been make sure please find tell show every there".split(
    " ",
  ),
);

const stem = (word: string): string => word.slice(0, 5);
const stemsOf = (text: string): Set<string> =>
  new Set(
    (text.toLowerCase().match(/\p{L}{4,}|\d+/gu) ?? []).filter((word) => !common.has(word)).map((word) => stem(word)),
  );

/** A tool by which something is done, with what it was given: reading about the goal does not meet it. */
const deed = /\[tool \w*(?:create|open|send|post|write|save|add|update|set|deploy)\w* called: (.*?)[}…]\]/g;

/** What the agent has done, and states itself: neither the person's words, nor those that it repeats in quotes or asks about. */
function statedByAgent(transcript: string): string {
  return transcript
    .slice(-tellingLength)
    .split(/\n\n(?=(?:user|assistant|system|tool|unknown): )/)
    .filter((message) => message.startsWith("assistant: "))
    .map((message) => message.replace(deed, (_, given: string) => given.replaceAll('"', " ")))
    .map((message) => message.replace(/“[^“”]*”|"[^"\n]*"/g, " "))
    .flatMap((message) => message.split(/(?<=[.!?\n])/))
    .filter((sentence) => !sentence.trim().endsWith("?"))
    .join(" ");
}

/** Judges by words alone, as this engine has nobody who understands them: most of the goal's must have been dealt with. */
export function judgeGoal(goal: string, transcript: string): { met: boolean; reason: string } {
  const stated = stemsOf(statedByAgent(transcript));
  const wanted = [...stemsOf(goal)];
  const missing = new Set(wanted.filter((word) => !stated.has(word)));
  if (stated.size && missing.size <= wanted.length / 3)
    return { met: true, reason: "The agent has dealt with what the goal names." };
  const words = goal.match(/[\p{L}\p{N}]+/gu) ?? [];
  const named = words.filter((word) => missing.has(stem(word.toLowerCase())));
  return { met: false, reason: named.length ? `Nothing came yet of: ${named.join(", ")}.` : "Nothing was done yet." };
}
