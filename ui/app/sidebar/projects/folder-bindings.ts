import { bridge, clearProjectIndex, type ProjectIndex, takeAnswer, withoutChannelProjects } from "@core";
import { useCallback, useEffect, useState } from "react";

/** A folder of this computer that belongs to a project. */
export interface FolderBinding {
  rootId: string;
  projectId: string;
  label: string;
}

export type FolderBindingRow = { rootId: string; projectId: string; folderLabel: string } & (
  | { state: "ok"; projectName: string; agentId: string; agentName: string }
  /** "stale": the project is gone. "unknown": nobody can say. */
  | { state: "stale" | "unknown" }
);

async function listBindings(): Promise<FolderBinding[]> {
  const answer = await bridge()
    ?.codeRootListAll?.()
    .catch(() => undefined);
  if (!answer?.ok) return [];
  return withoutChannelProjects(
    answer.roots.flatMap(({ rootId, label, projectId }) => (projectId ? [{ rootId, label, projectId }] : [])),
  );
}

/** The bound folders, asked for again with each reload key. A refresh forgets the projects, too. */
export function useFolderBindings(enabled: boolean, reloadKey: unknown) {
  const [bindings, setBindings] = useState<readonly FolderBinding[]>([]);
  const [version, setVersion] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both stand for what may have changed the bindings
  useEffect(
    () => takeAnswer(enabled ? listBindings() : Promise.resolve([]), setBindings),
    [enabled, reloadKey, version],
  );
  const refresh = useCallback(() => {
    clearProjectIndex();
    setVersion((before) => before + 1);
  }, []);
  return { bindings, refresh, version };
}

/** A row for each binding, with the project that the folder belongs to. */
export function joinBindingsWithIndex(bindings: readonly FolderBinding[], index: ProjectIndex): FolderBindingRow[] {
  const projects = new Map(index.projects.map((project) => [project.id, project]));
  return bindings.map(({ rootId, projectId, label }) => {
    const row = { rootId, projectId, folderLabel: label };
    const project = projects.get(projectId);
    if (!project) return { ...row, state: index.complete ? "stale" : "unknown" };
    const { name: projectName, agentId, agentName } = project;
    return { ...row, state: "ok", projectName, agentId, agentName };
  });
}
