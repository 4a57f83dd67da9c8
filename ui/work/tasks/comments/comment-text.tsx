import { cutText } from "@core";
import { FoldedMarkdown, LongText, TypedText } from "../../../agents";
import { showTask } from "../../../crewline";
import { hasAgentMention, type MentionPart, splitAgentMentions } from "./mentions";

export interface CommentTextProps {
  text: string;
  /** What the comments above it cost. */
  spent?: number;
}

const shownWords = ({ kind, value }: MentionPart) => (kind === "text" ? value : `@${value}`);

/** A comment's words. With an agent's name in them they are shown as they were typed. */
export function CommentText({ text, spent }: CommentTextProps) {
  if (!hasAgentMention(text)) return <FoldedMarkdown content={text} spent={spent} onTaskOpen={showTask} />;
  const draw = (most: number) => {
    const parts = splitAgentMentions(cutText(text, most));
    return (
      <TypedText text={parts.map(shownWords).join("")} spent={spent}>
        {parts.map((part, at) =>
          part.kind === "text" ? (
            part.value
          ) : (
            <span key={at} className="mention">
              {shownWords(part)}
            </span>
          ),
        )}
      </TypedText>
    );
  };
  return <LongText text={text}>{draw}</LongText>;
}
