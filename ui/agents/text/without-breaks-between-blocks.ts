import type { ExtraProps } from "react-markdown";

type HtmlElement = NonNullable<ExtraProps["node"]>;
type HtmlNode = HtmlElement["children"][number];

const BLOCKS = new Set(["p", "ul", "ol", "li", "blockquote", "pre", "table", "hr", "h1", "h2", "h3", "h4", "h5", "h6"]);

const endsLine = (node: HtmlNode | undefined) => !node || (node.type === "element" && BLOCKS.has(node.tagName));

/**
 * The conversion to HTML puts line breaks of its own around the blocks of a list. Where a message keeps its writer's
 * breaks, these would show as empty lines.
 */
export const withoutBreaksBetweenBlocks = () => tidy;

function tidy(parent: Pick<HtmlElement, "children">) {
  parent.children = parent.children.filter(
    (node, at, all) => node.type !== "text" || node.value !== "\n" || !(endsLine(all[at - 1]) || endsLine(all[at + 1])),
  );
  for (const child of parent.children) if (child.type === "element" && child.tagName !== "pre") tidy(child);
}
