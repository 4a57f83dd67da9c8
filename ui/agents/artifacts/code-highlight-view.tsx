import "./artifacts.css";

export interface CodeHighlightViewProps {
  code: string;
  language?: string;
}

/** Code that scrolls in its own place. */
export function CodeHighlightView({ code, language = "text" }: CodeHighlightViewProps) {
  return (
    <pre className="output scroll code-view" data-language={language}>
      <code>{code}</code>
    </pre>
  );
}
