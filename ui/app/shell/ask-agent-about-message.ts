/*
 * Turns an item from a channel into a drafted question and opens the chat of the agent who should
 * answer it. The draft is staged under the agent's slug first, and the chat is opened after that.
 * The copied text goes into a labelled block of its own, apart from the question.
 */
import { type AgentConfig, buildSafeChatPrompt, stageChatPrefill } from "@core";
import { type AskAgentItem, withoutAttachmentTokens } from "../../channels";

type Subject = NonNullable<AskAgentItem["subject"]>;

export interface HandedMessage extends Pick<AskAgentItem, "content" | "authorName"> {
  subject?: AskAgentItem["subject"];
}

/**
 * Keyed by the whole Subject type, so a new kind of item does not compile until it has its wording
 * here.
 */
const SUBJECTS: Record<Subject, { asked: string; label: string }> = {
  file: { asked: "this file", label: "File" },
  link: { asked: "this link", label: "Link" },
  pin: { asked: "this pinned message", label: "Pinned message" },
  bookmark: { asked: "this bookmarked message", label: "Bookmarked message" },
};

/** A question about something in a channel, for the user to finish. */
export function buildMessageHandoffDraft({ content, authorName, subject }: HandedMessage, place: string): string {
  // Undefined for a plain message, which then takes the wording "this message" and the label
  // "Message".
  const about = subject && SUBJECTS[subject];
  // Used both as the field's name and as the key of its cap; if the two differed, the cap of 600
  // would name a field that is not there.
  const contentField = about ? "Content" : "Message";
  return buildSafeChatPrompt({
    question: `Can you help me with ${about?.asked ?? "this message"}?`,
    blocks: [
      {
        label: `${about?.label ?? "Message"} copied from a channel`,
        fields: [
          ["Author", authorName],
          ["Channel", place],
          [contentField, withoutAttachmentTokens(content)],
        ],
        caps: { Author: 80, Channel: 81, [contentField]: 600 },
      },
    ],
  });
}

/** Asks the agent who wrote it, else the orchestrator. */
export function askAgentAboutMessage(
  item: AskAgentItem,
  /** Where it stands, such as "#frost-alerts". */
  place: string,
  agents: readonly AgentConfig[],
  orchestrator: AgentConfig,
  onOpen: (agent: AgentConfig) => void,
): void {
  // A person's id is dropped even if it equals an agent's. Null matches no slug or id, so the
  // search falls through to the orchestrator.
  const author = item.authorType === "agent" ? item.authorId : null;
  const agent = agents.find(({ id, slug }) => author === slug || author === id) ?? orchestrator;
  // Opens the chat only if the draft was staged, so the user does not land in a chat without the
  // question.
  if (stageChatPrefill(agent.slug, buildMessageHandoffDraft(item, place))) onOpen(agent);
}
