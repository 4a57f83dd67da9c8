/*
 * Turns each request that the host pushes into one call of openPlace, made of a kind and the ids
 * that belong to it.
 */
import { openPlace } from "@core";
import type { QorBridge } from "@shared/bridge";

/** Opens what the host asks for: links, notifications, the tray. Gives the way to stop. */
export function followNavigationPushes(qor: Partial<QorBridge>): () => void {
  // The bridge may lack some of these events. Such an entry stays undefined in the list, and the
  // others subscribe all the same.
  const subscriptions = [
    qor.onNavigateChannel?.((slug, target) =>
      openPlace({
        kind: "channel",
        slug,
        messageId: target?.messageId ?? null,
        threadRootId: target?.threadRootId ?? null,
      }),
    ),
    qor.onConnectApp?.(({ appId, url }) => openPlace({ kind: "app-connection", appId, url })),
    qor.onNavigateCrewlineTask?.((id) => openPlace({ kind: "task", id })),
    qor.onNavigateRuns?.((id) => openPlace({ kind: "run", id })),
    qor.onNavigateScheduled?.((id) => openPlace({ kind: "scheduled", id })),
    qor.onNavigateMission?.((id) => openPlace({ kind: "mission", id })),
    qor.onNavigateAgentDraft?.((id) => openPlace({ kind: "agent-draft", id })),
    qor.onNavigateWorkObject?.(({ type, id }) => openPlace({ kind: type, id })),
    qor.onNavigateAgentConversation?.(({ slug, conversationId, messageId }) => {
      // A conversation is found only by both its slug and its id, so a push that lacks either
      // opens nothing.
      if (slug && conversationId) openPlace({ kind: "conversation", slug, conversationId, messageId });
    }),
    qor.onNavigateApprovals?.(() => openPlace({ kind: "approval" })),
  ];
  // Ends every subscription that was made; the optional call skips the undefined entries.
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe?.();
  };
}
