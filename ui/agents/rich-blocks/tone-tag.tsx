/*
 * Draws a short text in a span whose tone sets data-tone and the colour class; neutral has no
 * colour class, as toneClass gives null for it.
 */
import { mergeClassNames } from "@core";
import type { ReactNode } from "react";
import "./rich-blocks.css";
import { type BlockTone, toneClass } from "./tones";

export interface ToneTagProps {
  tone?: BlockTone;
  /**
   * Used as a class name as it is.
   */
  shape?: "tag" | "pill";
  title?: string;
  className?: string;
  children?: ReactNode;
}

/** A word that says how a thing stands. */
export const ToneTag = ({ tone = "neutral", shape = "tag", title, className, children }: ToneTagProps) => (
  <span className={mergeClassNames("tone-tag cut", shape, toneClass(tone), className)} data-tone={tone} title={title}>
    {children}
  </span>
);
