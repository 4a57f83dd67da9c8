import { ensureHomeConversation, goTo, runRoutePath, windowStore } from "@core";
import { isText } from "../wire-values";

/** Where a line of a report leads. */
export type ReportLink =
  | { type: "run"; id: string }
  | { type: "channel"; slug: string }
  | { type: "agent"; slug: string; conversationId: string | null };

const LINK_MAX = 300;
const RUN = /^qor:\/\/run\/([\w-]{1,80})$/;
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

/** A shell that opens only now reads what is kept; one that is open already hears the event. */
function tellShell(kept: Record<string, string | null>, event: string, detail: object): void {
  for (const [key, value] of Object.entries(kept)) windowStore.set(key, value);
  goTo("/chat");
  window.dispatchEvent(new CustomEvent(event, { detail }));
}

export const dispatchNavigateAgentConversation = (slug: string, conversationId: string): void =>
  tellShell(
    { "qor:pendingAgentSlug": slug, "qor:pendingAgentConv": conversationId, "qor:pendingAgentMsg": null },
    "qor:navigate-agent-conversation",
    { slug, conversationId },
  );

/** Opens the agent's home conversation; false when it cannot be had. */
export async function openOrCreateHomeConversation(slug: string): Promise<boolean> {
  const home = await ensureHomeConversation(slug);
  if (home) dispatchNavigateAgentConversation(home.agentSlug, home.conversationId);
  return home !== null;
}

export function openReportLink(link: ReportLink | null, isAdmin: boolean): void {
  switch (link?.type) {
    case "run":
      goTo(runRoutePath(link.id, isAdmin));
      break;
    case "channel": {
      const { slug } = link;
      const kept = { "qor:pendingChannel": slug, "qor:pendingMessage": null, "qor:pendingThread": null };
      tellShell(kept, "qor:select-channel", { slug });
      break;
    }
    case "agent":
      if (link.conversationId) dispatchNavigateAgentConversation(link.slug, link.conversationId);
      else void openOrCreateHomeConversation(link.slug);
  }
}
