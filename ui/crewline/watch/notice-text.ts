/*
 * Turns what the boards send into short plain text, and a notification into the notice that
 * pushWatchEvent stores.
 */
import { parseEngineTime, textOf } from "@core";
import type { CrewlineNotification } from "../records";
import type { TaskNotice } from "./watch-events";

const SNIPPET_LIMIT = 140;

/**
 * The cut comes after the whitespace is collapsed, so the 140 characters are spent on words.
 */
const plain = (text: string, marks: RegExp) =>
  text.replace(marks, " ").replace(/\s+/g, " ").trim().slice(0, SNIPPET_LIMIT);

/** A comment on one line, without its formatting. */
export const notificationPlainText = (text: string): string => plain(text, /[#>*`_~-]+/g);

/**
 * A time that cannot be read becomes 0.
 */
const timeOf = (iso: string | undefined) => parseEngineTime(iso) ?? 0;

/** Null for a notification that belongs to no task. */
export function notificationToWatchEvent(notification: CrewlineNotification): TaskNotice | null {
  const { id: notifId, taskId, type, title, message, createdAt, metadata } = notification;
  if (!taskId) return null;
  const notice = { taskId, title: title || undefined, notifId, ts: timeOf(createdAt) };
  if (type === "status_change") return { ...notice, kind: "status", status: textOf(metadata["to"]) };
  // Hyphens survive here, unlike in notificationPlainText: "re-open" stays whole. A missing title
  // or message leaves no stray dash.
  const snippet = plain([title, message].filter(Boolean).join(" — "), /[#>*`_~]+/g);
  return { ...notice, kind: "inbox", snippet };
}
