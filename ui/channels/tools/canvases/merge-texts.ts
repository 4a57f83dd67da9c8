import { type Merged, mergeContents } from "../frame";

/** What people write in a canvas. */
export interface CanvasText {
  title: string;
  content: string;
}

export const isSameText = (one: CanvasText, other: CanvasText): boolean =>
  one.title === other.title && one.content === other.content;

/** What the user made of a text, together with what others have made of it since. */
export function mergeTexts(base: CanvasText, mine: CanvasText, theirs: CanvasText): Merged<CanvasText> {
  const { content, clashAt } = mergeContents(base.content, mine.content, theirs.content);
  return { text: { title: mine.title === base.title ? theirs.title : mine.title, content }, clashAt };
}
