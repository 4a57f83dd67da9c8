/*
 * Builds the JSON body that carries one turn of a thread to the engine. `chatRequestBody` joins
 * the turn with the chat's settings: it reads mentions and attachments from the last user message
 * alone, and passes the messages through `wireMessage` and `wirePart`, which keep id, role and
 * parts and drop the rest, such as `status` or `createdAt`. It keeps no state and sends nothing
 * itself.
 */
import type { AgentConfig } from "@core";
import { extractMentionSlugs } from "../chat-composer";
import { messageText, type SentAttachment, type ThreadMessage, type ThreadPart, type Turn } from "../chat-thread";
import type { ChatMode } from "../models";
import type { ViewContextIds } from "../view-context";

/** What the chat adds to the words of a turn. */
export interface TurnSettings {
  model: string;
  projectId: string | null;
  conversationId: string | null;
  mode: ChatMode;
  planMode: boolean;
  goal: string | null;
  viewContext: ViewContextIds | null;
  agents: readonly AgentConfig[];
  /** The page's own id of the thread. */
  threadId: string;
}

function wirePart(part: ThreadPart): object {
  if (part.type === "data") return { type: `data-${part.name}`, data: part.data };
  if (part.type !== "tool-call") return { type: part.type, text: part.text };
  const { toolCallId, toolName, args = {}, result, errorText } = part;
  // An error wins over a result, and only undefined counts as missing: a call of `search` with
  // result null and no error text becomes `tool-search` in state `output-available` with output
  // null, while one with neither stays `input-available`.
  const end =
    errorText !== undefined
      ? { state: "output-error", errorText }
      : result !== undefined
        ? { state: "output-available", output: result }
        : { state: "input-available" };
  return { type: `tool-${toolName}`, toolCallId, input: args, ...end };
}

const wireMessage = ({ id, role, parts }: ThreadMessage) => ({ id, role, parts: parts.map(wirePart) });

/** One turn as the engine gets it. */
export interface AgentChatRequestBody {
  tools: object;
  model?: string;
  projectId?: string;
  conversationId?: string;
  agenticMode?: Exclude<ChatMode, "chat">;
  planMode?: true;
  goal?: string;
  mentions?: readonly string[];
  view_context?: ViewContextIds;
  attachments?: readonly SentAttachment[];
  id: string;
  messages: readonly object[];
  aside?: readonly string[];
  trigger: "submit-message" | "regenerate-message";
  /**
   * Goes only with `regenerate-message`, since both come from the turn's `replaces`.
   */
  messageId?: string;
}

/** Fields that say nothing are left out. */
export function chatRequestBody({ messages, replaces, aside }: Turn, settings: TurnSettings): AgentChatRequestBody {
  const { model, projectId, conversationId, mode, planMode, goal, viewContext, agents, threadId } = settings;
  const asked = messages.findLast(({ role }) => role === "user");
  const mentions = asked ? extractMentionSlugs(messageText(asked), agents) : [];
  // Spreading 0, null, false or an empty string adds no key, so an empty mention list (length 0)
  // or an empty model name leaves its field out altogether.
  return {
    tools: {},
    ...(model && { model }),
    ...(projectId && { projectId }),
    ...(conversationId && { conversationId }),
    ...(mode !== "chat" && { agenticMode: mode }),
    ...(planMode && { planMode }),
    ...(goal && { goal }),
    ...(mentions.length && { mentions }),
    ...(viewContext && { view_context: viewContext }),
    ...(asked?.attachments?.length && { attachments: asked.attachments }),
    id: threadId,
    messages: messages.map(wireMessage),
    ...(aside.length && { aside }),
    trigger: replaces ? "regenerate-message" : "submit-message",
    ...(replaces && { messageId: replaces }),
  };
}
