import { cutText, sanitizeText } from "@core";
import { withoutFormatting } from "../record";

const MAX_READ = 600;
const MAX_TITLE = 100;

/** The first line of a message that says something. */
export function messageTitleLine(content: string): string {
  const line = withoutFormatting(sanitizeText(content, MAX_READ))
    .split(/\r?\n/)
    .find((candidate) => candidate.trim());
  return line ? cutText(line.trim(), MAX_TITLE) : "Message";
}
