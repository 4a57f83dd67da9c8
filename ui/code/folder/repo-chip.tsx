/*
 * Shows a project's folder as a small button with a menu, as an "Add folder" button while none is
 * bound, and as nothing while the state is off or loading. State and actions come from the handle
 * passed in; only the note is kept here. The menu is built from the current state, and actions
 * that answer with a text go through one runner, which puts that text beside the chip.
 */
import { Button, Icon, Menu, type MenuItem, useMenuButton, useNewest } from "@core";
import {
  Code,
  Folder,
  FolderCog,
  FolderOpen,
  FolderPen,
  RotateCw,
  Shield,
  Terminal,
  TriangleAlert,
} from "lucide-react";
import { useState } from "react";
import type { CodeRootHandle } from "./use-code-root";
import "./folder.css";

/** Runs an action of the menu; its text, if it has one, is shown beside the chip. */
export type RunNoted = (action: () => Promise<string | null>) => void;

/**
 * Choosing and reloading do not go through `run`: their outcome reaches the chip as a new state of
 * the handle, not as a text.
 */
export function repoChipMenuItems(root: CodeRootHandle, run: RunNoted): MenuItem[] {
  const { state, pick, reload, openExternal, setFlag } = root;
  const choose = () => void pick();
  if (state.kind !== "ready") {
    return [
      { key: "pick", label: "Choose folder…", icon: FolderPen, onSelect: choose },
      { key: "again", label: "Check again", icon: RotateCw, onSelect: () => void reload() },
    ];
  }
  // The early return leaves only the ready state, the one kind that has these flags.
  const { trusted, isolated } = state;
  return [
    { key: "vscode", label: "Open in VS Code", icon: Code, onSelect: () => run(() => openExternal("vscode")) },
    { key: "folder", label: "Open folder", icon: FolderOpen, onSelect: () => run(() => openExternal("folder")) },
    {
      key: "terminal",
      label: "Open terminal here",
      icon: Terminal,
      onSelect: () => run(() => openExternal("terminal")),
    },
    { key: "change", label: "Change folder…", icon: FolderPen, onSelect: choose },
    {
      key: "trusted",
      label: "Use this repo’s Claude setup",
      textValue: "Use this repo Claude setup",
      icon: FolderCog,
      role: "menuitemcheckbox",
      checked: trusted,
      disabled: isolated,
      separatorBefore: true,
      captionBefore: "Claude setup for new sessions",
      // Asks for the opposite of what the menu was built with: while `trusted` is false, this
      // calls setFlag("trusted", true). The tick follows the state, so it moves only after the
      // folder has been read again.
      onSelect: () => run(() => setFlag("trusted", !trusted)),
    },
    {
      key: "isolated",
      label: "Isolated (no Claude settings at all)",
      textValue: "Isolated",
      icon: Shield,
      role: "menuitemcheckbox",
      checked: isolated,
      // Stays enabled while isolation is on, since it is also the way to turn it off; the entry
      // above is disabled for that time.
      onSelect: () => run(() => setFlag("isolated", !isolated)),
    },
  ];
}

/** The folder of a project or a channel: its name, and a menu with what can be done with it. */
export function RepoChip({ root }: { root: CodeRootHandle }) {
  const { state, pick } = root;
  const { button, menu } = useMenuButton();
  const [note, setNote] = useState<string | null>(null);
  const begin = useNewest();
  // When two actions overlap, only the later one may write the note. Start A and then B, and a
  // late text from A is dropped.
  const run: RunNoted = (action) => {
    const isNewest = begin();
    setNote(null);
    // The catch stands before the last step, so a rejection is shown like a failure that was
    // returned as text.
    void action()
      .catch(() => "Something went wrong.")
      .then((text) => isNewest() && setNote(text));
  };

  // The hooks stand above these returns because React needs them to run in the same order on each
  // render.
  if (state.kind === "off" || state.kind === "loading") return null;
  if (state.kind === "none") {
    return (
      <Button small onClick={() => void pick()}>
        Add folder
      </Button>
    );
  }
  const isReady = state.kind === "ready";
  return (
    <>
      {note && (
        <span className="repo-note meta cut" role="status" title={note}>
          {note}
        </span>
      )}
      <Button
        kind="quiet"
        small
        className="repo-chip"
        title={isReady ? `${state.label}: folder on this computer` : state.message}
        {...button}
      >
        <Icon icon={isReady ? Folder : TriangleAlert} size="sm" className={isReady ? undefined : "tone-danger"} />
        <span className="cut">{isReady ? state.label : "Folder unavailable"}</span>
      </Button>
      {menu && <Menu label="Project folder" placement="bottom-end" items={repoChipMenuItems(root, run)} {...menu} />}
    </>
  );
}
