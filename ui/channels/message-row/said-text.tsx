import { cutText } from "@core";
import { FoldedMarkdown, LongText, TypedText } from "../../agents";
import { messageWords } from "../record";

export interface SaidTextProps {
  content: string;
  isAgent: boolean;
  /** What those above it in its list cost. */
  spent?: number;
}

/** What somebody wrote, where only the words of agents are read as Markdown. */
export function SaidText({ content, isAgent, spent }: SaidTextProps) {
  const text = messageWords(content);
  if (isAgent) return <FoldedMarkdown content={text} spent={spent} />;
  return <LongText text={text}>{(most) => <TypedText text={cutText(text, most)} spent={spent} />}</LongText>;
}
