import { stripControlChars } from "@core";
import { memo, useMemo } from "react";
import Markdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { CodeBlock } from "../artifacts";
import { safeMarkdownComponents, visibleText } from "../text";
import { type MarkdownPiece, markdownPieces } from "../text/markdown-pieces";
import { MarkdownPieces } from "../text/markdown-pieces-view";
import { PlainText } from "../text/plain-text";
import { withEndsInLongWords } from "../text/with-ends-in-long-words";

const PLUGINS = [remarkGfm];
const HTML_PLUGINS = [withEndsInLongWords];

const COMPONENTS: Components = {
  ...safeMarkdownComponents,
  pre: ({ children }) => children,
  code({ className, children }) {
    const text = visibleText(children);
    const language = /language-(\w+)/.exec(className ?? "")?.[1];
    // Only a fenced block ends with a line break.
    if (!language && !text.endsWith("\n")) return <code>{children}</code>;
    return <CodeBlock code={text.replace(/\n$/, "")} language={language} />;
  },
  table: ({ children }) => (
    <div className="table scroll">
      <table>{children}</table>
    </div>
  ),
};

/** Nothing is loaded for a text that may name any address. */
const WITHOUT_PICTURES: Components = { ...COMPONENTS, img: ({ alt }) => (alt ? <em>[image: {alt}]</em> : null) };

interface PieceProps extends Omit<MarkdownPiece, "cost"> {
  components: Components;
}

const Piece = memo(function Piece({ text, definitions, plain, components }: PieceProps) {
  if (plain) return <PlainText text={text} />;
  return (
    <Markdown remarkPlugins={PLUGINS} rehypePlugins={HTML_PLUGINS} components={components}>
      {definitions + text}
    </Markdown>
  );
});

export interface ChatMarkdownTextProps {
  text: string;
  /** Pictures are named, not shown. */
  withoutPictures?: boolean;
}

/** Plain Markdown: signs that mean a person, a channel or a task elsewhere stay as the agent wrote them. */
export function ChatMarkdownText({ text, withoutPictures }: ChatMarkdownTextProps) {
  const pieces = useMemo(() => markdownPieces(stripControlChars(text)), [text]);
  return (
    <div className="text">
      <MarkdownPieces pieces={pieces}>
        {({ cost: _, ...piece }, index) => (
          <Piece key={index} {...piece} components={withoutPictures ? WITHOUT_PICTURES : COMPONENTS} />
        )}
      </MarkdownPieces>
    </div>
  );
}
