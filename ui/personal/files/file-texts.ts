/*
 * Makes the texts shown for a file and the question handed to an agent about it. Titles and run
 * labels come from elsewhere, so they pass through the core's quoting and prompt builder instead
 * of being pasted in raw. `askAboutFile` joins the two halves, picking the agent and drafting the
 * question, and returns whether the handover worked.
 */
import {
  type AgentConfig,
  buildSafeChatPrompt,
  dateFormat,
  ORCHESTRATOR_SLUG,
  quoteUntrustedText,
  timeText,
} from "@core";
import { handQuestionToAgent } from "../../channels";
import { artifactKindLabel } from "./artifact-kinds";
import type { ArtifactSummary } from "./artifact-list";

const KB = 1024;
const MB = KB * KB;

/**
 * Kilobytes are rounded to whole numbers and megabytes keep one decimal: 1536 bytes read "2 KB"
 * and 1048576 read "1.0 MB".
 */
export function formatFileListSize(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  return bytes < MB ? `${Math.round(bytes / KB)} KB` : `${(bytes / MB).toFixed(1)} MB`;
}

const FILE_TIME = dateFormat(undefined, {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

export const formatFileTime = (text: string): string => timeText(FILE_TIME, text);

export function artifactRunLabel({ runLabel, traceId }: ArtifactSummary): string {
  // The label is tested after quoting, so one that comes out empty falls through to the trace id,
  // and without that to "Unknown run".
  const label = quoteUntrustedText(runLabel, 80);
  if (label) return label;
  return traceId ? `Run ${quoteUntrustedText(traceId, 12)}` : "Unknown run";
}

export const fileHandoffDraft = ({ title, kind, id, traceId }: ArtifactSummary): string =>
  buildSafeChatPrompt({
    question: "Can you walk me through this file from a run and tell me what to do next?",
    blocks: [
      {
        label: "File (from a run)",
        fields: [
          ["Title", title],
          ["Type", artifactKindLabel(kind)],
          ["Artifact id", id],
          ...(traceId ? [["Run id", traceId] as const] : []),
        ],
        caps: { Title: 120, Type: 40, "Artifact id": 100, "Run id": 100 },
      },
    ],
  });

/**
 * Null is allowed for a list that is not there; the question then goes to the orchestrator, as it
 * does when no agent matches.
 */
type Agents = readonly Pick<AgentConfig, "id" | "slug">[] | null;

/** The agent that made the file, where the user may talk to it. */
export const fileQuestionTarget = ({ agentId }: ArtifactSummary, agents: Agents): string =>
  agents?.find(({ id }) => id === agentId)?.slug ?? ORCHESTRATOR_SLUG;

/** Opens the chat with the question about the file in its message box. */
export const askAboutFile = (file: ArtifactSummary, agents: Agents): boolean =>
  handQuestionToAgent(fileQuestionTarget(file, agents), fileHandoffDraft(file));
