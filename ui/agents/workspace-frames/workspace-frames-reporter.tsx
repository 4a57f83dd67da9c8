import { useThreadReport } from "../chat-thread";
import {
  collectWorkspaceFrames,
  type WorkspaceFramesReport,
  workspaceFramesSignature,
} from "./collect-workspace-frames";

/** Tells the steps of the thread whenever one comes or ends. */
export function WorkspaceFramesReporter({ onReport }: { onReport: (report: WorkspaceFramesReport) => void }) {
  useThreadReport(workspaceFramesSignature, collectWorkspaceFrames, onReport);
  return null;
}
