import { readStoredTexts, writeStoredJson } from "@core";
import { announceComingApprovals } from "./announce-coming-approvals";

const KEY = "qor.awaitedConversations";
const MOST = 20;

/** Keeps in mind whose agent is at work: the program may end before the reply is there. */
export function noteAwaited(conversationId: string, isAwaited: boolean): void {
  const known = readStoredTexts(KEY);
  if (!isAwaited && !known.includes(conversationId)) return;
  const others = known.filter((id) => id !== conversationId);
  writeStoredJson(KEY, isAwaited ? [conversationId, ...others].slice(0, MOST) : others);
}

let hasFollowed = false;

/**
 * Once for each start: the agents have gone on meanwhile, and their user, who may be elsewhere by now, hears of what they
 * need.
 */
export function followAwaited(): void {
  if (hasFollowed) return;
  hasFollowed = true;
  const left = readStoredTexts(KEY);
  if (left.length) writeStoredJson(KEY, []);
  for (const id of left) announceComingApprovals(id, () => false);
}
