/*
 * Shows one artifact in a side pane: its icon, title and language in the head, the body below, and
 * a foot with copy, download and a line count. ArtifactPanel itself holds only the width. The
 * chosen tab lives in ArtifactBody and the copied mark in CopyButton, and the keys that
 * ArtifactPanel gives these two decide when each starts afresh. An html or svg body switches
 * between the sandboxed frame and the source, while other types show their source alone.
 */
import {
  Button,
  countText,
  Icon,
  IconButton,
  mergeClassNames,
  type PaneLayout,
  SidePane,
  TabPanel,
  Tabs,
  useCopied,
} from "@core";
import { Check, Copy, Download, Maximize2, Minimize2 } from "lucide-react";
import { useState } from "react";
import { ARTIFACT_KINDS, type Artifact, CodeHighlightView, saveText } from "../artifacts";
import { artifactDownloadName, artifactLanguage } from "./artifact-download";
import { SandboxedPreviewFrame } from "./sandboxed-preview-frame";
import "./artifact-panel.css";

const COPIED_MS = 2000;
const TABS = [
  { value: "preview", label: "Preview" },
  { value: "code", label: "Code" },
] as const;

export interface ArtifactPanelProps {
  artifact: Artifact;
  mode?: PaneLayout;
  /** Names the way back to what it stands in the place of. */
  backLabel?: string;
  onClose: () => void;
}

/** A page, picture, diagram or code that an agent has made, beside the messages. */
export function ArtifactPanel(props: ArtifactPanelProps) {
  const { artifact, mode = "split", backLabel = "Back to channel", onClose } = props;
  const { id, type, title, language, content } = artifact;
  // No key ties this to the artifact, so the width stays when the same panel is handed another
  // one.
  const [isWide, setWide] = useState(false);
  // Counts breaks plus one: empty content gives 1, and "a\n" gives 2.
  const lines = content.split("\n").length;
  // A type that has no entry in the table gets the look of code, so the head can still be drawn.
  const { icon } = ARTIFACT_KINDS[type] ?? ARTIFACT_KINDS.code;
  const head = (
    <>
      <Icon icon={icon} />
      <h2 className="grow cut">{title}</h2>
      {language && <span className="meta artifact-language">{language}</span>}
      {mode === "split" && (
        <IconButton
          icon={isWide ? Minimize2 : Maximize2}
          label={isWide ? "Narrow" : "Wide"}
          onClick={() => setWide(!isWide)}
        />
      )}
    </>
  );
  return (
    <SidePane
      mode={mode}
      label="Artifact"
      backLabel={backLabel}
      head={head}
      className={mergeClassNames("artifact-panel", isWide && "wide")}
      onClose={onClose}
    >
      <ArtifactBody key={`${id}:${type}`} artifact={artifact} />
      <footer className="artifact-foot">
        <CopyButton key={content} text={content} />
        <Button kind="quiet" small icon={Download} onClick={() => saveText(artifactDownloadName(artifact), content)}>
          Download
        </Button>
        <span className="grow" />
        <span className="meta">{countText(lines, "line")}</span>
      </footer>
    </SidePane>
  );
}

/** Another artifact begins on its own first tab. */
function ArtifactBody({ artifact }: Pick<ArtifactPanelProps, "artifact">) {
  const { type, content } = artifact;
  const hasPreview = type === "html" || type === "svg";
  // The starting value is read only on mounting. The key of id and type mounts a new body for
  // another artifact, while content that changes under the same id and type leaves the reader's
  // tab alone.
  const [tab, setTab] = useState<"preview" | "code">(hasPreview ? "preview" : "code");
  // Only an element so far: while the preview tab is shown it isn't placed in the tree, so no
  // source is highlighted.
  const code = <CodeHighlightView code={content} language={artifactLanguage(artifact)} />;
  if (!hasPreview) {
    return (
      <div className="scroll artifact-source">
        {type === "react" && <p className="meta">Preview isn't available for React components</p>}
        {code}
      </div>
    );
  }
  return (
    <>
      <Tabs id="artifact" label="Artifact" tabs={TABS} value={tab} onChange={setTab} />
      <TabPanel id="artifact" value={tab} className="scroll artifact-source">
        {tab === "preview" ? <SandboxedPreviewFrame artifact={artifact} /> : code}
      </TabPanel>
    </>
  );
}

/**
 * Keyed by its text in the foot, so changed content brings a new button, and "Copied!" can't stand
 * beside text that nobody has copied.
 */
function CopyButton({ text }: { text: string }) {
  const { copied, copy } = useCopied<"source">(COPIED_MS);
  return (
    <Button kind="quiet" small icon={copied ? Check : Copy} onClick={() => copy("source", text)}>
      {copied ? "Copied!" : "Copy"}
    </Button>
  );
}
