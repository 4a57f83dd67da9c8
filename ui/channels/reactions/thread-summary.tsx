import { AgentRing, Avatar, formatReplyAge } from "@core";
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
  const Kind = member?.member_type === "agent" ? AgentRing : Avatar;
  return <Kind id={member?.member_id} name={name} size="sm" title={name} />;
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
