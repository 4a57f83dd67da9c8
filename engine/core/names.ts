import { z } from "zod";

/** Neither a blank nor one of the letters that take no room: a name of nothing else would be a row without words. */
const VISIBLE = /[^\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/u;

export const isVisible = (text: string): boolean => VISIBLE.test(text);

/** What somebody calls a thing, without the blanks around it. */
export const nameUpTo = (longest: number, refusal?: string) =>
  z.string().trim().max(longest).refine(isVisible, refusal);
