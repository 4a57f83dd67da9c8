import { ensureHomeConversation, makeHandoffId, openPlace } from "@core";
import { handQuestionToAgent } from "../../channels";
import { type DirectoryCard, personChatDraft } from "./people-directory-rules";

/** Opens the agent's chat; for a person, one about working with them. False when it could not be opened. */
export async function openDirectoryBotChat(card: DirectoryCard): Promise<boolean> {
  const { slugOrId, slug } = card.botChatTarget;
  if (card.kind === "human") return handQuestionToAgent(slugOrId, personChatDraft(card));
  const home = await ensureHomeConversation(slugOrId);
  if (home) return openPlace({ kind: "conversation", slug: home.agentSlug, conversationId: home.conversationId });
  return slug !== undefined && openPlace({ kind: "conversation", slug, conversationId: makeHandoffId() });
}
