import { AgentRing, agentCallName, Icon } from "@core";
import { Check, X } from "lucide-react";
import { memo, useDeferredValue } from "react";
import { type AgentTurnView, type Artifact, ChannelMarkdown, withoutOpenElement } from "../../agents";
import type { ActiveToolCall, ChannelSocketState } from "../realtime";
import type { Skin } from "../record";

interface StreamingLook {
  skin: Skin;
  /** How much of a tool's result shows. */
  resultLength: number;
  /** Stands after the name of a tool that runs. */
  ellipsis?: string;
  /** Stands beside the agent's name. */
  tag?: string;
  onOpenArtifact?: (artifact: Artifact) => void;
}

interface StreamingAgentRowProps extends StreamingLook {
  agentSlug: string;
  text: string;
  toolCall: ActiveToolCall | undefined;
  /** How far the run is, from 0 to 1, where it is known. */
  done: number | undefined;
}

const resultText = (result: unknown) => (typeof result === "string" ? result : JSON.stringify(result));

function ToolState({ call, resultLength, ellipsis }: { call: ActiveToolCall; resultLength: number; ellipsis: string }) {
  const hasResult = call.result !== undefined && call.result !== null && call.result !== "";
  if (!hasResult) {
    return (
      <div className="tool">
        <span className="tool-mark now" />
        <div className="cut">{`Calling ${call.toolName}${ellipsis}`}</div>
      </div>
    );
  }
  return (
    <div className="tool">
      <span className={call.isError ? "tool-mark failed" : "tool-mark"}>
        <Icon icon={call.isError ? X : Check} label={call.isError ? "✗" : "✓"} />
      </span>
      <div className="cut">{`${call.toolName}: ${resultText(call.result).slice(0, resultLength)}`}</div>
    </div>
  );
}

/** An agent while it answers: its tool and the text so far. */
const StreamingAgentRow = memo(function StreamingAgentRow(props: StreamingAgentRowProps) {
  const { agentSlug, toolCall, skin, resultLength, done, ellipsis = "...", tag, onOpenArtifact } = props;
  // Text that comes faster than it can be set is drawn in larger steps.
  const text = useDeferredValue(props.text);
  return (
    <article className="msg live" aria-label={`${agentCallName(agentSlug)} is answering`}>
      {skin === "new" ? (
        <AgentRing id={agentSlug} name={agentSlug} state="working" done={done} />
      ) : (
        <span className="avatar agent" aria-hidden="true">
          AI
        </span>
      )}
      <div className="msg-body">
        <div className="msg-head">
          <span className="author bot">{agentCallName(agentSlug)}</span>
          {tag && <span className="meta">{tag}</span>}
        </div>
        {toolCall && <ToolState call={toolCall} resultLength={resultLength} ellipsis={ellipsis} />}
        <ChannelMarkdown className="streamed" content={withoutOpenElement(text)} onOpenArtifact={onOpenArtifact} />
      </div>
    </article>
  );
});

export interface StreamingAgentsProps
  extends StreamingLook,
    Pick<ChannelSocketState, "streamingAgents" | "activeToolCalls"> {
  /** The thread that they answer in; null for the channel itself. */
  parentId: string | null;
  turns: readonly AgentTurnView[];
}

/** The agents that are writing in one thread. */
export function StreamingAgents({ parentId, streamingAgents, activeToolCalls, turns, ...look }: StreamingAgentsProps) {
  return Array.from(streamingAgents, ([agentSlug, streaming]) => {
    if ((streaming.parentId || null) !== parentId) return null;
    const call = activeToolCalls.get(agentSlug);
    const turn = turns.find((live) => live.agentSlug === agentSlug && (live.parentId || null) === parentId);
    return (
      <StreamingAgentRow
        key={agentSlug}
        agentSlug={agentSlug}
        text={streaming.text}
        toolCall={(call?.parentId || null) === parentId ? call : undefined}
        done={turn?.step && turn.maxSteps ? turn.step / turn.maxSteps : undefined}
        {...look}
      />
    );
  });
}
