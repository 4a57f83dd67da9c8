/*
 * Parses the links in report lines into typed targets and opens them. Only three forms are
 * accepted; anything else gives null, so text from a report cannot lead to an arbitrary address.
 * An agent link without a conversation needs that agent's home conversation to be found first.
 */
import { ensureHomeConversation, openPlace } from "@core";
import { isText } from "../wire-values";

/** Where a line of a report leads. */
export type ReportLink =
  | { type: "run"; id: string }
  | { type: "channel"; slug: string }
  | { type: "agent"; slug: string; conversationId: string | null };

const LINK_MAX = 300;
/**
 * Anchored at both ends, so a query such as "?x=1" after the id makes the link unusable.
 */
const RUN = /^qor:\/\/run\/([\w-]{1,80})$/;
/**
 * A thread may follow, but it is not captured: the link leads to the channel.
 */
const CHANNEL = /^qor:\/\/channel\/([\w-]{1,80})(?:\/thread\/[\w-]{1,80})?$/;
const AGENT = /^qor:\/\/agent\/([\w-]{1,80})(?:\/conversation\/([\w-]{1,64}))?$/;

export function parseReportLink(value: unknown): ReportLink | null {
  if (!isText(value) || value.length > LINK_MAX) return null;
  const [, id] = RUN.exec(value) ?? [];
  if (id) return { type: "run", id };
  const [, channel] = CHANNEL.exec(value) ?? [];
  if (channel) return { type: "channel", slug: channel };
  const [, agent, conversationId = null] = AGENT.exec(value) ?? [];
  return agent ? { type: "agent", slug: agent, conversationId } : null;
}

/** Opens the agent's home conversation; false when it cannot be had. */
export async function openOrCreateHomeConversation(slug: string): Promise<boolean> {
  const home = await ensureHomeConversation(slug);
  if (!home) return false;
  return openPlace({ kind: "conversation", slug: home.agentSlug, conversationId: home.conversationId });
}

/**
 * The last case is asynchronous and not awaited, so its result is not reported to the caller.
 */
export function openReportLink(link: ReportLink): void {
  if (link.type === "run") openPlace({ kind: "run", id: link.id });
  else if (link.type === "channel") openPlace({ kind: "channel", slug: link.slug });
  else if (link.conversationId)
    openPlace({ kind: "conversation", slug: link.slug, conversationId: link.conversationId });
  else void openOrCreateHomeConversation(link.slug);
}
