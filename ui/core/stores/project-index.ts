import { useEffect, useState } from "react";
import { listOf, onUserAuthCleared, recordOf, requestJson, textOf } from "../session";
import { onProjectSaved } from "./project-changes";

export interface IndexedProject {
  id: string;
  name: string;
  agentId: string;
  agentName: string;
}

/** The projects of all agents. */
export interface ProjectIndex {
  projects: IndexedProject[];
  /** Every agent was asked and has answered: a project that is not here does not exist. */
  complete: boolean;
}

export interface ProjectOwner {
  id: string;
  name: string;
}

const MOST_AGENTS = 60;
const AT_ONCE = 6;
const FRESH_MS = 60_000;

/** Channels, too, can be bound to a folder; their ids stand in a project's place. */
export const isChannelProject = (projectId: string): boolean => projectId.startsWith("ch_");

export const withoutChannelProjects = <T extends { projectId: string }>(bindings: readonly T[]): T[] =>
  bindings.filter(({ projectId }) => !isChannelProject(projectId));

const parseOwners = (answer: unknown): ProjectOwner[] =>
  listOf(recordOf(answer)["agents"]).flatMap((entry) => {
    const agent = recordOf(entry);
    const id = textOf(agent["id"]);
    return id ? [{ id, name: textOf(agent["name"]) ?? textOf(agent["slug"]) ?? "Agent" }] : [];
  });

const parseProjects = (answer: unknown): { id: string; name: string }[] =>
  listOf(recordOf(answer)["projects"]).flatMap((entry) => {
    const project = recordOf(entry);
    const id = textOf(project["id"]);
    return id ? [{ id, name: textOf(project["name"]) ?? "Untitled project" }] : [];
  });

/** The projects of one agent. */
export const fetchAgentProjects = (agentId: string, signal?: AbortSignal) =>
  requestJson(`/api/projects/agent/${encodeURIComponent(agentId)}`, { signal, parse: parseProjects });

export async function loadProjectsAcrossAgents(
  agents: readonly ProjectOwner[],
  fetchProjects: (agentId: string) => Promise<{ id: string; name: string }[]> = fetchAgentProjects,
  workers = AT_ONCE,
): Promise<ProjectIndex> {
  const index: ProjectIndex = { projects: [], complete: agents.length <= MOST_AGENTS };
  const waiting = agents.slice(0, MOST_AGENTS).values();
  const work = async () => {
    for (const { id: agentId, name: agentName } of waiting) {
      try {
        for (const project of await fetchProjects(agentId)) index.projects.push({ ...project, agentId, agentName });
      } catch {
        index.complete = false;
      }
    }
  };
  await Promise.all(Array.from({ length: Math.min(workers, agents.length) }, work));
  return index;
}

let cached: { startedAt: number; index: Promise<ProjectIndex> } | null = null;

/** The next load asks the engine again. */
export function clearProjectIndex(): void {
  cached = null;
}

onUserAuthCleared(clearProjectIndex);

/** The same index serves everybody who asks within a minute. */
export function loadProjectIndex(force = false): Promise<ProjectIndex> {
  if (!force && cached && Date.now() - cached.startedAt < FRESH_MS) return cached.index;
  const load = {
    startedAt: Date.now(),
    index: requestJson("/api/user/agents?includeLocked=1", { parse: parseOwners }).then((agents) =>
      loadProjectsAcrossAgents(agents),
    ),
  };
  cached = load;
  load.index.catch(() => {
    if (cached === load) cached = null;
  });
  return load.index;
}

const UNKNOWN: ProjectIndex = { projects: [], complete: false };

/** Loads while enabled, and again with each version; what was there stays until the new index is. */
export function useProjectIndex(enabled: boolean, version: unknown): { index: ProjectIndex | null; loading: boolean } {
  const [state, setState] = useState<{ index: ProjectIndex | null; loading: boolean }>({
    index: null,
    loading: enabled,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another version asks again
  useEffect(() => {
    if (!enabled) return;
    let counts = true;
    const show = (index: ProjectIndex) => counts && setState({ index, loading: false });
    setState(({ index }) => ({ index, loading: true }));
    loadProjectIndex().then(show, () => show(UNKNOWN));
    const unsubscribe = onUserAuthCleared(() => {
      show(UNKNOWN);
      counts = false;
    });
    return () => {
      counts = false;
      unsubscribe();
    };
  }, [enabled, version]);
  return state;
}

/** A project's name; null until it is known, and for a project that does not exist. */
export function useProjectName(agentId: string | null, projectId: string | null): string | null {
  const [name, setName] = useState<string | null>(null);
  useEffect(() => {
    setName(null);
    if (!agentId || !projectId) return;
    const leave = new AbortController();
    const load = () =>
      void fetchAgentProjects(agentId, leave.signal).then(
        (projects) => leave.signal.aborted || setName(projects.find(({ id }) => id === projectId)?.name ?? null),
        () => undefined,
      );
    load();
    const unsubscribe = onProjectSaved(load);
    return () => {
      unsubscribe();
      leave.abort();
    };
  }, [agentId, projectId]);
  return name;
}
