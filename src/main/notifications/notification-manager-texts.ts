/*
 * Turns notification requests into the title, body, tag and timeout of a toast, without showing
 * anything or keeping state. Channel events branch by type into a message, a question or a table
 * of fixed wordings; the other requests each have one function. Missing or empty fields fall back
 * to general wording. The tag is built from the subject's id, and the timeout is "never" for what
 * waits on the user's answer.
 */
import type {
  ApprovalGateRequest,
  CrewlineNotifyRequest,
  RunNotifyRequest,
  ScheduledNotifyRequest,
} from "../../shared/bridge";
import type { NotificationOptions } from "../../shell";

type Toast = Pick<NotificationOptions, "title" | "body" | "tag" | "timeout">;

export interface ChannelNotification {
  /**
   * `string & {}` admits any other type while editors still suggest the listed ones; an unlisted
   * type reads "New activity".
   */
  type: "message" | "agent_complete" | "task_created" | "task_completed" | "ask_user" | (string & {});
  authorName?: string | null;
  authorType?: string | null;
  content?: string | null;
  /** User ids. */
  mentions?: string[];
  messageId?: string | null;
  /** The thread's root when the message is a reply. */
  parentId?: string | null;
  isDm?: boolean;
  /** An agent waits for the user, and the user has not demoted it. */
  urgent?: boolean;
}

const MESSAGE_CHARS = 100;
/** Where a file belongs in a message. */
const ATTACHMENT_MARKS = /\[attachment:att_[\w-]+\]/g;

const CHANNEL_EVENTS = new Map([
  ["agent_complete", { titleEnd: "", body: "Agent finished responding" }],
  ["task_created", { titleEnd: " — New Task", body: "A new task was created" }],
  ["task_completed", { titleEnd: " — Task Completed", body: "A task was completed" }],
]);

export function channelToast(slug: string, channelName: string, notification: ChannelNotification): Toast {
  // An urgent toast has a tag of its own, so it never shares one with the channel's ordinary
  // toasts.
  const base: Pick<Toast, "tag" | "timeout"> = notification.urgent
    ? { tag: `urgent-${slug}`, timeout: "never" }
    : { tag: `channel-${slug}`, timeout: "default" };
  const { type, authorName, content } = notification;
  const channel = `#${channelName}`;
  if (type === "message") return { ...base, title: messageTitle(channel, notification), body: messageBody(content) };
  if (type === "ask_user")
    return {
      ...base,
      title: `⚠️ @${authorName || "agent"} needs your input — ${channel}`,
      body: content || "An agent is waiting for your response",
    };
  const event = CHANNEL_EVENTS.get(type) ?? { titleEnd: "", body: "New activity" };
  // The event's own content wins over the table's body.
  return { ...base, title: channel + event.titleEnd, body: content || event.body };
}

function messageTitle(channel: string, { authorName, authorType, isDm, parentId }: ChannelNotification): string {
  const author = `${authorType === "agent" ? "@" : ""}${authorName ?? ""}`;
  return `${author}${isDm ? "" : ` in ${channel}`}${parentId ? " (thread reply)" : ""}`;
}

function messageBody(content: string | null | undefined): string {
  if (!content) return "";
  // The marks go before the length is measured, so they use up none of the 100 characters. Text
  // that is empty after that was only a file; 101 characters become 100 and three dots.
  const text = content.replace(ATTACHMENT_MARKS, "").trim() || "Sent a file";
  return text.length > MESSAGE_CHARS ? `${text.slice(0, MESSAGE_CHARS)}...` : text;
}

export function approvalToast({ approvalId, toolName, message }: ApprovalGateRequest): Toast {
  return {
    title: `⚠️ Approval needed: ${toolName}`,
    body: message || `An agent is waiting for approval to run "${toolName}".`,
    tag: `approval-${approvalId}`,
    timeout: "never",
  };
}

export function crewlineToast(request: CrewlineNotifyRequest): Toast {
  const { taskId, taskKey, title, kind, agentName, snippet, status } = request;
  // The key is preferred to the title, and an empty string falls through to the next choice.
  const label = (taskKey || title || "Task").slice(0, 120);
  const base = { tag: `cwl-${taskId}`, timeout: "default" } as const;
  if (kind === "status") {
    // "in_review" reads " → in review"; without a status the body is just "Status changed".
    const change = status ? ` → ${status.replaceAll("_", " ")}` : "";
    return { ...base, title: `🔔 ${label}`, body: `Status changed${change}` };
  }
  if (kind === "inbox") return { ...base, title: `🔔 ${label}`, body: (snippet || "Crewline update").slice(0, 200) };
  // Whatever is neither a status nor an inbox entry, a missing kind included, reads as an agent's
  // reply.
  return { ...base, title: `🤖 ${agentName || "Agent"} replied`, body: snippet ? `${label} — ${snippet}` : label };
}

export function runToast({ traceId, agentName, status }: RunNotifyRequest): Toast {
  const agent = agentName || "Agent";
  // Two statuses mean waiting; any other, or none, is worded as a started run.
  const isWaiting = status === "waiting" || status === "awaiting_input";
  return {
    title: isWaiting ? `⏸ ${agent} is waiting for you` : `▶ ${agent} run started`,
    body: isWaiting ? "The run is waiting for input." : "An unattended agent run is in progress.",
    tag: `run-${traceId}`,
    timeout: "default",
  };
}

export function scheduledToast({ runId, title, outcome, snippet }: ScheduledNotifyRequest): Toast {
  return {
    title: `${outcome || "Scheduled task"}: ${title || "Scheduled task"}`,
    body: snippet || "Open Scheduled to see the result.",
    tag: `scheduled-${runId}`,
    timeout: "default",
  };
}
