import { LONG_TEXT, wrappingEffort } from "@core";
import type { ExtraProps } from "react-markdown";

type HtmlElement = NonNullable<ExtraProps["node"]>;
type HtmlNode = HtmlElement["children"][number];
type HtmlParent = Pick<HtmlElement, "children">;

/** An address of a thousand letters still is laid out quickly, and its lines fill up better as they are. */
const MAX_EFFORT = 1000 ** 2;
/** Cut at a blank where there is one. */
const PARTS = /.{1,50}(?:\s|$)|.{1,50}/gsu;

/** Lets the lines of a text end in its long words too, which the browser would lay out again and again. */
export const withEndsInLongWords = () => (text: HtmlParent) => {
  // A word may go on over several nodes.
  const letters = lettersOf(text);
  if (letters.length > LONG_TEXT || wrappingEffort(letters) > MAX_EFFORT) addEnds(text);
};

const lettersOf = ({ children }: HtmlParent): string =>
  children.map((node) => ("value" in node ? node.value : "children" in node ? lettersOf(node) : "")).join("");

const END: HtmlNode = { type: "element", tagName: "wbr", properties: {}, children: [] };

function addEnds(parent: HtmlParent) {
  parent.children = parent.children.flatMap((node): HtmlNode[] => {
    // Raw markup too: it shows as it was written.
    if ("value" in node) return (node.value.match(PARTS) ?? []).flatMap((value) => [{ type: "text", value }, END]);
    // The lines of code end where they were written to end.
    if (node.type === "element" && node.tagName !== "pre") addEnds(node);
    return [node];
  });
}
