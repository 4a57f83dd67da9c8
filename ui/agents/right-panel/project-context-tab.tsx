/*
 * Shows the chosen project: its name, description, instructions and files. The tab loads the
 * project by its id and decides between a hint to select one, the loading states and the content,
 * while ProjectContext only draws the project it is given.
 */
import { Clamp, EmptyState, Icon, ListStates, useLoaded } from "@core";
import { FileText, Folder, ToggleLeft, ToggleRight } from "lucide-react";
import { fetchProject, formatFileSize, type Project } from "../project-settings/project";

/** What the project gives to each of its conversations. */
export function ProjectContextTab({ projectId }: { projectId: string | null }) {
  // Stands before the check for a missing id because React needs the same hooks in the same order
  // on each render. It is therefore also called with null.
  const loaded = useLoaded(projectId, fetchProject);
  if (!projectId) {
    return (
      <EmptyState icon={Folder} title="No project selected">
        Select a project from the sidebar to see context
      </EmptyState>
    );
  }
  // A loaded project has at least its headings to show, so the list as a whole is never declared
  // empty; a lack of files has its own notice further down.
  return (
    <ListStates loaded={loaded} isEmpty={false} empty={null}>
      {loaded.value && <ProjectContext project={loaded.value} />}
    </ListStates>
  );
}

/**
 * Description and instructions appear only when they have text. The heading for files stays even
 * at "Knowledge Files · 0", with the notice under it. The toggle icons only tell whether a file is
 * on; they take no clicks.
 */
const ProjectContext = ({ project: { name, description, instructions, files } }: { project: Project }) => (
  <>
    <section className="item">
      <span className="mark">
        <Icon icon={Folder} />
      </span>
      <div className="item-body">
        <h2 className="item-title strong">{name}</h2>
        {description && <p>{description}</p>}
        {instructions && (
          <>
            <h3 className="meta">Instructions</h3>
            <Clamp as="p" className="project-instructions">
              {instructions}
            </Clamp>
          </>
        )}
      </div>
    </section>
    <h2 className="rule">Knowledge Files · {files.length}</h2>
    {files.length === 0 && <EmptyState>No files in this project</EmptyState>}
    {files.map((file) => (
      <div key={file.id} className="item">
        <span className="mark">
          <Icon icon={FileText} />
        </span>
        <div className="item-body">
          <div className="item-line">
            <span className="item-title cut">{file.name}</span>
            <Icon
              icon={file.enabled ? ToggleRight : ToggleLeft}
              className={file.enabled ? "tone-ok" : undefined}
              label={file.enabled ? "On" : "Off"}
            />
          </div>
          <p className="meta">
            {file.type} · {formatFileSize(file.sizeBytes)}
          </p>
        </div>
      </div>
    ))}
  </>
);
