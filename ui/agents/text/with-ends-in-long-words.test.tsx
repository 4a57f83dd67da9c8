/*
 * Renders Markdown to static HTML and checks both sides of the plugin: text that is slow to wrap
 * gets wbr elements and no other change, and text that wraps quickly gets none.
 */
import { renderToStaticMarkup } from "react-dom/server";
import Markdown from "react-markdown";
import { expect, it } from "vitest";
import { withEndsInLongWords } from "./with-ends-in-long-words";

const html = (text: string) => renderToStaticMarkup(<Markdown rehypePlugins={[withEndsInLongWords]}>{text}</Markdown>);
/**
 * Other tags vanish without leaving a blank, so "ab**cd**" counts as one word of four letters.
 */
const longestWord = (markup: string) =>
  Math.max(
    ...markup
      .replace(/<(?!wbr)[^>]*>/g, "")
      .split(/<wbr\/>|\s/)
      .map(({ length }) => length),
  );

it.each([
  ["an Arabic word", "س".repeat(3000)],
  ["a Thai text without a blank", "การประชุมวันนี้เราตกลงกันว่าจะสั่งกระจก".repeat(50)],
  ["a word with marks", "ab**cd**".repeat(500)],
  ["a long text of Greek and Latin letters", "Ω e ".repeat(3000)],
  ["a word of raw markup", `a<${"b".repeat(3000)}>`],
])("lets lines end in %s, which the browser takes long to lay out else", (_, text) => {
  const markup = html(text);
  // Parts hold at most 50 characters, but an escaped "<" counts as four here, so the limit leaves
  // some room.
  expect(longestWord(markup)).toBeLessThanOrEqual(60);
  expect(markup.replaceAll("<wbr/>", "")).toBe(renderToStaticMarkup(<Markdown>{text}</Markdown>));
});

it.each([
  ["words", "Some words that fill the paragraph. ".repeat(200)],
  ["a Chinese text", "今天会议决定的事项".repeat(500)],
  ["a picture that stands in the text itself", `See ![a plan](data:image/png;base64,${"A".repeat(9000)}) here`],
])("leaves %s as they are", (_, text) => expect(html(text)).not.toContain("<wbr"));
