/*
 * Loads an agent's projects and changes them at the engine. After a successful write the loaded
 * list is patched without loading it again, the shared project index is cleared, and the caller's
 * callback runs last. Writes are named "create" or by the project's id, which lets the caller ask
 * which of them is running.
 */
import {
  AGENT_PROJECTS,
  clearProjectIndex,
  recordOf,
  requestJson,
  safePath,
  textOf,
  useLoaded,
  useWrites,
} from "@core";

export interface AgentProject {
  id: string;
  name: string;
}

/** The projects of an agent, to add to and to take from. */
export function useAgentProjects(agentId: string | null) {
  const loaded = useLoaded(agentId, AGENT_PROJECTS);
  const writes = useWrites();
  return {
    loaded,
    writes,
    create(name: string, onCreated: (project: AgentProject) => void) {
      const parse = (answer: unknown): AgentProject => {
        const id = textOf(recordOf(answer)["id"]);
        // An answer without an id fails the write, as the project could not be opened or deleted
        // without one.
        if (!id) throw new Error("The engine made no project");
        // The typed name fills in when the answer has none.
        return { id, name: textOf(recordOf(answer)["name"]) ?? name };
      };
      const request = {
        method: "POST",
        makesOne: true,
        json: { name, agentId },
        failure: "Could not create the project.",
        parse,
      };
      void writes.write(
        "create",
        () => requestJson("/api/projects", request),
        (project) => {
          loaded.change((before) => [project, ...before]);
          clearProjectIndex();
          onCreated(project);
        },
      );
    },
    remove({ id }: AgentProject, onGone: () => void) {
      const request = { method: "DELETE", failure: "Could not delete the project." };
      void writes.write(
        id,
        () => requestJson(safePath`/api/projects/${id}`, request),
        () => {
          loaded.change((before) => before.filter((project) => project.id !== id));
          clearProjectIndex();
          onGone();
        },
      );
    },
  };
}
