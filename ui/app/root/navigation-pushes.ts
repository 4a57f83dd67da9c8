import {
  agentDraftsPath,
  canActAsAdmin,
  getUiMode,
  goTo,
  missionRoutePath,
  openWorkObjectLink,
  runRoutePath,
  windowStore,
} from "@core";
import type { AgentConversationRef, ChannelTarget, ConnectAppRequest, QorBridge } from "@shared/bridge";
import { afterSessionLoad } from "./session-load";

const APP_ID = /^[a-z0-9]+([._-][a-z0-9]+)*$/i;

const emit = (name: string, detail: unknown) => window.dispatchEvent(new CustomEvent(name, { detail }));

/** The new shell on screen takes some of the pushes itself. At the start its address is there long before it is. */
const isShellShown = () => window.location.hash.startsWith("#/chat") && document.querySelector(".shell") !== null;

function openChannel(slug: string, target: ChannelTarget | null | undefined): void {
  const messageId = target?.messageId ?? null;
  const threadRootId = target?.threadRootId ?? null;
  windowStore.set("qor:pendingChannel", slug);
  windowStore.set("qor:pendingMessage", messageId);
  windowStore.set("qor:pendingThread", threadRootId);
  goTo("/chat");
  emit("qor:select-channel", { slug, messageId, threadRootId });
}

function connectApp({ appId, url }: ConnectAppRequest): void {
  if (!APP_ID.test(appId)) return;
  windowStore.set("qor:connectApp", JSON.stringify({ appId, url }));
  goTo(`/apps/${appId}`);
  emit("qor:connect-app", { appId });
}

function openBoardTask(taskId: string): void {
  if (!taskId) return;
  if (getUiMode() === "new") {
    if (isShellShown()) return;
    windowStore.set("qor:pendingCwlTask", taskId);
    windowStore.set("qor:pendingCwlNav", "1");
    goTo("/chat");
    return;
  }
  afterSessionLoad(() => {
    if (!canActAsAdmin()) return;
    windowStore.set("qor:pendingCwlTask", taskId);
    goTo("/console/crewline");
    emit("qor:open-cwl-task", taskId);
  });
}

function openAgentConversation({ slug, conversationId, messageId }: Partial<AgentConversationRef>): void {
  if (!slug || !conversationId || getUiMode() !== "new" || isShellShown()) return;
  windowStore.set("qor:pendingAgentSlug", slug);
  windowStore.set("qor:pendingAgentConv", conversationId);
  windowStore.set("qor:pendingAgentMsg", messageId);
  goTo("/chat");
}

const openForAdmin = (route: string) => afterSessionLoad(() => canActAsAdmin() && goTo(route));

/** Turns what the host asks for (links, notifications, the tray) into routes and hand-offs. Gives the way to stop. */
export function followNavigationPushes(qor: Partial<QorBridge>): () => void {
  const subscriptions = [
    qor.onNavigateChannel?.(openChannel),
    qor.onConnectApp?.(connectApp),
    qor.onNavigateCrewlineTask?.(openBoardTask),
    qor.onNavigateRuns?.((traceId) => afterSessionLoad(() => goTo(runRoutePath(traceId, canActAsAdmin())))),
    qor.onNavigateScheduled?.((taskId) => goTo(`/scheduled?task=${encodeURIComponent(taskId)}`)),
    qor.onNavigateMission?.((missionId) => goTo(missionRoutePath(missionId))),
    qor.onNavigateAgentDraft?.((proposalId) => openForAdmin(agentDraftsPath(proposalId))),
    qor.onNavigateWorkObject?.(({ type, id }) => afterSessionLoad(() => openWorkObjectLink(type, id, canActAsAdmin()))),
    qor.onNavigateAgentConversation?.(openAgentConversation),
    qor.onNavigateApprovals?.(() => openForAdmin("/console/approvals")),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe?.();
  };
}
