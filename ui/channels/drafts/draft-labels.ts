import { cutText } from "@core";

/** A draft on one line. */
export function draftPreview(text: string, limit = 140): string {
  const line = text.replace(/\s+/g, " ").trim();
  return line.length > limit ? `${cutText(line, limit - 1).trimEnd()}…` : line;
}

/** How long ago a draft was saved, as "5m ago". Empty without a time. */
export function formatDraftAge(time: number | undefined, now: number): string {
  if (!time) return "";
  const seconds = Math.max(0, Math.round((now - time) / 1000));
  if (seconds < 60) return "just now";
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`;
}
