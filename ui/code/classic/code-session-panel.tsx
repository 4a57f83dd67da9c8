/*
 * Joins a session's controller with the classic look: the mode bar as its head, an introduction
 * and the wording of the first prompt. The controller comes from the caller, and this panel only
 * subscribes to its state. The first prompt starts a session for the given project and folder.
 */
import { EmptyState } from "@core";
import { Terminal } from "lucide-react";
import { CodeSessionView } from "../panes/code-session-view";
import type { CodeRootFlags } from "../session/root-modes";
import type { CodeSessionController } from "../session/session-controller";
import { useCodeSessionState } from "../session/use-code-sessions";
import { CodeModeBar } from "./code-mode-bar";

export interface CodeSessionPanelProps {
  ctl: CodeSessionController;
  projectId: string;
  rootId: string;
  label: string;
  /**
   * The folder's present flags, which decide the mode of the next session, not that of the running
   * one.
   */
  flags: CodeRootFlags;
  onFlagsChanged: () => void;
}

/** The one session that a folder has in the classic look. */
export function CodeSessionPanel({ ctl, projectId, rootId, label, flags, onFlagsChanged }: CodeSessionPanelProps) {
  // The mode is passed on only once the phase is past "idle" and "starting". Before that the bar
  // gets null and shows just the chip for the next session.
  const { phase, mode } = useCodeSessionState(ctl);
  return (
    <CodeSessionView
      place={rootId}
      ctl={ctl}
      onStart={(text) => ctl.start(projectId, rootId, text)}
      head={
        <CodeModeBar
          projectId={projectId}
          rootId={rootId}
          flags={flags}
          sessionMode={phase === "idle" || phase === "starting" ? null : mode}
          onChanged={onFlagsChanged}
        />
      }
      intro={
        <EmptyState icon={Terminal} title={`Start a session in ${label}`}>
          Ask Claude Code to work in this folder. Every edit and command waits for your Allow or Deny. The transcript
          stays on this computer and is lost when QOR closes.
        </EmptyState>
      }
      first={{
        label: "First prompt for a new session",
        placeholder: "What should Claude Code do in this folder?",
        button: "Start session",
      }}
      livePlaceholder="Message Claude Code"
    />
  );
}
