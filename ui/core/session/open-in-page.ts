import { windowStore } from "./page-storage";

const DELIVERABLE_ID = /^[A-Za-z0-9_-]{4,64}$/;

/** Opens a route of this window. */
export function goTo(route: string): void {
  window.location.hash = route;
}

/** What a link to a piece of work opens; types that no screen takes this way open nothing. */
export function openWorkObjectLink(type: string, id: string, isAdmin: boolean): void {
  if (type === "approval" && isAdmin) goTo("/console/approvals");
  if (type === "deliverable" && DELIVERABLE_ID.test(id)) {
    window.dispatchEvent(new CustomEvent("qor:artifact-record-open", { detail: { id } }));
  }
}

/** An id that no conversation has, so that the agent opens on a fresh one. */
export const newAgentOpenId = (): string =>
  `open-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`.slice(0, 64);

/** Leaves word for the shell which agent's chat to open. False when the word could not be left. */
export function setPendingAgentOpen(slug: string, conversationId = newAgentOpenId()): boolean {
  return (
    slug !== "" &&
    windowStore.set("qor:pendingAgentSlug", slug) &&
    windowStore.set("qor:pendingAgentConv", conversationId) &&
    windowStore.set("qor:pendingAgentMsg", null)
  );
}
