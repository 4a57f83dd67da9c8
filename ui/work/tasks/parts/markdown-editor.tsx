/*
 * Lets someone write Markdown in a text area with command buttons, or see it rendered. The text
 * belongs to the parent: typing and commands both go out through onChange and come back as value,
 * while only the mode is kept here. A command reads the selection from the text area, so the
 * buttons prevent the default of mousedown, which would take the focus from it.
 */
import { IconButton, Segmented, TextArea } from "@core";
import { Bold, Code, Heading, Italic, Link, List, ListOrdered, type LucideIcon, TextQuote } from "lucide-react";
import { useRef, useState } from "react";
import { flushSync } from "react-dom";
import { ChannelMarkdown } from "../../../agents";
import { commitEdit } from "../../../channels";
import { applyMarkdown, type MarkdownCommand } from "./markdown-edit";

/**
 * The order here is the order of the buttons. Titles serve as React keys and accessible names, so
 * they must stay unique.
 */
const COMMANDS: readonly (MarkdownCommand & { icon: LucideIcon })[] = [
  { title: "Heading", icon: Heading, prefix: "## " },
  { title: "Bold", icon: Bold, wrap: ["**", "**"] },
  { title: "Italic", icon: Italic, wrap: ["_", "_"] },
  { title: "Code", icon: Code, wrap: ["`", "`"] },
  { title: "Link", icon: Link, wrap: ["[", "](url)"] },
  { title: "Bulleted list", icon: List, prefix: "- " },
  { title: "Numbered list", icon: ListOrdered, prefix: "1. " },
  { title: "Quote", icon: TextQuote, prefix: "> " },
];

const MODES = [
  { value: "write", label: "Write" },
  { value: "preview", label: "Preview" },
] as const;

export interface MarkdownDescriptionEditorProps {
  value: string;
  onChange: (value: string) => void;
  rows?: number;
  placeholder?: string;
  /** Names the box for those who don't see it. */
  label?: string;
  autoFocus?: boolean;
}

export function MarkdownDescriptionEditor(props: MarkdownDescriptionEditorProps) {
  const { value, onChange, rows = 5, placeholder, label = "Text", autoFocus = false } = props;
  const [mode, setMode] = useState<"write" | "preview">("write");
  const box = useRef<HTMLTextAreaElement | null>(null);
  // A new function on each render makes React call this with null and then the element again.
  // Keeping the last element through the null lets the focus be taken at the first mount only, and
  // not on a later render or on the way back from the preview.
  const focusOnce = (area: HTMLTextAreaElement | null) => {
    if (area && !box.current && autoFocus) area.focus();
    box.current = area ?? box.current;
  };
  const run = (command: MarkdownCommand) => {
    const area = box.current;
    if (!area) return;
    const edit = { value: area.value, start: area.selectionStart, end: area.selectionEnd };
    // flushSync renders the parent's new value before this callback returns, so the text area
    // already holds the new text when commitEdit goes on.
    commitEdit(area, applyMarkdown(edit, command), (next) => flushSync(() => onChange(next.value)));
  };
  return (
    <div className="markdown-editor">
      <div className="acts">
        <Segmented label="Editor" options={MODES} value={mode} onChange={setMode} />
        {mode === "write" &&
          COMMANDS.map(({ icon, ...command }) => (
            <IconButton
              key={command.title}
              icon={icon}
              label={command.title}
              size="sm"
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => run(command)}
            />
          ))}
      </div>
      {mode === "write" ? (
        <TextArea
          ref={focusOnce}
          rows={rows}
          aria-label={label}
          placeholder={placeholder}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      ) : value.trim() ? (
        <ChannelMarkdown content={value} />
      ) : (
        <p className="meta">Nothing to preview.</p>
      )}
    </div>
  );
}
