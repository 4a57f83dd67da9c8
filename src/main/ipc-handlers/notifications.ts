import type {
  ApprovalGateRequest,
  CrewlineNotifyRequest,
  DndSchedule,
  RunNotifyRequest,
  ScheduledNotifyRequest,
} from "../../shared/bridge";
import { isRecord } from "../../shared/is-record";
import type { HandlerRegistry } from "../../shell";
import {
  showApprovalNotification,
  showCrewlineNotification,
  showRunNotification,
  showScheduledNotification,
} from "../notifications/notification-manager";
import {
  getDemotedAgents,
  getDndSchedule,
  getNotifPrefs,
  isNotificationsEnabled,
  setAgentDemoted,
  setChannelMentionOnly,
  setChannelMuted,
  setDndSchedule,
  setNotificationsEnabled,
} from "../store/local-store";

const OK = { ok: true };

export function registerNotificationsIpc(registry: HandlerRegistry): void {
  registry.handle("qor:get-notif-prefs", () => getNotifPrefs());
  registry.handle("qor:set-channel-muted", (_event, slug: string, muted: boolean) => {
    setChannelMuted(slug, muted);
    return OK;
  });
  registry.handle("qor:set-channel-mention-only", (_event, slug: string, mentionOnly: boolean) => {
    setChannelMentionOnly(slug, mentionOnly);
    return OK;
  });
  registry.handle("qor:get-dnd-schedule", () => getDndSchedule());
  registry.handle("qor:set-dnd-schedule", (_event, schedule: DndSchedule) => {
    setDndSchedule(schedule);
    return OK;
  });
  registry.handle("qor:get-notifications-enabled", () => isNotificationsEnabled());
  registry.handle("qor:set-notifications-enabled", (_event, enabled: boolean) => {
    setNotificationsEnabled(enabled);
    return OK;
  });
  registry.handle("qor:set-agent-demoted", (_event, slug: unknown, demoted: boolean) => {
    if (typeof slug !== "string" || !slug) return { ok: false };
    setAgentDemoted(slug, demoted);
    return OK;
  });
  registry.handle("qor:get-demoted-agents", () => getDemotedAgents());

  /** A page may only ask: whether a notification appears, and how urgent it is, is the notification manager's to say. */
  const onRequest = <Request>(
    channel: string,
    read: (field: ReadField) => Request | null,
    show: (request: Request) => void,
  ) =>
    registry.handle(channel, (_event, payload: unknown) => {
      const request = read(fieldsOf(payload));
      if (!request) return { ok: false, error: "invalid payload" };
      show(request);
      return OK;
    });
  onRequest("qor:notify-approval-gate", approvalGateRequest, showApprovalNotification);
  onRequest("qor:notify-crewline", crewlineRequest, showCrewlineNotification);
  onRequest("qor:notify-run", runRequest, showRunNotification);
  onRequest("qor:notify-scheduled", scheduledRequest, showScheduledNotification);
}

/** A text field of a page's record, cut to the given length; anything but text counts as empty. */
type ReadField = (name: string, length?: number) => string;

export function fieldsOf(payload: unknown): ReadField {
  return (name, length) => {
    const value = isRecord(payload) ? payload[name] : undefined;
    return typeof value === "string" ? value.slice(0, length) : "";
  };
}

export function approvalGateRequest(field: ReadField): Required<ApprovalGateRequest> | null {
  const request = { approvalId: field("approvalId"), toolName: field("toolName"), message: field("message", 300) };
  return request.approvalId && request.toolName ? request : null;
}

export function crewlineRequest(field: ReadField): Required<CrewlineNotifyRequest> | null {
  const taskId = field("taskId");
  const kind = field("kind");
  if (!taskId) return null;
  return {
    taskId,
    taskKey: field("taskKey", 40),
    title: field("title", 160),
    kind: kind === "status" || kind === "inbox" ? kind : "agent_comment",
    agentName: field("agentName", 80),
    snippet: field("snippet", 200),
    status: field("status", 40),
  };
}

export function runRequest(field: ReadField): Required<RunNotifyRequest> | null {
  const request = { traceId: field("traceId", 80), agentName: field("agentName", 80), status: field("status", 40) };
  return request.traceId ? request : null;
}

export function scheduledRequest(field: ReadField): Required<ScheduledNotifyRequest> | null {
  const request = {
    runId: field("runId", 80),
    taskId: field("taskId", 80),
    title: field("title", 120),
    outcome: field("outcome", 40),
    snippet: field("snippet", 200),
  };
  return request.runId && /^[A-Za-z0-9_-]{1,80}$/.test(request.taskId) ? request : null;
}
