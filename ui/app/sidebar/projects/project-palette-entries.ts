/*
 * Turns the project index and the bound folders into search entries, projects first. Each entry
 * carries the request that opens its place: a project opens at its conversations, a folder at the
 * files of its project.
 */
import type { PlaceFields, ProjectIndex } from "@core";
import { type FolderBinding, joinBindingsWithIndex } from "./folder-bindings";

/** A project that the search offers to open. */
export interface ProjectPaletteEntry {
  id: string;
  label: string;
  hint: string;
  req: PlaceFields["project"];
}

export function projectPaletteEntries(
  index: ProjectIndex | null,
  bindings: readonly FolderBinding[],
): ProjectPaletteEntry[] {
  if (!index) return [];
  const projects = index.projects.map(
    ({ id, name, agentId, agentName }): ProjectPaletteEntry => ({
      id: `project:${id}`,
      label: `Open project: ${name}`,
      hint: agentName,
      req: { agentId, projectId: id, tab: "conversations" },
    }),
  );
  // Stale and unknown rows carry no agent to open, so they are dropped. The id uses the root, so
  // two folders of one project get different ids.
  const folders = joinBindingsWithIndex(bindings, index).flatMap((row): ProjectPaletteEntry[] =>
    row.state !== "ok"
      ? []
      : [
          {
            id: `projectcode:${row.rootId}`,
            label: `Open project files: ${row.folderLabel}`,
            hint: `${row.agentName} › ${row.projectName}`,
            req: { agentId: row.agentId, projectId: row.projectId, tab: "code" },
          },
        ],
  );
  return [...projects, ...folders];
}
