import { z } from "zod";

/** Neither a blank nor one of the letters that take no room: a name of nothing else would be a row without words. */
const VISIBLE = /[^\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/u;

export const isVisible = (text: string): boolean => VISIBLE.test(text);

/** Nobody sees control characters, and sent to a window each is six letters long. */
export const visibleText = (text: string): string => text.replace(/[^\P{Cc}\t\n\r]/gu, "");

/** What somebody calls a thing, without the blanks around it. */
export const nameUpTo = (longest: number, refusal?: string) =>
  z.string().overwrite(visibleText).trim().max(longest).refine(isVisible, refusal);

/** What people write about a thing, for others to read. */
export const wordsUpTo = (longest: number) => z.string().max(longest).overwrite(visibleText);
