import { failureText, localStore } from "@core";
import type { ChannelMember, ChannelMessage } from "../record";
import { type BlockValues, blockActionToMessage, firstValue } from "./block-action-text";

const NOT_SENT_TEXT = "Not sent. Try again when you are connected.";

/** The host drops what it cannot send, and the engine may refuse it; the user is to know which. */
export async function sentOrTold(sending: Promise<boolean>, showToast: BlockActionHost["showToast"]): Promise<boolean> {
  const outcome = await sending.catch((refusal: unknown) => failureText(refusal));
  if (outcome === true) return true;
  showToast(outcome || NOT_SENT_TEXT, 3_000);
  return false;
}

const SAVED_ITEMS_KEY = "qor-saved-items";

export interface BlockActionHost {
  slug: string;
  agentMembers: ChannelMember[];
  /** The slug of an agent that takes part without being a member. */
  findGuest: (agentId: string) => Promise<string | undefined>;
  findMessage: (id: string) => ChannelMessage | undefined;
  send: (text: string, parentId?: string) => void;
  sendBlockSubmit: (blockId: string, values: object, messageId?: string, agentSlug?: string) => Promise<boolean>;
  openThread: (message: ChannelMessage) => void;
  showToast: (text: string, ms: number) => void;
}

const textIn = (value: unknown): string | undefined => (typeof value === "string" && value ? value : undefined);

/** The agent that wrote the block; the channel's first where a person did. No other agent gets what was meant for one. */
async function targetAgent({ agentMembers, findGuest }: BlockActionHost, authorId: unknown, authorType: unknown) {
  if (authorType !== "agent" || typeof authorId !== "string") return agentMembers[0]?.slug || undefined;
  return agentMembers.find((member) => member.member_id === authorId)?.slug || findGuest(authorId);
}

function saveItem({ slug, showToast }: BlockActionHost, values: BlockValues): boolean {
  const item = firstValue(values, "d", "title") || "item";
  try {
    const saved: unknown = JSON.parse(localStore.get(SAVED_ITEMS_KEY) ?? "[]");
    if (!Array.isArray(saved)) return false;
    const entry = { item, subtitle: firstValue(values, "subtitle"), channel: slug, savedAt: new Date().toISOString() };
    if (!localStore.set(SAVED_ITEMS_KEY, JSON.stringify([...saved, entry]))) return false;
  } catch {
    return false;
  }
  showToast(`Saved: ${item}`, 2_500);
  return true;
}

/** Carries out a press in a message's block. Resolves to false when the agent will not hear of it. */
export async function runBlockAction(host: BlockActionHost, action: string, payload: BlockValues): Promise<boolean> {
  const { _authorId, _authorType, _messageId, _threadId, _blockId, ...values } = payload;
  if (action === "save" || action === "note") return saveItem(host, values);
  if (action === "cancel") {
    host.showToast("Cancelled", 1_500);
    return true;
  }
  const messageId = textIn(_messageId);
  const message = messageId ? host.findMessage(messageId) : undefined;
  // A reply that was also posted to the channel belongs to its root's thread.
  const rootId = textIn(_threadId) ?? message?.parentId ?? messageId;
  const agentSlug = await targetAgent(host, _authorId, _authorType);
  if (action === "submit") {
    const sending = host.sendBlockSubmit(textIn(_blockId) ?? "form", values, messageId, agentSlug);
    if (!(await sentOrTold(sending, host.showToast))) return false;
  } else {
    const mention = agentSlug ? `@${agentSlug} ` : "";
    host.send(mention + blockActionToMessage(action, values), rootId);
  }
  const root = rootId ? host.findMessage(rootId) : undefined;
  if (root) host.openThread(root);
  host.showToast(`${action === "submit" ? "Submitted" : "Sent"} to ${agentSlug ?? "channel"}`, 2_000);
  return true;
}
