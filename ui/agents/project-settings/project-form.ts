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
function sentOf(form: ProjectForm) {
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

/** What is sent of the form: the rest may have been changed elsewhere since it was saved. */
export const projectChanges = (form: ProjectForm, saved: ProjectForm) => {
  const before = Object.entries(sentOf(saved));
  const isNew = (value: unknown, at: number) => JSON.stringify(value) !== JSON.stringify(before[at]?.[1]);
  return Object.fromEntries(Object.entries(sentOf(form)).filter(([, value], at) => isNew(value, at)));
};
