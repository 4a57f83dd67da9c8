import {
  Bold,
  CodeXml,
  Italic,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  SquareCode,
  Strikethrough,
  TextQuote,
} from "lucide-react";
import type { FormatKind } from "./format-text";

/** Pressed together with Ctrl or Command. */
export interface FormatKeys {
  /** A letter, or a digit by its place on the keyboard: with Shift it types something else. */
  key: string;
  shift?: boolean;
  alt?: boolean;
}

export interface FormatButton {
  kind: FormatKind;
  label: string;
  icon: LucideIcon;
  keys: FormatKeys;
}

export const FORMAT_BUTTON_GROUPS: readonly (readonly FormatButton[])[] = [
  [
    { kind: "bold", label: "Bold", icon: Bold, keys: { key: "B" } },
    { kind: "italic", label: "Italic", icon: Italic, keys: { key: "I" } },
    { kind: "strike", label: "Strikethrough", icon: Strikethrough, keys: { key: "X", shift: true } },
  ],
  [{ kind: "link", label: "Link", icon: Link, keys: { key: "U", shift: true } }],
  [
    { kind: "bullet", label: "Bulleted list", icon: List, keys: { key: "8", shift: true } },
    { kind: "ordered", label: "Numbered list", icon: ListOrdered, keys: { key: "7", shift: true } },
    { kind: "quote", label: "Quote", icon: TextQuote, keys: { key: "9", shift: true } },
  ],
  [
    { kind: "code", label: "Code", icon: CodeXml, keys: { key: "C", shift: true } },
    { kind: "codeblock", label: "Code block", icon: SquareCode, keys: { key: "C", shift: true, alt: true } },
  ],
];

export const FORMAT_BUTTONS = FORMAT_BUTTON_GROUPS.flat();
