/*
 * Draws one reply of the agent. The message's parts are turned into segments, and Segment picks a
 * view for each by its kind: text, a single card, a block of calls and reasoning, work objects, or
 * a data part. The reply's status travels along, because a call with neither result nor error
 * takes its state from it. The actions appear once the reply has stopped running.
 */
import { mergeClassNames } from "@core";
import { memo, useContext, useMemo } from "react";
import type { ReplyStatus, ThreadMessage, ToolCallPart } from "../chat-thread";
import { AgentFace } from "../ossen/ossen-mark";
import { ToolCallCard, type ToolCallCardProps } from "../tool-calls";
import { WorkObjectEmbed } from "../work-objects";
import { OssenDataPartView, OssenToolFrame, ossenDataOf, useWorkspaceFrames } from "../workspace-frames";
import { AssistantText } from "./assistant-text";
import { ChatAgentContext, ChatOpenTaskContext } from "./chat-contexts";
import { AssistantActions } from "./message-actions";
import { ReasoningBlock } from "./reasoning-block";
import { type ReplySegment, replySegments, waitsForPerson } from "./reply-segments";
import { TurnFooter } from "./turn-footer";

export interface AssistantMessageProps {
  message: ThreadMessage;
  isLast: boolean;
}

/**
 * memo compares message and isLast by identity, so a growing reply has to arrive as a new message
 * object to be drawn again. Changes in the contexts read here get through regardless.
 */
export const AssistantMessage = memo(function AssistantMessage({ message, isLast }: AssistantMessageProps) {
  const { parts, status, id } = message;
  const agent = useContext(ChatAgentContext);
  const segments = useMemo(() => replySegments(parts), [parts]);
  const isRunning = status.type === "running";
  // The line below says already that the agent is at work.
  if (isRunning && segments.length === 0) return null;
  return (
    <article
      className={mergeClassNames("msg", isRunning && "live")}
      data-message-id={id}
      aria-label={`Message from ${agent.name}`}
      aria-busy={isRunning}
    >
      <AgentFace agent={agent} working={isRunning} waits={isLast && waitsForPerson(parts)} />
      <div className="msg-body">
        <div className="msg-head">
          <span className="author bot">{agent.name}</span>
        </div>
        {segments.map((segment, index) => (
          <Segment key={index} segment={segment} messageId={id} status={status} isEnd={index === segments.length - 1} />
        ))}
        <TurnFooter message={message} isLast={isLast} />
      </div>
      {!isRunning && <AssistantActions message={message} />}
    </article>
  );
});

interface SegmentProps {
  segment: ReplySegment;
  messageId: string;
  status: ReplyStatus;
  /**
   * True for the last segment, the only one whose text can still be growing.
   */
  isEnd: boolean;
}

function Segment({ segment, messageId, status, isEnd }: SegmentProps) {
  // Decides how calls in a block are drawn: OssenToolFrame where the hook finds frames, ToolPart
  // where it gives null. Single cards use ToolPart in both cases.
  const isInOssenView = useWorkspaceFrames() !== null;
  const openTask = useContext(ChatOpenTaskContext);
  switch (segment.kind) {
    // In a running reply of text, call, text, only the second text counts as streaming; the first
    // is finished.
    case "text":
      return (
        <AssistantText text={segment.part.text} messageId={messageId} streaming={isEnd && status.type === "running"} />
      );
    case "card":
      return <ToolPart part={segment.part} reply={status} />;
    // Calls and reasoning share a block in the order they came. Reasoning without a partId takes
    // its index as key.
    case "calls":
      return (
        <div className="calls ends-line">
          {segment.parts.map((part, index) =>
            part.type === "tool-call" && isInOssenView ? (
              <OssenToolFrame
                key={part.toolCallId}
                messageId={messageId}
                part={part}
                status={callStatus(part, status)}
              />
            ) : part.type === "tool-call" ? (
              <ToolPart key={part.toolCallId} part={part} reply={status} />
            ) : (
              <ReasoningBlock key={part.partId ?? index} text={part.text} />
            ),
          )}
        </div>
      );
    // The key joins type and id, so two objects of different types may share an id. A task is
    // labelled with its id, anything else with its type.
    case "objects":
      return segment.refs.map((ref) => (
        <WorkObjectEmbed key={`${ref.type}:${ref.id}`} refId={ref} block onTaskOpen={openTask ?? undefined}>
          {ref.type === "task" ? ref.id : ref.type}
        </WorkObjectEmbed>
      ));
    case "data":
      return <OssenDataPartView messageId={messageId} data={ossenDataOf(segment.part)} />;
  }
}

function callStatus({ result, errorText }: ToolCallPart, reply: ReplyStatus): ToolCallCardProps["status"] {
  // An error wins over a result. Both are compared with undefined, so a result of null, 0 or false
  // still counts as complete.
  if (errorText !== undefined) return "error";
  if (result !== undefined) return "complete";
  // Without an answer the call shares the fate of its reply: it runs while the reply runs, and
  // stays incomplete once that has ended.
  return reply.type === "running" ? "running" : "incomplete";
}

const ToolPart = ({ part, reply }: { part: ToolCallPart; reply: ReplyStatus }) => (
  <ToolCallCard
    toolName={part.toolName}
    args={part.args}
    result={part.result}
    errorText={part.errorText}
    status={callStatus(part, reply)}
  />
);
