/*
 * Turns agent tool results that ask for a connection into cards kept by channel. A frame is
 * filtered, its result parsed, and the card added under the channel's slug to one module-wide
 * store, which also supplies the exported dismiss function and hook.
 */
import { type ConnectionRequired, parseConnectionRequired } from "../../agents";
import { createChannelCards } from "./channel-cards";

export interface ConnectionCard {
  key: string;
  agentSlug: string;
  view: ConnectionRequired;
}

const MAX_CARDS = 5;
const AGENT_SLUG = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;

export function connectionCardKey(agentSlug: string, view: ConnectionRequired): string {
  if (view.kind === "connect") return `${agentSlug}|connect|${view.provider}`;
  if (view.kind === "note") return `${agentSlug}|note|${view.reason}|${view.providerName}`;
  // Without a code the last part is empty, as in "agent|operator|", so such cards of one agent
  // share a key.
  return `${agentSlug}|operator|${view.code ?? ""}`;
}

const cards = createChannelCards<ConnectionCard>((card) => card.key, MAX_CARDS);

const isToolResult = (frame: Record<string, unknown>) =>
  frame.type === "agent_tool_result" ||
  (frame.type === "agent_observer_frame" && frame.event_type === "agent_tool_result");

/** True when the frame left a card. */
export function recordConnectionCard(slug: string, frame: Record<string, unknown>): boolean {
  if (!slug || !isToolResult(frame) || frame.isError === true) return false;
  const view = parseConnectionRequired(frame.result);
  if (!view) return false;
  const { agentSlug } = frame;
  // A missing or malformed slug, such as "a b", becomes "agent" and the card is still added.
  const agent = typeof agentSlug === "string" && AGENT_SLUG.test(agentSlug) ? agentSlug : "agent";
  cards.add(slug, { key: connectionCardKey(agent, view), agentSlug: agent, view });
  return true;
}

export const dismissConnectionCard = cards.dismiss;
export const useConnectionCards = cards.useCards;
