import { createBindings } from "./code-workspace-bindings";
import { hostDesk, type WorkspaceDesk } from "./code-workspace-desk";
import { createBrowsing, createEntryTables } from "./code-workspace-entries";
import { createHandOff } from "./code-workspace-hand-off";

/**
 * Folders of this computer that are bound to projects. Pages look into them by ids that are made here and never see or
 * name a path; nothing here ever writes into a folder.
 */
export function createCodeWorkspace(desk: WorkspaceDesk = hostDesk) {
  const entries = createEntryTables(desk.randomId);
  const listeners = new Set<(rootId: string) => void>([entries.drop]);
  const bindings = createBindings(desk, (rootId) => {
    for (const listener of listeners) listener(rootId);
  });
  return {
    ...bindings,
    /** Calls back when a folder is no longer bound, with its root's id. */
    onForgotten: (listener: (rootId: string) => void) => void listeners.add(listener),
    status: () => ({ enabled: bindings.isEnabled() }),
    ...createBrowsing(desk, bindings.openRoot, entries),
    handOff: createHandOff(desk, bindings),
  };
}

export type CodeWorkspace = ReturnType<typeof createCodeWorkspace>;

export const codeWorkspace = createCodeWorkspace();
