import { useEffect } from "react";
import { fetchShared, invalidate, sharedQuery, useLoaded } from "../data";
import { listOf, recordOf, requestJson, safePath, textOf } from "../session";
import { AGENT_RECORDS, type AgentRecord } from "./my-agents";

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

const ownersIn = (records: readonly AgentRecord[]): ProjectOwner[] =>
  records.flatMap((agent) => {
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
export const AGENT_PROJECTS = sharedQuery("projects of an agent", (agentId: string, signal) =>
  requestJson(safePath`/api/projects/agent/${agentId}`, { signal, parse: parseProjects }),
);

const fetchAgentProjects = (agentId: string) => fetchShared(AGENT_PROJECTS, agentId);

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

const PROJECT_INDEX = sharedQuery(
  "project index",
  async (_: "all") => loadProjectsAcrossAgents(ownersIn(await fetchShared(AGENT_RECORDS, "all"))),
  { freshMs: FRESH_MS },
);

/** The next load asks the engine again. */
export const clearProjectIndex = (): void => invalidate(PROJECT_INDEX);

/** A project was made, saved or deleted: whatever names it loads again. */
export function notifyProjectSaved(): void {
  invalidate(AGENT_PROJECTS);
  clearProjectIndex();
}

/** The same index serves everybody who asks within a minute. */
export function loadProjectIndex(force = false): Promise<ProjectIndex> {
  if (force) {
    invalidate(AGENT_RECORDS);
    clearProjectIndex();
  }
  return fetchShared(PROJECT_INDEX, "all");
}

const UNKNOWN: ProjectIndex = { projects: [], complete: false };

/** Loads while enabled, and with each version again what is older than a minute. */
export function useProjectIndex(enabled: boolean, version: unknown): { index: ProjectIndex | null; loading: boolean } {
  const { value, error, loading } = useLoaded(enabled ? "all" : null, PROJECT_INDEX);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another version asks again
  useEffect(() => {
    if (enabled) loadProjectIndex().catch(() => undefined);
  }, [enabled, version]);
  return { index: value ?? (error ? UNKNOWN : null), loading };
}

/** A project's name; null until it is known, and for a project that does not exist. */
export function useProjectName(agentId: string | null, projectId: string | null): string | null {
  const { value: projects } = useLoaded(projectId && agentId, AGENT_PROJECTS);
  return projects?.find(({ id }) => id === projectId)?.name ?? null;
}
