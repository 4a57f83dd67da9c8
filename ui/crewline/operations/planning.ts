/*
 * Asks the task boards for triage items, sprints and forms, and changes them. Most functions only
 * pair a path with a parser; the helpers from `ask` send the request, unwrap the answer and parse
 * it. Nothing is kept here, so a caller must hold on to what comes back. A failed request or an
 * unreadable single record rejects the promise.
 */
import { getUserData, recordOf } from "@core";
import {
  parseCrewlineForm,
  parseCrewlineSprint,
  parseCrewlineSubmission,
  parseCrewlineTriageItem,
  parseSprintMetrics,
  parseTriageSuggestions,
} from "../records";
import { crewlineFetch, unwrapCrewlineData } from "../transport";
import { askList, askOne, at, tell, tellFor } from "./ask";

/**
 * Fields left undefined don't reach the boards, since `JSON.stringify` drops them.
 */
export interface NewTriageItem {
  title: string;
  description?: string;
  source?: string;
  sourceUrl?: string;
  priority?: string;
  labels?: readonly string[];
  submittedByEmail?: string;
}

/** What becomes of a request, and what goes with that. */
export type TriageAction = { processedBy?: string } & (
  | { action: "accept"; assignToAgentId?: string; priority?: string; additionalLabels?: readonly string[] }
  | { action: "decline"; declineReason?: string }
  | { action: "duplicate"; duplicateOfTaskId: string }
  /** For so many hours. */
  | { action: "snooze"; snoozeDuration: number; snoozeReason?: string }
);

export const listCrewlineTriage = () => askList("/triage", parseCrewlineTriageItem);

export const createCrewlineTriageItem = (fields: NewTriageItem) =>
  tellFor("POST", "/triage", fields, parseCrewlineTriageItem);

/**
 * The id stands in the path and again in the body: snoozing "t1" for 4 hours sends `triageId`
 * "t1", `action` "snooze" and `snoozeDuration` 4.
 */
export const processCrewlineTriageItem = (itemId: string, action: TriageAction) =>
  tellFor("POST", at`/triage/${itemId}/process`, { triageId: itemId, ...action }, parseCrewlineTriageItem);

export const suggestCrewlineTriage = (
  itemId: string,
  availableAgents: readonly { id: string; name: string }[],
  existingTasks: readonly unknown[] = [],
) => {
  // Both lists go out whole, as the caller gives them; without tasks an empty list is sent.
  const known = { triageId: itemId, availableAgents, existingTasks };
  return tellFor("POST", at`/triage/${itemId}/suggestions`, known, parseTriageSuggestions);
};

/**
 * No parser looks at the figures. They stay `unknown`, so whoever reads one has to check its type.
 */
export const getCrewlineTriageStats = async (): Promise<Record<string, unknown>> =>
  recordOf(unwrapCrewlineData(await crewlineFetch("/triage/stats")));

export const listCrewlineSprints = () => askList("/sprints", parseCrewlineSprint);

export const getCrewlineSprintMetrics = (sprintId: string) =>
  askOne(at`/sprints/${sprintId}/metrics`, parseSprintMetrics);

/**
 * Creating and updating share these, hence no field is required, not even the name. Null is sent
 * as such, while undefined is left out.
 */
export interface FormFields {
  name?: string;
  description?: string | null;
  createsTask?: boolean;
  defaultPriority?: string | null;
  defaultLabels?: readonly string[];
  fields?: readonly object[];
}

export const listCrewlineForms = () => askList("/forms", parseCrewlineForm);
export const createCrewlineForm = (fields: FormFields) => tellFor("POST", "/forms", fields, parseCrewlineForm);
export const updateCrewlineForm = (formId: string, fields: FormFields) =>
  tellFor("PUT", at`/forms/${formId}`, fields, parseCrewlineForm);
/**
 * Gives back the unparsed answer, whereas publishing and unpublishing give the form as it then
 * stands.
 */
export const deleteCrewlineForm = (formId: string) => tell("DELETE", at`/forms/${formId}`);
/**
 * The empty object is sent as the body `{}`; the change itself lies in the path.
 */
export const publishCrewlineForm = (formId: string) =>
  tellFor("POST", at`/forms/${formId}/publish`, {}, parseCrewlineForm);
export const unpublishCrewlineForm = (formId: string) =>
  tellFor("POST", at`/forms/${formId}/unpublish`, {}, parseCrewlineForm);

export const listCrewlineFormSubmissions = (formId: string) =>
  askList(at`/forms/${formId}/submissions`, parseCrewlineSubmission);

/** The answers by their field's id. */
export const submitCrewlineForm = (
  formId: string,
  { data, submittedBy = getUserData()?.email || undefined }: { data: Record<string, unknown>; submittedBy?: string },
) => tellFor("POST", at`/forms/${formId}/submissions`, { data, submittedBy }, parseCrewlineSubmission);
