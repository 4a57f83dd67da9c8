/*
 * Describes a project and its files as the dialog uses them and turns the server's answers into
 * that shape. `fetchProject` hands the answer to `parseProject`, which has the settings and each
 * file parsed in turn. An answer without an id throws, while other fields that are missing or of
 * the wrong kind fall back to an empty or absent value.
 */
import { listOf, requestJson, safePath, shownText, stripControlChars, textOf } from "@core";
import { isRecord } from "@shared/is-record";
import { asFields, type Fields, isFilled } from "../wire-values";

export interface ProjectFile {
  id: string;
  name: string;
  type: string;
  sizeBytes: number;
  enabled: boolean;
}

export interface Project {
  id: string;
  name: string;
  description: string;
  instructions: string;
  settings: ProjectSettings;
  files: ProjectFile[];
}

/** What the project's conversations do otherwise than the agent. */
export interface ProjectSettings {
  model?: string;
  temperature?: number;
  /**
   * Keeps the server's spelling, because the same object is sent back on saving.
   */
  max_tokens?: number;
}

export const projectPath = (id: string): string => safePath`/api/projects/${id}`;

/** Settings that cannot be read count as none. */
function parseSettings(value: unknown): ProjectSettings {
  let stored: Fields = {};
  try {
    // The settings may come as JSON text or as an object; text is parsed first, and whatever
    // yields no fields becomes an empty object.
    stored = asFields(isFilled(value) ? JSON.parse(value) : value) ?? {};
  } catch {
    // Nothing to go by.
  }
  // Checked by type and not by truth, so a temperature of 0 is kept, while "0.5" as a string is
  // left out.
  const { model, temperature, max_tokens } = stored;
  return {
    ...(isFilled(model) && { model }),
    ...(typeof temperature === "number" && { temperature }),
    ...(typeof max_tokens === "number" && { max_tokens }),
  };
}

export function parseProjectFile(value: unknown): ProjectFile {
  const { id, name, file_type: type, size_bytes: size, enabled } = asFields(value) ?? {};
  // Switching and deleting address a file by its id, so one without it is refused. In a project's
  // list this fails the whole project.
  if (!isFilled(id)) throw new Error("no file");
  return {
    id,
    name: shownText(name),
    type: stripControlChars(type),
    sizeBytes: Number(size) || 0,
    enabled: Boolean(enabled),
  };
}

function parseProject(answer: unknown): Project {
  // The files stand beside the project in the answer, not inside it.
  const { project, files } = asFields(answer) ?? {};
  const fields = asFields(project);
  if (!isFilled(fields?.["id"])) throw new Error("no project");
  return {
    id: fields["id"],
    name: textOf(fields["name"]) ?? "",
    description: textOf(fields["description"]) ?? "",
    instructions: textOf(fields["instructions"]) ?? "",
    settings: parseSettings(fields["settings"]),
    files: listOf(files).filter(isRecord).map(parseProjectFile),
  };
}

export const fetchProject = (id: string, signal?: AbortSignal): Promise<Project> =>
  requestJson(projectPath(id), { signal, failure: "Could not load this project.", parse: parseProject });

/**
 * Counts in steps of 1024 with one decimal from KB on: 1023 gives "1023B", 1536 "1.5KB" and
 * 1,048,576 "1.0MB".
 */
export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes}B`;
  if (bytes < 1024 * 1024) return `${(bytes / 1024).toFixed(1)}KB`;
  return `${(bytes / (1024 * 1024)).toFixed(1)}MB`;
}
