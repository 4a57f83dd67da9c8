/*
 * Turns the assistant messages of a conversation into frames, one for each tool call or list of
 * workspace changes. One walk finds the steps, gives each an id and a status, and hands over a
 * function that builds the frame. The collector calls that function, while the signature uses id
 * and status alone, so both agree on which steps exist and in what order.
 */
import { cutText, stripControlChars } from "@core";
import { callOutcome, type DataPart, type ThreadMessage, type ToolCallPart, waitsForPerson } from "../chat-thread";
import { toolTitleCase } from "../tool-calls/tool-title-case";
import { asFields, type Fields } from "../wire-values";
import { frameArgsPreview, frameKindFor, frameValueText } from "./frame-kind";
import { type WorkspaceFrame, type WorkspaceFrameStatus, workspaceDiffOf } from "./workspace-frame";

const CONTENT_MAX = 6000;

/**
 * Views that open a frame make its id here too, so a change of this form has to stay in one place.
 */
export const messagePartFrameId = (messageId: string, partKey: string): string => `${messageId}:${partKey}`;

/** The key of the step that a list of changes belongs to. */
export const diffPartKey = (stepIndex: unknown): string | null =>
  typeof stepIndex === "number" ? `wsd_${stepIndex}` : null;

/** What the orchestrator reports in a part; null for parts of others. */
export const ossenDataOf = ({ name, data }: DataPart): Fields | null => (name === "ossen" ? asFields(data) : null);

const clean = (text: string | undefined) => (text === undefined ? undefined : stripControlChars(text));

function callFrame({ toolName: name, args: given, result, errorText }: ToolCallPart) {
  const args = asFields(given) ?? {};
  const toolName = stripControlChars(name) || "tool";
  const { kind, url, file } = frameKindFor(toolName, args);
  // A null result counts as none, and the error text takes its place.
  const output = result ?? errorText;
  // For a file tool the content it was given is shown before what it answered, which is often only
  // a short confirmation.
  const content = stripControlChars(frameValueText(kind === "editor" ? (args["content"] ?? output) : output));
  return {
    kind,
    toolName,
    label: toolTitleCase(toolName),
    url: clean(url),
    file: clean(file),
    content: content.length > CONTENT_MAX ? `${cutText(content, CONTENT_MAX)}\n…` : content,
    argsPreview: clean(frameArgsPreview(given)),
  };
}

export type EmitFrame = (id: string, status: WorkspaceFrameStatus, build: () => WorkspaceFrame) => void;

/** Finds the steps in a conversation, without building them. Answers whether a reply is still running. */
export function walkWorkspaceFrames(messages: readonly ThreadMessage[], emit: EmitFrame): boolean {
  let running = false;
  for (const message of messages) {
    if (message.role !== "assistant" || message.stored) continue;
    // Stays true once one reply runs, even if later messages are complete. Stored messages are
    // skipped above and do not count.
    running ||= message.status.type === "running";
    const ts = message.createdAt;
    let number = 0;
    for (const part of message.parts) {
      if (part.type === "data") {
        const data = ossenDataOf(part);
        const diff = data?.["kind"] === "workspace_diff" ? workspaceDiffOf(data) : null;
        if (!diff) continue;
        // Without a numeric step index the id rests on the position among the steps found so far
        // in this message: after two calls it ends in wsd_auto_2. The counter is shared with the
        // calls below and passes over parts that give no frame.
        const id = messagePartFrameId(message.id, diffPartKey(data?.["step_index"]) ?? `wsd_auto_${number}`);
        number++;
        const shown = { kind: "files", toolName: "workspace_diff", label: "Workspace changes", content: "" } as const;
        emit(id, "complete", () => ({ id, ...shown, diff, status: "complete", ts }));
      } else if (part.type === "tool-call" && !waitsForPerson(part.result)) {
        const id = messagePartFrameId(message.id, part.toolCallId || `tc_${number}`);
        number++;
        const status = callOutcome(part, message.status);
        emit(id, status, () => ({ id, ...callFrame(part), status, ts }));
      }
    }
  }
  return running;
}

export interface WorkspaceFramesReport {
  frames: WorkspaceFrame[];
  running: boolean;
}

export function collectWorkspaceFrames(messages: readonly ThreadMessage[]): WorkspaceFramesReport {
  const frames: WorkspaceFrame[] = [];
  const running = walkWorkspaceFrames(messages, (_id, _status, build) => frames.push(build()));
  return { frames, running };
}

/** Changes when a step comes, goes or ends. It is made for each streamed word, so it builds nothing. */
export function workspaceFramesSignature(messages: readonly ThreadMessage[]): string {
  // A running reply with one finished list of changes gives "R|m1:wsd_0:complete". New content
  // under the same id and status leaves the signature as it was.
  const steps: string[] = [];
  const running = walkWorkspaceFrames(messages, (id, status) => steps.push(`${id}:${status}`));
  return `${running ? "R" : "."}|${steps.join("|")}`;
}
