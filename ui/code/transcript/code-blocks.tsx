/*
 * Shows code that may be long, cut to its first lines with a button for the rest, and builds the
 * view of an edit from two such blocks, the old text above the new one.
 */
import { LinkButton, mergeClassNames } from "@core";
import { useState } from "react";
import { clampLines, escapeInvisibleChars } from "./shown-text";

const CODE_BLOCK_CLAMP_LINES = 24;
const TONE_CLASSES = { add: "code-added", remove: "code-removed" };

export interface ClampedCodeBlockProps {
  text: string;
  tone?: "add" | "remove";
  /** Stands before each line. */
  prefix?: string;
}

/** The beginning of a text that somebody has to judge, and all of it on request. */
export function ClampedCodeBlock({ text, tone, prefix }: ClampedCodeBlockProps) {
  const [isOpen, setOpen] = useState(false);
  // Escaped before the cut, so the short and the full view show the same characters.
  const whole = escapeInvisibleChars(text);
  const { shown, hidden } = clampLines(whole, CODE_BLOCK_CLAMP_LINES);
  const lines = isOpen ? whole : shown;
  // With the m flag, ^ matches at each line start: "one\ntwo" with the prefix "+" becomes "+
  // one\n+ two". An empty text reads "(empty)", or shows the bare prefix if there is one.
  const marked = prefix ? lines.replace(/^/gm, `${prefix} `) : lines || "(empty)";
  return (
    <>
      <pre className={mergeClassNames("output code-text", tone && TONE_CLASSES[tone])}>
        {prefix && !whole ? prefix : marked}
      </pre>
      {hidden > 0 && (
        <LinkButton aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? "Show less" : `Show more (${hidden} more line${hidden > 1 ? "s" : ""})`}
        </LinkButton>
      )}
    </>
  );
}

export const CodeEditDiff = ({ oldString, newString }: { oldString: string; newString: string }) => (
  <>
    <ClampedCodeBlock text={oldString} tone="remove" prefix="-" />
    <ClampedCodeBlock text={newString} tone="add" prefix="+" />
  </>
);
