/*
 * Draws one tool call of a chat. ToolCallCard tries to read the result as each kind of special
 * card and returns the first that fits; otherwise GenericToolCall draws a line that opens to show
 * input, output and error. Question sends the user's answer through the thread and watches the
 * same thread for answers that failed. The agent, the conversation and the way to open a task come
 * from contexts, while mission and app cards come from slots that may be empty.
 */
import { Button, Icon, mergeClassNames, stripControlChars, TextParts } from "@core";
import { Calculator, Check, ChevronDown, ChevronRight, Clock, Globe, type LucideIcon, X } from "lucide-react";
import { memo, useContext, useId, useMemo, useState } from "react";
import { crewlineTaskIdFromToolResult } from "../../crewline";
import { appSlot } from "../app-slot";
import { ApprovalContainer } from "../approvals";
import { type AskUserAnswer, AskUserCard, askUserReplyText } from "../ask-user";
import { ChatAgentContext, ChatConversationIdContext, ChatOpenTaskContext } from "../chat-messages/chat-contexts";
import { messageText, useChatThread, useThreadState } from "../chat-thread";
import { ConnectionNeededCard, parseConnectionRequired } from "../connection-needed";
import { missionIdOf } from "../mission-id-of";
import { missionSlot } from "../mission-slot";
import { TeamNoteProposalCard, teamNoteProposalOf } from "../team-notes";
import { type AskResult, approvalOf, askOf } from "./tool-result";
import { toolTitleCase } from "./tool-title-case";
import "./tool-calls.css";

export interface ToolCallCardProps {
  toolName: string;
  args?: unknown;
  /** Absent while the call runs. */
  result?: unknown;
  status: "running" | "complete" | "error" | "incomplete";
  errorText?: string;
}

/** What the user sees of one tool call: what it asks of them, else a line that opens. */
export const ToolCallCard = memo(function ToolCallCard(props: ToolCallCardProps) {
  const { toolName, args, result } = props;
  const agent = useContext(ChatAgentContext);
  // Everything is read before the first return, because hooks have to run in the same order on
  // each render. Moving one of these below a return would break that as soon as a running call
  // gets its result.
  const connection = useMemo(() => parseConnectionRequired(result), [result]);
  const ask = useMemo(() => askOf(result), [result]);
  const approval = useMemo(() => approvalOf(toolName, args, result), [toolName, args, result]);
  const proposal = useMemo(() => missionSlot.parts?.proposalCard(toolName, result), [toolName, result]);
  const suggestion = useMemo(
    () => appSlot.parts?.suggestionCard(toolName, result, agent.name || agent.slug),
    [toolName, result, agent],
  );
  const teamNote = useMemo(() => teamNoteProposalOf(toolName, result), [toolName, result]);

  // The order decides when a result fits several cards. One that holds a complete question and
  // also has approval_required set to true shows the question, not the approval.
  if (proposal) return proposal;
  if (suggestion) return suggestion;
  // The key ties the card's state to one proposal, so a proposal with another id starts with a
  // fresh card.
  if (teamNote) return <TeamNoteProposalCard key={teamNote.id} proposal={teamNote} agent={agent.slug} />;
  if (connection) return <ConnectionNeededCard agentSlug={agent.slug} view={connection} />;
  if (ask) return <Question ask={ask} />;
  if (approval) return <ApprovalContainer {...approval} agentName={agent.name} />;
  // The special cards are chosen without looking at status; status and errorText matter only from
  // here on.
  return <GenericToolCall {...props} />;
});

/** Its answer is the user's next message: one that never got there is no answer yet, and is sent again below. */
function Question({ ask }: { ask: AskResult }) {
  const thread = useChatThread();
  const agent = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const { requestId, payload } = ask;
  // Built with an empty answer, this is the start by which a message is recognised as a reply to
  // this question, whatever was answered.
  const beginning = askUserReplyText(payload.title, requestId, "");
  // The request id anywhere in the text is enough too, so a reply that begins otherwise is still
  // matched.
  const isAnswer = (text: string) => text.startsWith(beginning) || text.includes(requestId);
  // Only a failed message counts as lost; an unheard one with another status does not. While a
  // lost answer exists, the card gets no onRespond, so a second answer is not sent from here
  // beside the failed one.
  const isLost = useThreadState(() =>
    thread.unheard().some(([message, { status }]) => status.type === "failed" && isAnswer(messageText(message))),
  );
  const respond = (_: string, answer: AskUserAnswer) =>
    thread.append(askUserReplyText(payload.title, requestId, answer));
  return (
    <AskUserCard
      {...ask}
      agentSlug={agent.slug || "agent"}
      conversationId={conversationId}
      onRespond={isLost ? undefined : respond}
    />
  );
}

/**
 * Running and incomplete calls have no icon here; a class on the mark and the spoken label tell
 * them apart.
 */
const MARKS: Partial<Record<ToolCallCardProps["status"], LucideIcon>> = { complete: Check, error: X };
const MARK_WORDS = { running: "Running", complete: "Done", error: "Failed", incomplete: "Not finished" };

const TOOL_ICONS: Record<string, LucideIcon> = { calculator: Calculator, web_fetch: Globe, current_datetime: Clock };

/**
 * JSON.stringify gives undefined for a value such as undefined or a function, which becomes empty
 * text here.
 */
const asText = (value: unknown): string =>
  typeof value === "string" ? stripControlChars(value) : (JSON.stringify(value, null, 2) ?? "");

/**
 * The default for args replaces only undefined: a call without args shows "{}" as its input, while
 * null shows as "null".
 */
function GenericToolCall({ toolName, args = {}, result, status, errorText }: ToolCallCardProps) {
  const [open, setOpen] = useState(false);
  const detailsId = useId();
  const openTask = useContext(ChatOpenTaskContext);
  // Without a way to open tasks the result is not searched for one, and the button below is left
  // out.
  const taskId = openTask && crewlineTaskIdFromToolResult(toolName, result);
  // An unfilled slot gives an undefined component, which is why each use below checks for it
  // first.
  const { MissionCard } = missionSlot.parts ?? {};
  const missionId = missionIdOf(result);
  const { slug: agentSlug } = useContext(ChatAgentContext);
  const { ResultHeader, ResultWidget } = appSlot.parts ?? {};
  const mark = MARKS[status];
  // Tool names come from outside this table, so inherited keys must not match: "constructor" would
  // otherwise yield a function of Object.prototype as its icon.
  const toolIcon = Object.hasOwn(TOOL_ICONS, toolName) ? TOOL_ICONS[toolName] : undefined;
  return (
    <div className="call" data-testid="tool-call" data-status={status}>
      {ResultHeader && <ResultHeader toolName={toolName} agentSlug={agentSlug} />}
      <button
        type="button"
        className="tool"
        aria-expanded={open}
        aria-controls={open ? detailsId : undefined}
        onClick={() => setOpen(!open)}
      >
        <span
          className={mergeClassNames(
            "tool-mark",
            status === "error" && "failed",
            status === "running" && "now",
            status === "incomplete" && "thought",
          )}
          role="img"
          aria-label={MARK_WORDS[status]}
        >
          {mark && <Icon icon={mark} />}
        </span>
        {toolIcon && <Icon icon={toolIcon} size="sm" />}
        {toolTitleCase(stripControlChars(toolName))}
        <Icon icon={open ? ChevronDown : ChevronRight} size="sm" />
      </button>
      {open && (
        <dl className="io" id={detailsId}>
          <Details name="Input" text={asText(args)} />
          {result !== undefined && <Details name="Output" text={asText(result)} />}
          {status === "error" && errorText && <Details name="Error" text={stripControlChars(errorText)} />}
        </dl>
      )}
      {ResultWidget && status === "complete" && (
        <ResultWidget toolName={toolName} agentSlug={agentSlug} result={result} args={args} />
      )}
      {openTask && taskId && (
        <Button kind="quiet" small flush onClick={() => openTask(taskId)}>
          Open task
        </Button>
      )}
      {MissionCard && missionId && <MissionCard missionId={missionId} />}
    </div>
  );
}

const Details = ({ name, text }: { name: string; text: string }) => (
  <div>
    <dt>{name}</dt>
    <dd className="output scroll">
      <TextParts text={text} />
    </dd>
  </div>
);
