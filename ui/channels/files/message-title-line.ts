import { cutText, sanitizeText } from "@core";
import { titleLineOf } from "../record";

const MAX_READ = 600;
const MAX_TITLE = 100;

export const messageTitleLine = (content: string): string =>
  cutText(titleLineOf(sanitizeText(content, MAX_READ)), MAX_TITLE) || "Message";
