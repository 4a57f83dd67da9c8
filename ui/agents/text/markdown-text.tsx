/*
 * Turns one piece of Markdown into React elements, with the app's own chips, embeds, code blocks
 * and images in place of plain HTML. `MarkdownText` shows a piece marked `plain` as it was written
 * and hands any other to the parser, which draws its tags through the table of components. What a
 * click does comes from the message context, not from props, so it reaches links and code even
 * where the memo skips a piece. Links to artifacts and work pass the URL filter first, or the
 * components would never see their addresses.
 */
import { safeLinkUrl } from "@core";
import { type ComponentProps, isValidElement, memo, type ReactNode } from "react";
import Markdown, { type Components, defaultUrlTransform, type ExtraProps } from "react-markdown";
import remarkGfm from "remark-gfm";
import { crewlineTaskIdFromUrl } from "../../crewline";
import { ArtifactChip, CodeBlock, parseArtifactLink } from "../artifacts";
import { WorkObjectEmbed } from "../work-objects";
import { renderInlineTokens } from "./inline-tokens";
import { parseWorkObjectLink } from "./link-policy";
import type { MarkdownPiece } from "./markdown-pieces";
import { useMessageContext } from "./message-context";
import { PlainText } from "./plain-text";
import { SafeImage } from "./safe-image";
import { SafeLink } from "./safe-link";
import { visibleText } from "./visible-text";
import { withEndsInLongWords } from "./with-ends-in-long-words";
import { withoutBreaksBetweenBlocks } from "./without-breaks-between-blocks";

type PropsOf<Tag extends "a" | "code" | "p" | "img" | "table"> = ComponentProps<Tag> & ExtraProps;

const keepOwnLinks = (url: string): string =>
  parseWorkObjectLink(url) || parseArtifactLink(url) ? url : defaultUrlTransform(url);

function MessageLink({ href, children }: PropsOf<"a">) {
  const { onTaskOpen } = useMessageContext();
  const artifactId = parseArtifactLink(href);
  if (artifactId) return <ArtifactChip id={artifactId}>{children}</ArtifactChip>;
  const ref = parseWorkObjectLink(href);
  if (ref) {
    return (
      <WorkObjectEmbed refId={ref} onTaskOpen={onTaskOpen}>
        {children}
      </WorkObjectEmbed>
    );
  }
  // The checked address serves only to find a task; without a task, or without a handler to open
  // one, the link is drawn as an ordinary one.
  const url = safeLinkUrl(href);
  const taskId = onTaskOpen && url ? crewlineTaskIdFromUrl(url) : null;
  if (onTaskOpen && taskId) {
    return (
      <button type="button" className="text-link" onClick={() => onTaskOpen(taskId)}>
        {children}
      </button>
    );
  }
  return <SafeLink href={href}>{children}</SafeLink>;
}

function MessageCode({ className, children }: PropsOf<"code">) {
  const { onOpenArtifact } = useMessageContext();
  const text = visibleText(children);
  // The parser sets a class only on a fenced block that names its language. Inline code and fences
  // without a language go on to `PlainCode`.
  if (className) {
    // Takes word characters only: `language-js` gives `js`, while `language-c++` gives `c`.
    const language = /language-(\w+)/.exec(className)?.[1];
    return <CodeBlock code={text.replace(/\n$/, "")} language={language} onOpenArtifact={onOpenArtifact} />;
  }
  return <PlainCode>{children}</PlainCode>;
}

/** Only a fenced block ends with a line break. */
const PlainCode = ({ children }: PropsOf<"code">) => (
  <code className={visibleText(children).endsWith("\n") ? "output scroll" : undefined}>{children}</code>
);

/** The one thing that a paragraph holds, when it is a link to a piece of work. */
function onlyWorkObject(children: ReactNode) {
  // A single child comes bare and several come as an array; wrapping and flattening makes a list
  // of both. Blank strings do not count, so a line break beside the link does no harm.
  const filled = [children].flat().filter((child) => typeof child !== "string" || child.trim() !== "");
  const [only] = filled;
  if (filled.length !== 1 || !isValidElement<{ href?: string; children?: ReactNode }>(only)) return null;
  const ref = parseWorkObjectLink(only.props.href);
  return ref && { ref, text: only.props.children };
}

/**
 * A link to work that stands alone becomes a block without a `p` around it; amid other words it
 * stays inline through `MessageLink`.
 */
function Paragraph({ children }: PropsOf<"p">) {
  const { onTaskOpen } = useMessageContext();
  const work = onlyWorkObject(children);
  if (!work) return <p>{renderInlineTokens(children)}</p>;
  return (
    <WorkObjectEmbed refId={work.ref} block onTaskOpen={onTaskOpen}>
      {work.text}
    </WorkObjectEmbed>
  );
}

const COMPONENTS: Components = {
  a: MessageLink,
  code: MessageCode,
  // `MessageCode` draws the whole block, so a `pre` around it would be one frame too many.
  pre: ({ children }) => children,
  p: Paragraph,
  img: ({ src, alt }) => <SafeImage src={src} alt={alt} />,
  table: ({ children }) => (
    <div className="table scroll">
      <table>{children}</table>
    </div>
  ),
  // These are the boxes of task lists. They show what the text says, and a click cannot change
  // them.
  input: ({ checked }) => (
    <span className="check">
      <input type="checkbox" checked={checked} disabled readOnly />
    </span>
  ),
};

/** Nobody copies or saves half of some code for the whole. */
const WITH_CUT_CODE: Components = { ...COMPONENTS, code: PlainCode };

const PLUGINS = [remarkGfm];
const HTML_PLUGINS = [withoutBreaksBetweenBlocks, withEndsInLongWords];

/** One piece of Markdown; it is read and drawn once for as long as its text stays the same. */
export const MarkdownText = memo(function MarkdownText(props: Omit<MarkdownPiece, "cost"> & { isCodeCut: boolean }) {
  const { text, definitions, plain, isCodeCut } = props;
  if (plain) return <PlainText text={text} />;
  const look = { urlTransform: keepOwnLinks, components: isCodeCut ? WITH_CUT_CODE : COMPONENTS };
  // Definitions draw nothing themselves; they let links such as `[the table][t]` find their
  // address. They end with a blank line, so the piece behind them starts a block of its own.
  return (
    <Markdown remarkPlugins={PLUGINS} rehypePlugins={HTML_PLUGINS} {...look}>
      {definitions + text}
    </Markdown>
  );
});
