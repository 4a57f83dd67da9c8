import { setPendingAgentOpen, stageChatPrefill } from "@core";
import { makeHandoffId } from "../../channels";

/** Leaves a drafted question for the chat, which opens that agent with it. False when it could not be left. */
export const stageQuestion = (slug: string, draft: string): boolean =>
  stageChatPrefill(slug, draft) && setPendingAgentOpen(slug, makeHandoffId());
