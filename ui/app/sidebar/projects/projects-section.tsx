/*
 * Shows the Projects group of the sidebar: an agent's projects with their items, then the folders
 * that belong elsewhere. ProjectsSection keeps whether the group is open and whether a project is
 * being named; ProjectRows loads the projects and holds the menu and the deletion to confirm;
 * ProjectItems fills the active row. Creating, deleting and starting a conversation in another
 * project finish later than the click, so they act through the latest props or an effect.
 */
import { Bones, Row, SIDEBAR_CONVERSATION_LIMIT } from "@core";
import { MessagesSquare } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { CodeSessionRow, useProjectCodeSessions, useProjectsNeedingYou } from "../../../code";
import { ConversationList, type ConversationListProps } from "../conversations/conversation-list";
import { DeleteConfirm } from "../rows/delete-confirm";
import { SidebarFailure } from "../rows/sidebar-failure";
import { SidebarSectionHeader } from "../rows/sidebar-section-header";
import { useLatestIfShown } from "../rows/use-latest-if-shown";
import { CodeBindingRow } from "./code-binding-row";
import { NewProjectField } from "./new-project-field";
import { ProjectNewMenu } from "./project-new-menu";
import { ProjectRow } from "./project-row";
import { type AgentProject, useAgentProjects } from "./use-agent-projects";
import type { ProjectHomeNav } from "./use-project-controller";

type ConversationProps = Omit<ConversationListProps, "projectId" | "searchable" | "limit" | "before" | "empty">;

export interface ProjectsSectionProps extends ConversationProps {
  activeProjectId: string | null;
  /** Only the folders on this computer are shown. */
  hidesProjects: boolean;
  /**
   * Absent where coding is off; then there are no folders, sessions or session menu item.
   */
  code?: ProjectHomeNav;
  /**
   * Null stands for all conversations, outside any one project.
   */
  onProjectChange: (id: string | null) => void;
  onProjectSettings?: (id: string) => void;
}

/** An agent's projects with what is in them, and the folders that belong to others. */
export function ProjectsSection(props: ProjectsSectionProps) {
  const { hidesProjects, code } = props;
  const [isOpen, setOpen] = useState(true);
  const [isNaming, setNaming] = useState(false);
  const startNaming = () => {
    // The field is drawn inside the group, so a folded group has to open first.
    setOpen(true);
    setNaming(true);
  };
  // The key on the agent gives another agent fresh rows, with no menu or deletion left over from
  // the one before; whether a project is being named is held above them and stays.
  return (
    <div className="side-group">
      <SidebarSectionHeader
        label="Projects"
        open={isOpen}
        onToggle={() => setOpen(!isOpen)}
        onAdd={hidesProjects ? undefined : startNaming}
        addTitle="New project"
        dataKey="projects"
      />
      {isOpen && !hidesProjects && (
        <ProjectRows key={props.agentId} {...props} isNaming={isNaming} endNaming={() => setNaming(false)} />
      )}
      {isOpen && code && code.otherRows.length > 0 && (
        <>
          <p className="side-caption">{hidesProjects ? "Folders on this computer" : "Other agents"}</p>
          {code.otherRows.map((row) => (
            <CodeBindingRow
              key={row.rootId}
              row={row}
              onOpen={code.onOpenRow}
              onRemove={code.onRemoveRow}
              onRetry={code.onRetry}
            />
          ))}
        </>
      )}
    </div>
  );
}

interface ProjectRowsProps extends ProjectsSectionProps {
  isNaming: boolean;
  endNaming: () => void;
}

function ProjectRows(props: ProjectRowsProps) {
  const { agentId, activeProjectId, code, isNaming, endNaming, onProjectChange, onProjectSettings } = props;
  // Creating and deleting may answer after later renders, or after the rows are gone, so their
  // callbacks read the props from here.
  const latest = useLatestIfShown(props);
  const { loaded, writes, create, remove } = useAgentProjects(agentId);
  const needingYou = useProjectsNeedingYou();
  // One menu serves all rows: a press on the same project's plus closes it, a press on another
  // moves it there. The project id also keys the menu.
  const [newMenu, setNewMenu] = useState<{ projectId: string; anchor: HTMLElement } | null>(null);
  const [deleting, setDeleting] = useState<AgentProject | null>(null);
  const startConversationIn = useConversationIn(activeProjectId, onProjectChange, props.onNewConversation);
  // Handed to every row alike; a row heeds it while it is active.
  const isItemOpen = props.activeConversationId !== null || Boolean(code?.activeSessionKey);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the menu belongs to what was open
  useEffect(() => setNewMenu(null), [activeProjectId]);

  return (
    <>
      {isNaming && (
        <NewProjectField
          busy={writes.running("create")}
          onCancel={endNaming}
          onCreate={(name) =>
            agentId &&
            create(name, (project) => {
              // Reached on success alone, so after a failure the field stays with its text and the
              // error appears below.
              endNaming();
              latest.current?.onProjectChange(project.id);
            })
          }
        />
      )}
      {writes.error && <SidebarFailure>{writes.error}</SidebarFailure>}
      <Row
        icon={MessagesSquare}
        label="All conversations"
        className={activeProjectId === null ? "open" : undefined}
        aria-pressed={activeProjectId === null}
        onClick={() => onProjectChange(null)}
      />
      {loaded.error && <SidebarFailure onRetry={() => void loaded.reload()}>{loaded.error}</SidebarFailure>}
      {loaded.loading && !loaded.value && <Bones count={2} label="Loading…" />}
      {loaded.value?.map((project) => (
        <ProjectRow
          key={project.id}
          project={project}
          active={project.id === activeProjectId}
          itemOpen={isItemOpen}
          bound={code?.boundProjectIds.has(project.id) ?? false}
          needsYou={needingYou.has(project.id)}
          isNewMenuOpen={newMenu?.projectId === project.id}
          busy={writes.running(project.id)}
          onOpen={() => onProjectChange(project.id)}
          onNew={(anchor) => setNewMenu(newMenu?.projectId === project.id ? null : { projectId: project.id, anchor })}
          onSettings={onProjectSettings && (() => onProjectSettings(project.id))}
          onDelete={() => setDeleting(project)}
        >
          {(searchable) => <ProjectItems {...props} projectId={project.id} searchable={searchable} />}
        </ProjectRow>
      ))}
      {newMenu && (
        <ProjectNewMenu
          key={newMenu.projectId}
          anchor={newMenu.anchor}
          codeEnabled={code !== undefined}
          onClose={() => setNewMenu(null)}
          onConversation={() => startConversationIn(newMenu.projectId)}
          onSession={() => code?.onNewSession(newMenu.projectId)}
        />
      )}
      {deleting && (
        <DeleteConfirm
          message="Delete this project and all its data?"
          onCancel={() => setDeleting(null)}
          onConfirm={() => {
            // The dialog closes before the request is sent; the callback still holds the project
            // it was opened for.
            setDeleting(null);
            remove(deleting, () => {
              // By now another project may be open, which must not be closed.
              if (latest.current?.activeProjectId === deleting.id) latest.current.onProjectChange(null);
            });
          }}
        />
      )}
    </>
  );
}

/** Starts a conversation in a project, which has to be the open one first. */
function useConversationIn(
  activeProjectId: string | null,
  onProjectChange: (id: string) => void,
  onNewConversation: () => void,
) {
  // The project that was asked for and is not open yet.
  const awaited = useRef<string | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another open project counts
  useEffect(() => {
    // Without the null check, the first run with no open project would compare null with null and
    // start a conversation.
    const isThere = awaited.current !== null && awaited.current === activeProjectId;
    // Forgotten on any change of project: if "b" was awaited and "c" opened, a later visit to "b"
    // starts nothing.
    awaited.current = null;
    if (isThere) onNewConversation();
  }, [activeProjectId]);
  return (projectId: string) => {
    // The open project does not change here, so the effect would not run; the conversation starts
    // at once.
    if (projectId === activeProjectId) return onNewConversation();
    awaited.current = projectId;
    onProjectChange(projectId);
  };
}

interface ProjectItemsProps extends ProjectsSectionProps {
  projectId: string;
  searchable: boolean;
}

/** The coding sessions and conversations of the open project. */
function ProjectItems({ projectId, searchable, code, ...conversations }: ProjectItemsProps) {
  // The hook has to be called in every render, so null stands for no project when coding is off.
  const sessions = useProjectCodeSessions(code ? projectId : null);
  const rows =
    code && sessions.length > 0
      ? sessions.map((entry) => (
          <CodeSessionRow
            key={entry.key}
            entry={entry}
            active={entry.key === code.activeSessionKey}
            onOpen={() => code.onOpenSession(entry.key)}
            onRemove={() => code.onRemoveSession(entry.key)}
          />
        ))
      : undefined;
  // Sessions use up places of the sidebar's limit: three of them leave room for three fewer
  // conversations, and the floor of 0 keeps a long list of sessions from making the limit
  // negative.
  return (
    <ConversationList
      {...conversations}
      projectId={projectId}
      searchable={searchable}
      limit={Math.max(0, SIDEBAR_CONVERSATION_LIMIT - sessions.length)}
      before={rows}
      empty="Nothing here yet. Use + to start."
    />
  );
}
