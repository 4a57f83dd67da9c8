import { Button, Icon } from "@core";
import { FolderCog } from "lucide-react";

export interface CodeTrustCardProps {
  label: string;
  busy: boolean;
  onKeep: () => void;
  onTrust: () => void;
}

/** Asked once for a folder: whether its own settings for Claude Code may be loaded. */
export const CodeTrustCard = ({ label, busy, onKeep, onTrust }: CodeTrustCardProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a field set has a look of its own
  <section className="ask" role="group" aria-label="Repo setup">
    <div className="ask-title">
      <Icon icon={FolderCog} />
      <span>Use this repo’s own Claude setup?</span>
    </div>
    <div className="ask-text">
      {label} may have hooks, MCP servers and a CLAUDE.md. Trusting the repo loads them, and its hooks and MCP servers
      run with your permissions. Without trust, Claude Code uses only your own settings.
    </div>
    <div className="ask-acts">
      <Button kind="primary" disabled={busy} onClick={onKeep}>
        Not now, use my settings
      </Button>
      <Button busy={busy} onClick={onTrust}>
        Trust this repo…
      </Button>
    </div>
  </section>
);
