/*
 * Lists the projects in the sidebar under a row for all conversations, with a field to add one and
 * buttons for settings and deletion. The project data and its writes come from the parent, as does
 * the active project; the only state kept here is whether the field for a new project is open.
 * Null as the active project means all conversations, so both that row and the deletion of the
 * open project pass null to onProjectChange.
 */
import { askConfirm, FieldNote, IconButton, Row } from "@core";
import { Folder, FolderOpen, Layers, Settings, Trash2 } from "lucide-react";
import { useState } from "react";
import { NewProjectField } from "../../sidebar/projects/new-project-field";
import type { AgentProject, useAgentProjects } from "../../sidebar/projects/use-agent-projects";
import { LoadedRows } from "./loaded-rows";
import { SectionHead } from "./section-head";

export interface ProjectRowsProps {
  /**
   * Typed by the hook's own result, so a change to what it returns is checked here as well.
   */
  projects: ReturnType<typeof useAgentProjects>;
  activeProjectId: string | null;
  onProjectChange: (projectId: string | null) => void;
  onProjectSettings: (projectId: string) => void;
}

export function ProjectRows({ projects, activeProjectId, onProjectChange, onProjectSettings }: ProjectRowsProps) {
  const [isAdding, setAdding] = useState(false);
  const { loaded, writes, create, remove } = projects;

  const askAndRemove = async (project: AgentProject) => {
    if (!(await askConfirm("Delete this project and all its data?"))) return;
    // Only the open project needs the selection reset: with "p1" open, deleting "p2" changes
    // nothing on screen, while deleting "p1" goes back to all conversations.
    remove(project, () => project.id === activeProjectId && onProjectChange(null));
  };

  return (
    <div className="side-group">
      <SectionHead label="Projects" add={{ label: "New project", onClick: () => setAdding(true) }} />
      {isAdding && (
        <NewProjectField
          busy={writes.running("create")}
          onCreate={(name) =>
            create(name, ({ id }) => {
              // Closing waits for create's callback, so the field stays in place until the project
              // exists and has an id to open.
              setAdding(false);
              onProjectChange(id);
            })
          }
          onCancel={() => setAdding(false)}
        />
      )}
      {writes.error && <FieldNote error>{writes.error}</FieldNote>}
      <Row
        icon={Layers}
        label="All conversations"
        className={activeProjectId ? undefined : "open"}
        onClick={() => onProjectChange(null)}
      />
      <LoadedRows loaded={loaded}>
        {loaded.value?.map((project) => {
          // With no active project this is false for each row, and "All conversations" has the
          // open class instead.
          const isOpen = project.id === activeProjectId;
          return (
            <Row
              key={project.id}
              icon={isOpen ? FolderOpen : Folder}
              label={project.name}
              aria-label={project.name}
              className={isOpen ? "open" : undefined}
              onClick={() => onProjectChange(project.id)}
              actions={
                <>
                  <IconButton
                    icon={Settings}
                    size="sm"
                    label="Project settings"
                    onClick={() => onProjectSettings(project.id)}
                  />
                  <IconButton
                    icon={Trash2}
                    size="sm"
                    label="Delete project"
                    onClick={() => void askAndRemove(project)}
                  />
                </>
              }
            />
          );
        })}
      </LoadedRows>
    </div>
  );
}
