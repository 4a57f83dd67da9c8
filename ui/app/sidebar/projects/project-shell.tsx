/*
 * Draws the screen of one project: its name and location, the tabs, and a panel for a session, the
 * conversations or the files. What is open comes in through props, and changes go back through the
 * callbacks. The folder is looked up once here and shared by the repo chip, the session pane and
 * the files pane. Panes are hidden rather than unmounted when the tab changes, so a half-written
 * message survives.
 */
import { Banner, Icon, IconButton, TabPanel, Tabs, useProjectName } from "@core";
import { ChevronRight, Folder, FolderGit2, Settings } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { CodeFilesPane, CodeSessionPane, RepoChip, useCodeRoot, useCodeSession } from "../../../code";
import { ProjectSessionsLanding } from "./project-sessions-landing";
import type { ProjectTab } from "./use-project-controller";
import "./projects.css";

export interface ProjectShellProps {
  agentId: string;
  projectId: string;
  codeEnabled: boolean;
  tab: ProjectTab;
  /**
   * While this names an open session, the conversation stays mounted but hidden behind it.
   */
  sessionKey: string | null;
  conversationOpen: boolean;
  sessionNotice: string | null;
  /** The conversation, or the list of them. */
  children: ReactNode;
  onTab: (tab: ProjectTab) => void;
  onOpenProjectHome: () => void;
  onSettings?: () => void;
  /**
   * Without it the list of sessions is not shown either.
   */
  onNewSession?: () => void;
  onOpenSession: (key: string) => void;
  onRemoveSession: (key: string) => void;
}

/** A project: where one is in it, its conversations and coding sessions, and the files of its folder. */
export function ProjectShell(props: ProjectShellProps) {
  const { agentId, projectId, codeEnabled, sessionKey, conversationOpen, sessionNotice, onSettings } = props;
  const tabsId = useId();
  const name = useProjectName(agentId, projectId) ?? "Project";
  const session = useCodeSession(sessionKey);
  const root = useCodeRoot(projectId, codeEnabled);
  // With coding off there is no Files tab, so a tab "code" left over from before falls back to the
  // conversations.
  const tab = codeEnabled ? props.tab : "conversations";
  const [openedFilesOf, setOpenedFilesOf] = useState<string | null>(null);
  // The files pane is mounted on the first visit to its tab and then stays. Remembering the
  // project's id rather than a flag ends that with the project: after the files of "a", moving to
  // the conversations of "b" mounts no files pane, since "a" is not "b". The comparison also keeps
  // this from setting state in every render.
  if (tab === "code" && openedFilesOf !== projectId) setOpenedFilesOf(projectId);

  // On the home view the name is plain text; elsewhere it is the button that leads back there.
  const isHome = !session && !conversationOpen && tab === "conversations";
  const tabs = [
    {
      value: "conversations",
      label: session ? "Session" : conversationOpen ? "Conversation" : "Conversations",
    } as const,
    ...(codeEnabled ? [{ value: "code", label: "Files" } as const] : []),
  ];
  // An open conversation is the page's main part itself.
  const isMain = !conversationOpen || session !== undefined || tab !== "conversations";
  // The keys on the session pane and the files pane make a change of session or project mount a
  // new one, so no state carries over.
  return (
    <section
      className="screen project"
      data-testid="project-shell"
      role={isMain ? "main" : undefined}
      aria-label={name}
    >
      <header className="screen-head">
        <nav className="head-title grow" aria-label="Project location">
          <Icon icon={root.state.kind === "ready" ? FolderGit2 : Folder} />
          {isHome ? (
            <span className="cut" aria-current="page">
              {name}
            </span>
          ) : (
            <button type="button" className="cut" title="Back to the project" onClick={props.onOpenProjectHome}>
              {name}
            </button>
          )}
          {session && tab === "conversations" && (
            <>
              <Icon icon={ChevronRight} size="sm" />
              <span className="cut" aria-current="page">
                {session.title}
              </span>
            </>
          )}
        </nav>
        <RepoChip root={root} />
        {onSettings && <IconButton icon={Settings} label="Project settings" onClick={onSettings} />}
      </header>
      <Tabs id={tabsId} label="Project sections" tabs={tabs} value={tab} onChange={props.onTab} />
      {sessionNotice && <Banner tone="danger">{sessionNotice}</Banner>}
      <TabPanel id={tabsId} value={tab} className="project-panel">
        {codeEnabled && session && (
          <div hidden={tab !== "conversations"}>
            <CodeSessionPane key={session.key} projectId={projectId} entry={session} root={root} />
          </div>
        )}
        <div hidden={tab !== "conversations" || session !== undefined}>
          {codeEnabled && !conversationOpen && props.onNewSession && (
            <ProjectSessionsLanding
              projectId={projectId}
              activeKey={sessionKey}
              onNew={props.onNewSession}
              onOpen={props.onOpenSession}
              onRemove={props.onRemoveSession}
            />
          )}
          {props.children}
        </div>
        {codeEnabled && openedFilesOf === projectId && (
          <div hidden={tab !== "code"}>
            <CodeFilesPane key={projectId} projectId={projectId} root={root} />
          </div>
        )}
      </TabPanel>
    </section>
  );
}
