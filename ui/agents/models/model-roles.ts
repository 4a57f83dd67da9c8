import { canActAsAdmin, listOf, localStore, modelDisplayName } from "@core";
import { asFields, isText } from "../wire-values";

export const MODEL_ROLE_PREFIX = "vantel-llm/";
export const DEFAULT_MODEL_ROLE = "vantel-llm/default";

/** The engine picks a model for each; the first three lead every list. */
export const MODEL_ROLE_IDS = ["default", "coding", "cheap-bulk", "reasoning", "frontier", "research"].map(
  (role) => MODEL_ROLE_PREFIX + role,
);
const MODEL_ROLE_ORDER = MODEL_ROLE_IDS.slice(0, 3);

export interface ModelRoleOption {
  value: string;
  label: string;
  description: string;
}

/** What the selects offer until the engine has told, and when it cannot. */
export const MODEL_ROLE_OPTIONS: readonly ModelRoleOption[] = [
  { value: "vantel-llm/default", label: "Default", description: "Balanced default for most agents" },
  { value: "vantel-llm/coding", label: "Coding", description: "Code, agents, refactor and debug" },
  { value: "vantel-llm/cheap-bulk", label: "Cheap bulk", description: "Summarize, triage, classify, extract" },
];

/** A model as the engine lists it: a role, or a provider's own model. */
export interface ModelCatalogEntry {
  id: string;
  displayName?: string;
  name?: string;
  bestFor?: string;
  thinking?: boolean;
  provider?: string;
}

export const isModelRole = (id: unknown): id is string => isText(id) && MODEL_ROLE_IDS.includes(id);

export const hasModelRolePrefix = (id: string): boolean => id.startsWith(MODEL_ROLE_PREFIX);

export function modelRoleLabel(id: string): string {
  const words = (hasModelRolePrefix(id) ? id.slice(MODEL_ROLE_PREFIX.length) : id).replaceAll("-", " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const textIn = (value: unknown) => (isText(value) ? value : undefined);

export const parseModelCatalog = (answer: unknown): ModelCatalogEntry[] =>
  listOf(asFields(answer)?.["models"]).flatMap((entry) => {
    const { id, displayName, name, bestFor, thinking, provider } = asFields(entry) ?? {};
    if (!isText(id)) return [];
    return [
      {
        id,
        displayName: textIn(displayName),
        name: textIn(name),
        bestFor: textIn(bestFor),
        thinking: thinking === true,
        provider: textIn(provider),
      },
    ];
  });

export const modelEntryLabel = ({ id, displayName, name }: ModelCatalogEntry): string =>
  (displayName ?? name ?? id).trim() || id;

/** The label of a model that the engine may not list. */
export const modelLabel = (id: string, entries: readonly ModelCatalogEntry[]): string => {
  const entry = entries.find((known) => known.id === id);
  return entry ? modelEntryLabel(entry) : modelDisplayName(id);
};

const placeOf = (id: string): number => {
  const at = MODEL_ROLE_ORDER.indexOf(id);
  return at === -1 ? MODEL_ROLE_ORDER.length : at;
};

export const parseModelRoles = (answer: unknown): ModelRoleOption[] =>
  parseModelCatalog(answer)
    .filter(({ id }) => isModelRole(id))
    .map(({ id, bestFor }) => ({ value: id, label: modelRoleLabel(id), description: bestFor ?? "" }))
    .sort((one, other) => placeOf(one.value) - placeOf(other.value));

export const visibleModels = (entries: readonly ModelCatalogEntry[], showPhysical: boolean) =>
  showPhysical ? entries : entries.filter(({ id }) => isModelRole(id));

/** The role that fits an agent which still names a provider's model. */
export function suggestedModelRole(modelId: string): string {
  const id = modelId.toLowerCase();
  if (/haiku|nano|flash|(?<![a-z])mini/.test(id)) return "vantel-llm/cheap-bulk";
  if (/opus|reason|(^|[-/])o[134]($|-)/.test(id)) return "vantel-llm/coding";
  return DEFAULT_MODEL_ROLE;
}

/** Set by hand on a machine whose administrator works with providers' own models. */
const PHYSICAL_MODELS_KEY = "qor.models.physical";

export const showPhysicalModels = (): boolean => canActAsAdmin() && localStore.get(PHYSICAL_MODELS_KEY) === "1";
