/*
 * Lists a project's coding sessions under a heading with a button for a new one, and explains what
 * they do while there are none. The sessions come from the code module's hook; opening, removing
 * and starting them is left to the parent.
 */
import { Button, Icon } from "@core";
import { Terminal } from "lucide-react";
import { CodeSessionRow, useProjectCodeSessions } from "../../../code";

export interface ProjectSessionsLandingProps {
  projectId: string;
  /**
   * Key of the open session, whose row is marked; null marks none.
   */
  activeKey: string | null;
  onNew: () => void;
  /**
   * Like onRemove, it gets the session's key and not its entry.
   */
  onOpen: (key: string) => void;
  onRemove: (key: string) => void;
}

/** The coding sessions of a project, above its conversations. */
export function ProjectSessionsLanding({ projectId, activeKey, onNew, onOpen, onRemove }: ProjectSessionsLandingProps) {
  const sessions = useProjectCodeSessions(projectId);
  return (
    <section className="project-sessions" aria-label="Claude Code sessions" data-testid="landing-sessions">
      <header>
        <Icon icon={Terminal} className="mark" />
        <h2 className="grow">Claude Code</h2>
        <Button small onClick={onNew}>
          New session
        </Button>
      </header>
      {sessions.length === 0 && (
        <p>Ask Claude Code to change code in this project’s folder. Every edit and command waits for your approval.</p>
      )}
      {sessions.map((entry) => (
        <CodeSessionRow
          key={entry.key}
          entry={entry}
          active={entry.key === activeKey}
          onOpen={() => onOpen(entry.key)}
          onRemove={() => onRemove(entry.key)}
        />
      ))}
    </section>
  );
}
