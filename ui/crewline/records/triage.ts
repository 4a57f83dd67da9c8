/*
 * Reads requests that wait for triage, together with the suggestions made for them.
 * parseCrewlineTriageItem finds the suggestions under either of two names and hands them to
 * parseTriageSuggestions, which can also be called alone on a raw record. A suggestion without its
 * main value is left out.
 */
import { Fields } from "./fields";

export type TriageSuggestions = ReturnType<typeof parseTriageSuggestions>;

export function parseTriageSuggestions(value: unknown) {
  const suggestions = new Fields(value);
  const assignee = new Fields(suggestions.object("suggestedAssignee"));
  const priority = new Fields(suggestions.object("suggestedPriority"));
  // These two decide whether their suggestion exists at all: a confidence of 0.9 without an agent
  // or a priority has nothing to refer to and is dropped with it.
  const [agentId, wanted] = [assignee.text("agentId"), priority.text("priority")];
  return {
    suggestedAssignee: agentId
      ? { agentId, agentName: assignee.text("agentName"), confidence: assignee.number("confidence") }
      : undefined,
    suggestedLabels: suggestions.labels("suggestedLabels", "label"),
    suggestedPriority: wanted ? { priority: wanted, confidence: priority.number("confidence") } : undefined,
    possibleDuplicates: suggestions.list("possibleDuplicates")?.map((entry) => {
      // A duplicate without an id stays in the list with an empty `taskId`, so check that before
      // opening the task.
      const task = new Fields(entry);
      return {
        taskId: task.text("taskId") ?? "",
        title: task.text("title", "taskTitle"),
        similarity: task.number("similarity"),
      };
    }),
  };
}

/** A request that waits to become a task. */
export type CrewlineTriageItem = ReturnType<typeof parseCrewlineTriageItem>;

export function parseCrewlineTriageItem(value: unknown) {
  const item = new Fields(value);
  // Also decides `suggestionsGenerated` when the record doesn't say. An explicit false is kept
  // even if suggestions are there, because `??` passes over null and undefined only.
  const suggestions = item.object("aiSuggestions", "suggestions");
  return {
    id: item.text("id") ?? "",
    title: item.text("title") ?? "Untitled",
    description: item.text("description") ?? "",
    source: item.text("source") ?? "manual",
    sourceUrl: item.text("sourceUrl"),
    status: item.text("status") ?? "pending",
    priority: item.text("priority"),
    labels: item.labels("labels", "name") ?? [],
    aiSuggestions: suggestions && parseTriageSuggestions(suggestions),
    suggestionsGenerated: Boolean(item.value("suggestionsGenerated") ?? suggestions),
    createdAt: item.text("createdAt"),
    receivedAt: item.text("receivedAt"),
    processedAt: item.text("processedAt"),
    snoozedUntil: item.text("snoozedUntil"),
    snoozeReason: item.text("snoozeReason"),
    declineReason: item.text("declineReason"),
    duplicateOfTaskId: item.text("duplicateOfTaskId"),
    /** The task that it has become. */
    convertedTaskId: item.text("convertedTaskId"),
    assignedAgentId: item.text("assignedAgentId"),
    submittedBy: item.text("submittedBy"),
    submittedByEmail: item.text("submittedByEmail"),
  };
}
