import {
  type AgentConfig,
  bridge,
  ORCHESTRATOR_SLUG,
  openPlace,
  type PlaceFields,
  usePlaceTaker,
  useProjectIndex,
} from "@core";
import { useState } from "react";
import { codeWorkspaceErrorText } from "../../../channels";
import { useCodeSession, useCodeWorkspace } from "./code-workspace-slot";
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
  const code = useCodeWorkspace();
  const [projectTab, setProjectTab] = useState<ProjectTab>("conversations");
  const [openKey, setOpenKey] = useState<string | null>(null);
  const [sessionNotice, setSessionNotice] = useState<string | null>(null);
  const session = useCodeSession(openKey);
  const sessionKey = session && session.projectId === activeProjectId ? session.key : null;

  const reloadKey = [projectTab, activeProjectId, view, sessionKey].join(" ");
  const { bindings, refresh, version } = useFolderBindings(code !== null, reloadKey);
  const { index } = useProjectIndex(bindings.length > 0, `${bindings.length} ${version}`);

  const closeSession = () => {
    setOpenKey(null);
    setSessionNotice(null);
  };
  const open = ({ agentId, projectId, tab }: PlaceFields["project"]) => {
    const agent = [shell.orchestrator, ...agents].find(({ id }) => id === agentId);
    // It waits for the agents; a project of nobody's is dropped.
    if (!agent) return agents.length > 0;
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
    const entry = code?.sessions.list().find((other) => other.key === key);
    if (!entry) return;
    if (entry.projectId !== activeProjectId) shell.setActiveProjectId(entry.projectId);
    shell.setActiveConversationId(null);
    shell.setProjectComposing(false);
    setProjectTab("conversations");
    setSessionNotice(null);
    setOpenKey(key);
  };

  const newSession = async (projectId: string) => {
    if (!code) return;
    setSessionNotice(null);
    const folder = await findFolder(projectId);
    if (folder.isNew) refresh();
    if (folder.failure) setSessionNotice(folder.failure);
    if (folder.rootId) openSession(code.sessions.add(projectId, folder.rootId).key);
  };

  const agentId = activeAgent?.slug === ORCHESTRATOR_SLUG ? undefined : activeAgent?.id;
  const rows = index ? joinBindingsWithIndex(bindings, index) : [];
  const homeNav: ProjectHomeNav | undefined = code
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
          void forgotten.catch(() => undefined).then(refresh);
        },
        onRetry: refresh,
        onOpenSession: openSession,
        onNewSession: (projectId) => void newSession(projectId),
        onRemoveSession: (key) => {
          code.sessions.remove(key);
          if (key === openKey) closeSession();
        },
      }
    : undefined;

  return {
    projectTab,
    setProjectTab,
    codeEnabled: code !== null,
    homeNav,
    sessionKey,
    sessionNotice,
    closeSession,
    newSession,
    openSession,
  };
}

export type ProjectController = ReturnType<typeof useProjectController>;

interface ProjectFolder {
  rootId?: string;
  /** The user has just chosen it. */
  isNew?: boolean;
  failure?: string;
}

/** The project's folder; the user chooses one where there is none, and may decide not to. */
async function findFolder(projectId: string): Promise<ProjectFolder> {
  const missing = () => undefined;
  const listed = await bridge()?.codeRootList?.(projectId).catch(missing);
  if (!listed?.ok) return { failure: codeWorkspaceErrorText(listed?.code) };
  const [bound] = listed.roots;
  if (bound) return { rootId: bound.rootId };
  const picked = await bridge()?.codeRootPick?.(projectId).catch(missing);
  if (picked && !picked.ok) return { failure: codeWorkspaceErrorText(picked.code) };
  return picked?.root ? { rootId: picked.root.rootId, isNew: true } : {};
}
