/*
 * Shows a code block from a message under a caption with its language, line count and buttons. The
 * same code text feeds the highlighted view, the download and the copy button, while the panel
 * button hands over the artifact that detectCodeArtifact made of it.
 */
import { Button, IconButton, useCopied } from "@core";
import { Check, Copy, Download, PanelRightOpen } from "lucide-react";
import { memo, useMemo } from "react";
import { countLines, detectCodeArtifact } from "./code-artifact";
import { CodeHighlightView } from "./code-highlight-view";
import { saveText } from "./save-text";
import "./artifacts.css";
import type { Artifact } from "./parse-artifacts";

export interface CodeBlockProps {
  code: string;
  language?: string;
  /**
   * Without this the panel button is left out, even for code that would make an artifact.
   */
  onOpenArtifact?: (artifact: Artifact) => void;
}

const COPIED_MS = 2000;

/** Code in a message: what it is, what one can do with it, and the code itself. */
export const CodeBlock = memo(function CodeBlock({ code, language, onOpenArtifact }: CodeBlockProps) {
  // Each detection that succeeds draws a new id, so the result is kept while code and language
  // stay the same. Otherwise a mere redraw would make another artifact of the same block.
  const artifact = useMemo(() => detectCodeArtifact(code, language), [code, language]);
  const lines = countLines(code);
  return (
    <figure className="code-block">
      <figcaption>
        <span className="mono">{language || "text"}</span>
        {lines > 1 && <span>{lines} lines</span>}
        <span className="grow" />
        {artifact && onOpenArtifact && (
          <IconButton icon={PanelRightOpen} label="Open in panel" size="sm" onClick={() => onOpenArtifact(artifact)} />
        )}
        <IconButton
          icon={Download}
          label="Download"
          size="sm"
          onClick={() => saveText(`code.${language || "txt"}`, code)}
        />
        <CopyCode code={code} />
      </figcaption>
      <CodeHighlightView code={code} language={language} />
    </figure>
  );
});

/**
 * Holds the copied state itself, so that a click on it redraws the button and not the whole block
 * with its highlighted code.
 */
function CopyCode({ code }: { code: string }) {
  const { copied, copy } = useCopied<"code">(COPIED_MS);
  return (
    <Button
      kind="quiet"
      small
      icon={copied ? Check : Copy}
      title={copied ? "Copied!" : "Copy code"}
      onClick={() => copy("code", code)}
    >
      {copied ? "Copied" : "Copy"}
    </Button>
  );
}
