import type { Project, ProjectSettings } from "./project";

/** The dialog's fields as they are typed. */
export interface ProjectForm {
  name: string;
  description: string;
  instructions: string;
  model: string;
  temperature: string;
  maxTokens: string;
}

export const formOf = ({ name, description, instructions, settings }: Project): ProjectForm => ({
  name,
  description,
  instructions,
  model: settings.model ?? "",
  temperature: String(settings.temperature ?? ""),
  maxTokens: String(settings.max_tokens ?? ""),
});

/** An empty override leaves the agent's own setting. */
export function projectChanges(form: ProjectForm) {
  const settings: ProjectSettings = {
    ...(form.model && { model: form.model }),
    ...(form.temperature && { temperature: Number.parseFloat(form.temperature) }),
    ...(form.maxTokens && { max_tokens: Number.parseInt(form.maxTokens, 10) }),
  };
  return {
    name: form.name,
    description: form.description || null,
    instructions: form.instructions || null,
    settings: Object.keys(settings).length ? settings : null,
  };
}

/** The project as it is by now, with what was changed here since it was `saved`. */
export const broughtUpToDate = (form: ProjectForm, saved: ProjectForm, now: ProjectForm): ProjectForm => ({
  ...now,
  ...Object.fromEntries(
    Object.entries(form).filter(([name, value]) => value !== Object.entries(saved).find(([key]) => key === name)?.[1]),
  ),
});
