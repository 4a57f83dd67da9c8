import { parseEngineTime } from "./parse-engine-time";

/** How long ago something was, in the largest whole unit: "5m ago". What is still ahead reads "just now". */
export function ageText(time: string | number, now = Date.now()): string {
  const at = parseEngineTime(time);
  if (at === null) return "";
  const minutes = Math.floor((now - at) / 60_000);
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/** How long something took or has taken, to the second: "51s", "2m 51s". */
export function formatElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}
