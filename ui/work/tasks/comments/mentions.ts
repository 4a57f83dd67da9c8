import type { CrewlineComment } from "../../../crewline";

const TOKEN = /@\[agent:([^|\]]+)\|([^\]]+)\]/g;

interface Named {
  id: string;
  name: string;
}

/** A bracket would end the mention in the middle of the name. */
const plainName = (name: string) => name.replaceAll("]", "").trim();

/** An agent that is named so in a comment starts on the task. */
export const formatAgentMention = ({ id, name }: Named): string => `@[agent:${id}|${plainName(name)}]`;

export const hasAgentMention = (text: string): boolean => text.includes("@[agent:");

export type MentionPart = { kind: "text"; value: string } | { kind: "mention"; value: string; id: string };

export function splitAgentMentions(text: string): MentionPart[] {
  const parts: MentionPart[] = [];
  let from = 0;
  for (const match of text.matchAll(TOKEN)) {
    const [token, id = "", value = ""] = match;
    if (match.index > from) parts.push({ kind: "text", value: text.slice(from, match.index) });
    parts.push({ kind: "mention", value, id });
    from = match.index + token.length;
  }
  if (from < text.length) parts.push({ kind: "text", value: text.slice(from) });
  return parts;
}

type Told = Pick<CrewlineComment, "authorType" | "content">;

/** The boards' own word that an agent did not get to work. */
export const isMentionDispatchFailure = ({ authorType, content }: Told): boolean =>
  authorType === "system" &&
  /couldn['’]t complete this/i.test(content) &&
  /nothing is running on this task|runtime may be offline|hit an error/i.test(content);

/** The comment that had called the agent of which the comment at `index` says that it failed, with that agent alone. */
export function findMentionSource(comments: readonly Told[], index: number): string | null {
  const name = plainName(/\*\*@([^*]+)\*\*/.exec(comments[index]?.content ?? "")?.[1] ?? "");
  if (!name) return null;
  for (const { authorType, content } of comments.slice(0, index).reverse()) {
    if (authorType === "system" || authorType === "agent") continue;
    const [wanted] = [...content.matchAll(TOKEN)].filter((match) => plainName(match[2] ?? "") === name);
    if (wanted) return content.replace(TOKEN, (token, _, other) => (token === wanted[0] ? token : `@${other}`));
  }
  return null;
}

/** Calls another agent in place of the one that is named. */
export function replaceAgentMention(text: string, agent: Named): string {
  if (!splitAgentMentions(text).some(({ kind }) => kind === "mention"))
    return `${formatAgentMention(agent)} ${text}`.trim();
  let isFirst = true;
  return text.replace(TOKEN, () => {
    if (!isFirst) return `@${plainName(agent.name)}`;
    isFirst = false;
    return formatAgentMention(agent);
  });
}

/** The word after an "@" that is being typed, or null. */
export const mentionQueryAt = (textBeforeCaret: string): string | null =>
  /(?:^|\s)@([\w-]*)$/.exec(textBeforeCaret)?.[1] ?? null;

/** Puts the agent in place of the word that is being typed. */
export function insertMention(text: string, caret: number, agent: Named): { text: string; caret: number } {
  const before = `${text.slice(0, caret).replace(/@[\w-]*$/, "")}${formatAgentMention(agent)} `;
  return { text: before + text.slice(caret).replace(/^ /, ""), caret: before.length };
}
