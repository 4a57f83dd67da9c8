/*
 * Decides which project tab and coding session are shown, and gives the sidebar its folder data
 * and actions. Requests to open a project arrive through the place taker and change the shell
 * through its setters. Bindings are read again on navigation or refresh, then joined with the
 * project index. A session is kept by key and counts as open while its own project is active.
 * Sessions begin one at a time, in a folder that is found or picked first.
 */
import {
  type AgentConfig,
  bridge,
  ORCHESTRATOR_SLUG,
  openPlace,
  type PlaceFields,
  tellGone,
  useOneAtATime,
  usePlaceTaker,
  useProjectIndex,
} from "@core";
import { useState } from "react";
import { useCodeWorkspaceEnabled } from "../../../channels";
import {
  addCodeSession,
  findCodeRoot,
  findCodeSession,
  pickCodeRoot,
  removeCodeSession,
  useCodeSession,
} from "../../../code";
import { type FolderBindingRow, joinBindingsWithIndex, useFolderBindings } from "./folder-bindings";

export type ProjectTab = PlaceFields["project"]["tab"];

/** What the controller needs of the shell, and may change there. */
export interface ProjectControllerShell {
  agents: readonly AgentConfig[];
  orchestrator: AgentConfig;
  activeAgent: AgentConfig | null;
  activeProjectId: string | null;
  view: string;
  openAgent: (agent: AgentConfig) => void;
  /** Keeps an agent's home conversation that is on its way from opening. */
  bumpHome: () => void;
  setActiveProjectId: (id: string | null) => void;
  setActiveConversationId: (id: string | null) => void;
  setProjectComposing: (composing: boolean) => void;
}

/** What the sidebar shows of folders and coding sessions, and can do with them. */
export interface ProjectHomeNav {
  boundProjectIds: ReadonlySet<string>;
  /** Folders of other agents' projects, and of projects that cannot be found. */
  otherRows: readonly FolderBindingRow[];
  activeSessionKey: string | null;
  onOpenRow: (row: FolderBindingRow) => void;
  onRemoveRow: (row: FolderBindingRow) => void;
  onRetry: () => void;
  onOpenSession: (key: string) => void;
  onNewSession: (projectId: string) => void;
  onRemoveSession: (key: string) => void;
}

/** Opens projects that other screens ask for, and the coding sessions of projects. */
export function useProjectController(shell: ProjectControllerShell) {
  const { agents, activeAgent, activeProjectId, view } = shell;
  const codeEnabled = useCodeWorkspaceEnabled();
  const [projectTab, setProjectTab] = useState<ProjectTab>("conversations");
  const [openKey, setOpenKey] = useState<string | null>(null);
  const [sessionNotice, setSessionNotice] = useState<string | null>(null);
  const session = useCodeSession(openKey);
  // Going to another project hides the session without forgetting it; openKey stays, so coming
  // back can show it again.
  const sessionKey = session && session.projectId === activeProjectId ? session.key : null;

  // A string compares by value in the effect's dependencies; a new array in each render would load
  // the bindings every time.
  const reloadKey = [projectTab, activeProjectId, view, sessionKey].join(" ");
  const { bindings, refresh, version } = useFolderBindings(codeEnabled, reloadKey);
  // With no bindings the index is not asked for. The version changes the key after a refresh even
  // if the number of folders is the same.
  const { index } = useProjectIndex(bindings.length > 0, `${bindings.length} ${version}`);

  const closeSession = () => {
    setOpenKey(null);
    setSessionNotice(null);
  };
  const open = ({ agentId, projectId, tab }: PlaceFields["project"]) => {
    // The orchestrator is looked up beside the agents, so its projects open even while the list is
    // empty.
    const agent = [shell.orchestrator, ...agents].find(({ id }) => id === agentId);
    // It waits for the agents.
    if (!agent) {
      // An empty list may still be loading, so false keeps the request; with agents listed, the
      // missing one is reported and true ends the request.
      if (agents.length > 0) tellGone("The project");
      return agents.length > 0;
    }
    shell.openAgent(agent);
    shell.bumpHome();
    shell.setActiveProjectId(projectId);
    shell.setActiveConversationId(null);
    shell.setProjectComposing(false);
    closeSession();
    setProjectTab(tab);
    return true;
  };
  usePlaceTaker("project", open, agents);

  const openSession = (key: string) => {
    const entry = findCodeSession(key);
    if (!entry) return;
    if (entry.projectId !== activeProjectId) shell.setActiveProjectId(entry.projectId);
    shell.setActiveConversationId(null);
    shell.setProjectComposing(false);
    // Sessions are drawn under this tab; with Files showing, the pane would stay hidden.
    setProjectTab("conversations");
    setSessionNotice(null);
    setOpenKey(key);
  };

  /** A second click while the first still looks for the folder begins no second session. */
  const { run } = useOneAtATime();
  const newSession = (projectId: string) =>
    run("begin", async () => {
      if (!codeEnabled) return;
      setSessionNotice(null);
      const bound = await findCodeRoot(projectId);
      // The picker opens when the lookup worked and found no folder; a failed lookup goes straight
      // to the notice.
      const chosen = "root" in bound && !bound.root ? await pickCodeRoot(projectId) : null;
      const folder = chosen ?? bound;
      if ("failure" in folder) return setSessionNotice(folder.failure);
      if (chosen) refresh();
      // A cancelled choice gets here without a root: no notice, no session.
      if (folder.root) openSession(addCodeSession(projectId, folder.root.rootId, bridge() ?? {}).key);
    });

  // Undefined for the orchestrator matches no agent's row, so the folders of all agents appear in
  // otherRows.
  const agentId = activeAgent?.slug === ORCHESTRATOR_SLUG ? undefined : activeAgent?.id;
  const rows = index ? joinBindingsWithIndex(bindings, index) : [];
  const homeNav: ProjectHomeNav | undefined = codeEnabled
    ? {
        boundProjectIds: new Set(bindings.map(({ projectId }) => projectId)),
        otherRows: rows.filter((row) => row.state !== "ok" || row.agentId !== agentId),
        activeSessionKey: sessionKey,
        onOpenRow: (row) => {
          if (row.state !== "ok") return;
          openPlace({ kind: "project", agentId: row.agentId, projectId: row.projectId, tab: "conversations" });
        },
        onRemoveRow: ({ projectId, rootId }) => {
          // A folder that the host did not forget is listed again.
          const forgotten = bridge()?.codeRootForget?.(projectId, rootId) ?? Promise.resolve();
          // The refresh runs whether the host forgot the folder, failed or has no such method.
          void forgotten.catch(() => undefined).then(refresh);
        },
        onRetry: refresh,
        onOpenSession: openSession,
        onNewSession: (projectId) => void newSession(projectId),
        onRemoveSession: (key) => {
          removeCodeSession(key);
          // Compares openKey and not sessionKey, because the removed session may be remembered
          // while another project is active.
          if (key === openKey) closeSession();
        },
      }
    : undefined;

  return {
    projectTab,
    setProjectTab,
    codeEnabled,
    homeNav,
    sessionKey,
    sessionNotice,
    closeSession,
    newSession,
    openSession,
  };
}

export type ProjectController = ReturnType<typeof useProjectController>;
