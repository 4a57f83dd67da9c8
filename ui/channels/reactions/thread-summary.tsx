import { type AgentRecord, AgentRing, Avatar, formatReplyAge, textOf, useAgentRecords } from "@core";
import type { ChannelMember, ChannelMessage } from "../record";
import { replyCountText } from "../thread/thread-replies";
import { distinctReplyAuthors } from "./reply-texts";

export interface ThreadSummaryProps {
  message: ChannelMessage;
  /** Tells people from agents, and gives them the colours that they have elsewhere. */
  members?: ChannelMember[];
  onOpen: () => void;
}

function Face({ name, members }: { name: string; members: ChannelMember[] | undefined }) {
  const member = members?.find((candidate) => candidate.name === name);
  if (!member) return <GuestFace name={name} />;
  const Kind = member.member_type === "agent" ? AgentRing : Avatar;
  return <Kind id={member.member_id} name={name} size="sm" title={name} />;
}

const idsByName = (records: readonly AgentRecord[]) =>
  new Map(records.map((record) => [textOf(record["name"]), textOf(record["id"])]));

/** Somebody who is no member: an agent that was called in, or a person who has left. */
function GuestFace({ name }: { name: string }) {
  const [agents] = useAgentRecords(idsByName);
  const Kind = agents.has(name) ? AgentRing : Avatar;
  return <Kind id={agents.get(name)} name={name} size="sm" title={name} />;
}

/** The thread under a message: who answers there, how often and since when. */
export function ThreadSummary({ message, members, onOpen }: ThreadSummaryProps) {
  const { replyAuthors = [], replyCount, lastReplyAt } = message;
  const { shown, extra } = distinctReplyAuthors(replyAuthors);
  const count = replyCountText(replyCount || 0);
  const age = lastReplyAt ? formatReplyAge(lastReplyAt) : "";
  return (
    <button
      type="button"
      className="thread-sum"
      aria-label={`${count}${age && `, last reply ${age}`}. Open thread`}
      onClick={onOpen}
    >
      {shown.length > 0 && (
        <span className="stack">
          {shown.map((name) => (
            <Face key={name} name={name} members={members} />
          ))}
          {extra > 0 && <span>{`+${extra}`}</span>}
        </span>
      )}
      <b>{count}</b>
      {age && <span>{`Last reply ${age}`}</span>}
      <span className="go">View thread</span>
    </button>
  );
}
