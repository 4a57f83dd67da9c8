import { ChannelMarkdown } from "../../../agents";
import { showTask } from "../../../crewline";
import { hasAgentMention, splitAgentMentions } from "./mentions";

/** A comment's words. With an agent's name in them they are shown as they were typed. */
export function CommentText({ text }: { text: string }) {
  if (!hasAgentMention(text)) return <ChannelMarkdown content={text} onTaskOpen={showTask} />;
  return (
    <p className="text task-comment-plain">
      {splitAgentMentions(text).map((part, at) =>
        part.kind === "text" ? (
          part.value
        ) : (
          <span key={at} className="mention">
            @{part.value}
          </span>
        ),
      )}
    </p>
  );
}
