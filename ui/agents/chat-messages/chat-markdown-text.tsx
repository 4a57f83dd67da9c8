import { stripControlChars } from "@core";
import { memo, useMemo } from "react";
import Markdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { CodeBlock } from "../artifacts";
import { safeMarkdownComponents, visibleText } from "../text";
import { markdownPieces } from "../text/markdown-pieces";

const PLUGINS = [remarkGfm];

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

const Piece = memo(function Piece({ text, plain }: { text: string; plain: boolean }) {
  if (plain) return <p className="as-written">{text}</p>;
  return (
    <Markdown remarkPlugins={PLUGINS} components={COMPONENTS}>
      {text}
    </Markdown>
  );
});

/** Plain Markdown: signs that mean a person, a channel or a task elsewhere stay as the agent wrote them. */
export function ChatMarkdownText({ text }: { text: string }) {
  const pieces = useMemo(() => markdownPieces(stripControlChars(text)), [text]);
  return (
    <div className="text">
      {pieces.map((piece, index) => (
        <Piece key={index} {...piece} />
      ))}
    </div>
  );
}
