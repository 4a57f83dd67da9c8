import { ensureHomeConversation, setPendingAgentOpen } from "@core";
import { makeHandoffId } from "../../channels";
import { stageQuestion } from "../frame";
import { type DirectoryCard, personChatDraft } from "./people-directory-rules";

/** Opens the agent's chat; for a person, one about working with them. False when it could not be opened. */
export async function openDirectoryBotChat(card: DirectoryCard, navigate: (route: string) => void): Promise<boolean> {
  const { slugOrId, slug } = card.botChatTarget;
  const isReady =
    card.kind === "human" ? stageQuestion(slugOrId, personChatDraft(card)) : await leaveWordFor(slugOrId, slug);
  if (isReady) navigate("/chat");
  return isReady;
}

async function leaveWordFor(slugOrId: string, slug: string | undefined): Promise<boolean> {
  const home = await ensureHomeConversation(slugOrId);
  if (home) return setPendingAgentOpen(home.agentSlug, home.conversationId);
  return slug !== undefined && setPendingAgentOpen(slug, makeHandoffId());
}
