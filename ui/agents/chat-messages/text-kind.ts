import { hasArtifactLink } from "../artifacts";

const WORK_OBJECT = /qor:\/\/(?:task|run|approval|deliverable)\//;
const TASK = /https?:\/\/\S{0,2000}[?&]task=[A-Za-z0-9][\w-]{7,}|\bTASK-\d+\b/;

/** Whether a reply holds more than Markdown: blocks, artifacts, or links to work. */
export const holdsObjects = (text: string, hasTasks: boolean): boolean =>
  text.includes("[block:") ||
  text.includes("<antArtifact") ||
  WORK_OBJECT.test(text) ||
  hasArtifactLink(text) ||
  (hasTasks && TASK.test(text));
