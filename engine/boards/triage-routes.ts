/*
 * Keeps incoming requests until a person accepts, declines or snoozes them or marks them as
 * duplicates. Items live in the record store under the name of their submitter, and each write
 * here keeps that key. Reads pass through `awake`, which turns a snoozed item whose time is up
 * back to pending without storing it. Suggestions come from comparing words with those of existing
 * tasks; only accepting creates a task.
 */
import { z } from "zod";
import { USUALLY_CLOSED } from "../../src/shared/closed-tasks";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { inTurns } from "../core/limits/in-turns";
import { nameUpTo } from "../core/names";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";
import { fitAsLabels, type Task } from "./task";

const sources = ["manual", "github", "slack", "email", "api", "integration"] as const;
const priorities = ["low", "medium", "high", "urgent"] as const;

export interface TriageItem {
  id: string;
  title: string;
  description: string;
  source: (typeof sources)[number];
  sourceUrl?: string;
  /**
   * "pending" and "snoozed" can still be processed; the other three are final.
   */
  status: "pending" | "accepted" | "declined" | "duplicate" | "snoozed";
  priority?: Task["priority"];
  labels: string[];
  aiSuggestions?: object;
  suggestionsGenerated: boolean;
  snoozedUntil?: string;
  snoozeReason?: string;
  declineReason?: string;
  duplicateOfTaskId?: string;
  convertedTaskId?: string;
  assignedAgentId?: string;
  submittedBy?: string;
  /**
   * Absent while pending or snoozed; the statistics rely on this to tell handled requests from
   * waiting ones.
   */
  processedAt?: string;
  createdAt: string;
}

/** Under the name of who asked: everybody reads all of them, so those of one person have a limit together. */
export const triageOf = ({ store }: Engine) => recordsOf<TriageItem>(store, "board_triage");

/** Of a description. People decide by the list what becomes of a request. */
const longestInList = 2000;
/** Everybody who looks at the requests gets all of them. */
const reason = z.string().trim().max(2000).optional();
/**
 * Trimmed before the length check, so a label of blanks is refused; `fitAsLabels` limits their
 * joint length besides.
 */
const labels = z.array(z.string().trim().min(1).max(100)).max(50).refine(fitAsLabels).default([]);
const priority = z.enum(priorities).optional();

/**
 * The value of `action` chooses the schema, so each choice is checked for its own fields. A snooze
 * is given in hours, above 0 and up to 24 * 366 = 8,784.
 */
const action = z.discriminatedUnion("action", [
  z.object({
    action: z.literal("accept"),
    assignToAgentId: z.string().max(64).optional(),
    priority,
    additionalLabels: labels,
  }),
  z.object({ action: z.literal("decline"), declineReason: reason }),
  z.object({ action: z.literal("duplicate"), duplicateOfTaskId: z.string().min(1).max(64) }),
  z.object({
    action: z.literal("snooze"),
    snoozeDuration: z
      .number()
      .positive()
      .max(24 * 366),
    snoozeReason: reason,
  }),
]);

/**
 * Words of fewer than four letters or digits are left out: "Fix the login page" gives "login" and
 * "page".
 */
const wordsIn = (text: string) => new Set(text.toLowerCase().match(/[\p{L}\p{N}]{4,}/gu) ?? []);

/** The share of words that two titles have in common. */
function likeness(one: string, other: string): number {
  const [mine, theirs] = [wordsIn(one), wordsIn(other)];
  const shared = [...mine].filter((word) => theirs.has(word)).length;
  // Measured against the title with fewer words. "Login button broken" and "Login page slow today"
  // share 1 word of 3, about 0.33: enough to be near, too little for a possible duplicate. The 1
  // avoids dividing by zero when a title has no long words.
  return shared / Math.max(1, Math.min(mine.size, theirs.size));
}

/** Requests from anywhere, until somebody makes them tasks or turns them away. */
export function registerTriage(api: Api, engine: Engine): void {
  const { boards, store } = engine;
  const on = boardRoutes(api, engine.keys);
  const items = triageOf(engine);

  /** A snoozed one comes back by itself. */
  const awake = (item: TriageItem): TriageItem =>
    item.status === "snoozed" && Date.parse(item.snoozedUntil ?? "") <= Date.now()
      ? { ...item, status: "pending", snoozedUntil: undefined, snoozeReason: undefined }
      : item;
  const find = (id: string): TriageItem => {
    const item = items.get(id);
    if (!item) throw notFound("request");
    return awake(item);
  };

  /** With the beginnings of long descriptions: cards show two lines, and who accepts one gets all of it in the task. */
  function* listed(): Generator<void, TriageItem[]> {
    // Only ids are read up front, so that the rows can be fetched singly with a pause at the
    // `yield` after each.
    const ids = "SELECT id FROM records WHERE kind = 'board_triage' ORDER BY position DESC, id DESC";
    const found: TriageItem[] = [];
    for (const { id } of store.all<{ id: string }>(ids)) {
      const row = store.get<{ data: string }>(
        `SELECT json_set(data, '$.description', substr(data ->> 'description', 1, ${longestInList})) AS data
         FROM records WHERE kind = 'board_triage' AND id = ?`,
        id,
      );
      // A request removed during an earlier pause gives no row and is passed over.
      if (row) found.push(awake(JSON.parse(row.data)));
      yield;
    }
    return found;
  }

  on("GET /api/crewline/triage", ({ person }) => inTurns(engine, person.id, listed()));

  on("POST /api/crewline/triage", ({ person, body }) => {
    const fields = body({
      title: nameUpTo(300),
      description: z.string().trim().max(20_000).default(""),
      source: z.enum(sources).default("manual"),
      sourceUrl: z
        .url({ protocol: /^https?$/ })
        .max(2000)
        .optional(),
      priority,
      labels,
    });
    const item: TriageItem = {
      ...{ id: newId("triage"), status: "pending", suggestionsGenerated: false, submittedBy: person.name, ...fields },
      createdAt: new Date().toISOString(),
    };
    // Bounded under the submitter's name, unlike the later writes by `put`, which replace an item
    // already there.
    items.putBounded(item.submittedBy ?? "", item);
    return item;
  });

  on("GET /api/crewline/triage/stats", async ({ person }) => {
    const all = await inTurns(engine, person.id, listed());
    // A UTC day: the stored times also come from `toISOString`, so a shared prefix means the same
    // day.
    const today = new Date().toISOString().slice(0, 10);
    const isToday = (at?: string) => at?.startsWith(today) === true;
    // Waiting requests drop out. Handling times of 10 and 25 minutes average 17.5, answered as 18.
    const minutes = all.flatMap(({ createdAt, processedAt }) =>
      processedAt ? (Date.parse(processedAt) - Date.parse(createdAt)) / 60_000 : [],
    );
    const bySource: Record<string, number> = {};
    for (const { source } of all) bySource[source] = (bySource[source] ?? 0) + 1;
    return {
      pending: all.filter(({ status }) => status === "pending").length,
      todayProcessed: all.filter(({ processedAt }) => isToday(processedAt)).length,
      todayReceived: all.filter(({ createdAt }) => isToday(createdAt)).length,
      avgProcessingTime: minutes.length ? Math.round(minutes.reduce((sum, one) => sum + one, 0) / minutes.length) : 0,
      bySource,
    };
  });

  on("POST /api/crewline/triage/:id/suggestions", async ({ person, params, body }) => {
    const { title, description } = find(params.id);
    const { availableAgents } = body({
      availableAgents: z
        .array(z.object({ id: z.string(), name: z.string() }))
        .max(5000)
        .default([]),
    });
    const { tasks } = await inTurns(engine, person.id, boards.list({ closed: USUALLY_CLOSED }));
    // Nearest first; `known`, the labels and the duplicates below rely on this order.
    const near = tasks
      .map((task) => ({ task, similarity: likeness(title, task.title) }))
      .filter(({ similarity }) => similarity >= 0.3)
      .sort((one, other) => other.similarity - one.similarity);
    // The nearest task whose assignee the caller offers, which may not be the nearest of all.
    const known = near.find(({ task }) => availableAgents.some(({ id }) => id === task.assignedAgentId));
    const agent = availableAgents.find(({ id }) => id === known?.task.assignedAgentId);
    // Whole words in upper or lower case: "Server is DOWN" is urgent, "download" is not.
    const isUrgent = /\b(urgent|frost|down|silent|lost|wrong)\b/i.test(`${title} ${description}`);
    const aiSuggestions = {
      ...(agent &&
        known && {
          suggestedAssignee: { agentId: agent.id, agentName: agent.name, confidence: Math.min(0.95, known.similarity) },
        }),
      suggestedPriority: { priority: isUrgent ? "high" : "medium", confidence: isUrgent ? 0.8 : 0.5 },
      suggestedLabels: [...new Set(near.slice(0, 3).flatMap(({ task }) => task.labels))].slice(0, 3),
      possibleDuplicates: near
        .filter(({ similarity }) => similarity >= 0.6)
        .slice(0, 3)
        .map(({ task, similarity }) => ({ taskId: task.id, title: task.title, similarity })),
    };
    // Read again, as somebody may have processed the request during the wait above; storing what
    // was read before it would undo that.
    const item = find(params.id);
    items.put(item.submittedBy ?? "", { ...item, aiSuggestions, suggestionsGenerated: true });
    return aiSuggestions;
  });

  on("POST /api/crewline/triage/:id/process", ({ person, params, request }) => {
    // Parsed here rather than by `body`, so that whatever does not fit gets this one message.
    const wanted = action.safeParse(request.body);
    if (!wanted.success) throw new Refusal(400, "This is nothing that can be done with a request.");
    const item = find(params.id);
    if (item.status !== "pending" && item.status !== "snoozed")
      throw new Refusal(409, "Somebody has decided this request already.");
    const choice = wanted.data;
    // The request is stored last: if making the task or finding the duplicate throws, `put` is not
    // reached and the request stays undecided.
    return store.write(() => {
      const processed: TriageItem = { ...item, processedAt: new Date().toISOString() };
      switch (choice.action) {
        case "accept": {
          const assignedAgentId = choice.assignToAgentId;
          // The choice of whoever accepts goes before the priority in the request; both may be
          // missing.
          const level = choice.priority ?? item.priority;
          // Labels "bug" and "ui" with "ui" and "web" added become "bug", "ui" and "web".
          const { id } = boards.create(
            { title: item.title, description: item.description, priority: level, assignedAgentId, ownerId: person.id },
            person,
            { labels: [...new Set([...item.labels, ...choice.additionalLabels])] },
          );
          Object.assign(processed, { status: "accepted", convertedTaskId: id, assignedAgentId, priority: level });
          break;
        }
        case "decline":
          Object.assign(processed, { status: "declined", declineReason: choice.declineReason });
          break;
        case "duplicate":
          Object.assign(processed, {
            status: "duplicate",
            duplicateOfTaskId: boards.taskOrRefuse(choice.duplicateOfTaskId).id,
          });
          break;
        case "snooze":
          // `processedAt` is cleared, so a snooze does not count as handled. A duration of 24 adds
          // 86,400,000 ms to the present time.
          Object.assign(processed, {
            status: "snoozed",
            processedAt: undefined,
            snoozedUntil: new Date(Date.now() + choice.snoozeDuration * 3_600_000).toISOString(),
            snoozeReason: choice.snoozeReason,
          });
      }
      items.put(item.submittedBy ?? "", processed);
      return processed;
    });
  });
}
