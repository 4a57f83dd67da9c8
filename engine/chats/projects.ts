/*
 * Keeps people's projects, each tied to one person and one agent, together with their text files,
 * and serves the routes that list, create, read, change and delete them. Routes that alter an
 * existing project find it through ownProject, which accepts only its owner; single reads go
 * through readable, which lets administrators in as well. Project records are saved through
 * change, which renews updated_at. Conversations take the instructions, the model and the enabled
 * files from projectContext, while the routes answer with files stripped of their content.
 */
import { z } from "zod";
import { type Api, isAdmin } from "../core/api";
import { newId } from "../core/ids";
import { inTurns } from "../core/limits/in-turns";
import { nameUpTo } from "../core/names";
import { makesOne } from "../core/once";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

interface Project {
  id: string;
  user_id: string;
  agent_id: string;
  name: string;
  description: string | null;
  instructions: string | null;
  settings: { model?: string; temperature?: number; max_tokens?: number } | null;
  status: "active";
  updated_at: string;
}

interface ProjectFile {
  id: string;
  name: string;
  file_type: string;
  size_bytes: number;
  enabled: 0 | 1;
  created_at: string;
  content: string;
}

export const projectRecords = (store: Store) => recordsOf<Project>(store, "project");
export const projectFiles = (store: Store) => recordsOf<ProjectFile>(store, "project_file");

/** What every turn of a project's conversations is given. */
export function projectContext(store: Store, id: string) {
  const project = projectRecords(store).get(id);
  return (
    project && {
      instructions: project.instructions ?? undefined,
      model: project.settings?.model,
      // A function rather than a list, so the texts are read from the store only when a caller
      // wants them, and as they are at that moment. Files with enabled 0 are left out.
      files: () =>
        projectFiles(store)
          .list(id)
          .filter(({ enabled }) => enabled)
          .map(({ name, content }) => ({ name, text: content })),
    }
  );
}

/** A person's own project, with the agent that it belongs to. */
export function ownProject(store: Store, person: Person, id: string): Project {
  const project = projectRecords(store).get(id);
  // A missing project gives undefined here, which equals no person's id, so an unknown id and
  // somebody else's project are refused alike.
  if (project?.user_id !== person.id) throw notFound("project");
  return project;
}

const shownFile = ({ content: _, ...file }: ProjectFile) => file;
// The settings are a text in every answer.
const shown = ({ user_id: _, settings, ...project }: Project) => ({
  ...project,
  settings: settings && JSON.stringify(settings),
});

export function registerProjects(api: Api, engine: Engine): void {
  const { store, keys, agents, chats, conversations } = engine;
  const projects = projectRecords(store);
  const files = projectFiles(store);

  // Saves new projects as well as changed ones. Called without changes it only moves updated_at,
  // and the time set here wins over any that the caller passes.
  const change = (project: Project, changes: Partial<Project> = {}) => {
    const changed = { ...project, ...changes, updated_at: new Date().toISOString() };
    // The list route builds the same key from person and agent; if the two differed, saved
    // projects would not be listed.
    projects.putBounded(`${project.user_id}.${project.agent_id}`, changed);
    return changed;
  };
  const readable = (person: Person | null, id: string) => {
    const project = projects.get(id);
    // The caller may be nobody: person?.id is then undefined, matches no owner, and isAdmin
    // decides.
    if (!project || (project.user_id !== person?.id && !isAdmin(person))) throw notFound("project");
    return project;
  };

  api.user("GET /api/projects/agent/:agent", async ({ person, params }) => {
    const agent = agents.find(params.agent);
    // An unknown agent gives an empty list, not a refusal.
    const own = agent ? await inTurns(engine, person.id, projects.steps(`${person.id}.${agent.id}`)) : [];
    return { projects: own.map(shown) };
  });

  api.user(
    "POST /api/projects",
    makesOne(keys, ({ person, body }) => {
      const { name, agentId } = body({ name: nameUpTo(200), agentId: z.string() });
      const agent = agents.find(agentId);
      if (!agent) throw notFound("agent");
      return shown(
        change({
          id: newId("prj"),
          user_id: person.id,
          agent_id: agent.id,
          name,
          description: null,
          instructions: null,
          settings: null,
          status: "active",
          updated_at: "",
        }),
      );
    }),
  );

  api.anyCaller("GET /api/projects/:id", ({ person, params }) => ({
    project: shown(readable(person, params.id)),
    files: files.list(params.id).map(shownFile),
  }));

  api.user("PUT /api/projects/:id", ({ person, params, body }) => {
    const project = ownProject(store, person, params.id);
    // A field left out of the body has no key in the result, so the stored value stays; null
    // clears description, instructions or settings.
    const changes = body({
      name: nameUpTo(200, "A project needs a name.").optional(),
      description: z.string().max(2000).nullable().optional(),
      instructions: z.string().max(100_000).nullable().optional(),
      settings: z
        .object({
          model: z.string().max(200).optional(),
          temperature: z.number().min(0).max(2).optional(),
          max_tokens: z.number().int().min(1).optional(),
        })
        .nullable()
        .optional(),
    });
    // The merge is shallow, so settings are replaced whole: sending only a temperature drops a
    // model that was stored before.
    change(project, changes);
    return {};
  });

  api.user("DELETE /api/projects/:id", ({ person, params }) => {
    const { id } = ownProject(store, person, params.id);
    // The files and conversations go along with the record; otherwise they would stay behind under
    // the id of a project that is gone.
    store.write(() => {
      files.clear(id);
      for (const conversation of conversations.ofProject(id)) chats.remove(conversation);
      projects.remove(id);
    });
    return {};
  });

  api.anyCaller("GET /api/projects/:id/files", ({ person, params }) => {
    // Called only for its refusal; the project itself is not needed.
    readable(person, params.id);
    return { files: files.list(params.id).map(shownFile) };
  });

  api.user(
    "POST /api/projects/:id/files",
    makesOne(keys, ({ person, params, body }) => {
      const project = ownProject(store, person, params.id);
      const { name, content } = body({ name: nameUpTo(255), content: z.string() });
      // Counted in UTF-8 bytes, not characters: "é" counts as 2. The limit is 500 × 1024 bytes.
      const size = Buffer.byteLength(content);
      if (size > 512_000) throw new Refusal(413, "A file may have up to 500 KB.");
      // The type comes from the end of the name: "Plan.MD" gives "md", while "README" or an ending
      // of more than 12 characters gives "txt".
      const file: ProjectFile = {
        id: newId("pfile"),
        name,
        file_type: /\.([a-z0-9]{1,12})$/i.exec(name)?.[1]?.toLowerCase() ?? "txt",
        size_bytes: size,
        enabled: 1,
        created_at: new Date().toISOString(),
        content,
      };
      files.putBounded(project.id, file);
      // Nothing in the project itself changes, but a new file renews its updated_at.
      change(project);
      return shownFile(file);
    }),
  );

  const ownFile = (person: Person, projectId: string, fileId: string) => {
    // Searched among this project's files, not by id alone, so a file of another project is not
    // found even if the same person owns both.
    const file = files.list(ownProject(store, person, projectId).id).find(({ id }) => id === fileId);
    if (!file) throw notFound("file");
    return file;
  };

  api.user("PUT /api/projects/:id/files/:file", ({ person, params, body }) => {
    const file = ownFile(person, params.id, params.file);
    files.put(params.id, { ...file, enabled: body({ enabled: z.boolean() }).enabled ? 1 : 0 });
    return {};
  });

  api.user("DELETE /api/projects/:id/files/:file", ({ person, params }) => {
    files.remove(ownFile(person, params.id, params.file).id);
    return {};
  });
}
