/*
 * Shows the bound folder's name with buttons to open it elsewhere or to change it. It holds no
 * state: clicks go to the callbacks, and the outcome comes back as `notice`.
 */
import { Button, Icon } from "@core";
import { Folder } from "lucide-react";
import type { HandOffTarget } from "../folder/use-code-root";

export interface CodeFolderBarProps {
  label: string;
  /**
   * With null, no status line is rendered.
   */
  notice: string | null;
  onOpen: (target: HandOffTarget) => void;
  onPick: () => void;
}

/**
 * Each pair is the target handed to `onOpen` and the button's text. The buttons appear in this
 * order.
 */
const TARGETS: [HandOffTarget, string][] = [
  ["vscode", "Open in VS Code"],
  ["folder", "Open folder"],
  ["terminal", "Open terminal here"],
];

export const CodeFolderBar = ({ label, notice, onOpen, onPick }: CodeFolderBarProps) => (
  <div className="code-folder-bar">
    <div className="acts">
      <Icon icon={Folder} />
      <b className="strong cut" title={label}>
        {label}
      </b>
      <span className="meta">Read-only</span>
      <span className="grow" />
      {TARGETS.map(([target, name]) => (
        <Button key={target} kind="quiet" small onClick={() => onOpen(target)}>
          {name}
        </Button>
      ))}
      <Button kind="quiet" small onClick={onPick}>
        Change folder
      </Button>
    </div>
    {notice && <p role="status">{notice}</p>}
  </div>
);
