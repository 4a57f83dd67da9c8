/*
 * Draws one tool call as a button with its outcome, its kind of workspace, its name and the most
 * telling argument. The kind comes from the same rule that builds the frame, so the row and the
 * computer agree. A press opens the frame through the workspace context and does nothing without
 * one. If the result names a task and the chat can open tasks, a second button leads there.
 */
import { Icon, mergeClassNames, StateLabel, stripControlChars, type Tone } from "@core";
import { Check, type LucideIcon, X } from "lucide-react";
import { useContext } from "react";
import { crewlineTaskIdFromToolResult } from "../../crewline";
import { ChatOpenTaskContext } from "../chat-messages/chat-contexts";
import type { ToolCallPart } from "../chat-thread";
import { toolTitleCase } from "../tool-calls";
import { asFields } from "../wire-values";
import { messagePartFrameId } from "./collect-workspace-frames";
import { frameArgsPreview, frameKindFor } from "./frame-kind";
import { WORKSPACE_FRAME_LABELS } from "./workspace-frame";
import { useWorkspaceFrames } from "./workspace-frames-context";
import "./workspace-frames.css";

interface Outcome {
  /**
   * The word is shown at the end of the row; the cue is the spoken name of the mark.
   */
  word: string;
  cue: string;
  mark?: LucideIcon;
  className?: string;
  tone?: Tone;
}

const DONE: Outcome = { word: "Done", cue: "Succeeded", mark: Check };
const FAILED: Outcome = { word: "Error", cue: "Failed", mark: X, className: "failed" };
/**
 * Has no mark, so its look rests on the class and the tone.
 */
const RUNNING: Outcome = { word: "Running", cue: "Running", className: "now", tone: "working" };
/**
 * A call that was left incomplete looks the same as a failed one; data-status on the button still
 * tells them apart.
 */
const OUTCOMES = { running: RUNNING, complete: DONE, error: FAILED, incomplete: FAILED };

export interface OssenToolFrameProps {
  messageId: string;
  part: ToolCallPart;
  status: keyof typeof OUTCOMES;
}

/** A step of the orchestrator in its conversation; a press shows it on its computer. */
export function OssenToolFrame({ messageId, part, status }: OssenToolFrameProps) {
  const { toolName, toolCallId, args, result } = part;
  const frames = useWorkspaceFrames();
  const openTask = useContext(ChatOpenTaskContext);
  // The result is looked at only when the chat has a way to open a task.
  const taskId = openTask && crewlineTaskIdFromToolResult(toolName, result);
  // Arguments that are not an object count as empty here, so the tool's name alone decides the
  // kind.
  const { kind, url, file } = frameKindFor(toolName, asFields(args) ?? {});
  const { word, cue, mark, className, tone } = OUTCOMES[status];
  // For a call with an id this equals the id that walkWorkspaceFrames gives its frame, which lets
  // the press find it and aria-pressed follow it.
  const frameId = messagePartFrameId(messageId, toolCallId);
  return (
    <>
      <button
        type="button"
        className="frame"
        title="Open in Ossen's Computer"
        aria-pressed={frames?.activeFrameId === frameId}
        data-status={status}
        onClick={() => frames?.openFrame(frameId)}
      >
        <span className={mergeClassNames("tool-mark", className)} role="img" aria-label={cue}>
          {mark && <Icon icon={mark} />}
        </span>
        <span className="frame-kind">{WORKSPACE_FRAME_LABELS[kind]}</span>
        <span className="cut">{toolTitleCase(stripControlChars(toolName))}</span>
        <span className="frame-what cut">{stripControlChars(url ?? file ?? frameArgsPreview(args))}</span>
        <StateLabel tone={tone}>{word}</StateLabel>
      </button>
      {openTask && taskId && (
        <button type="button" className="text-link call-task" onClick={() => openTask(taskId)}>
          Open task
        </button>
      )}
    </>
  );
}
