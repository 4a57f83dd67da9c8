/*
 * Keeps forms that people build and the submissions others fill in, and can turn a submission into
 * a task. Form writes go through keep, which bounds what one maker's forms take up and adds the
 * number of submissions. Submissions are filed under their form's id, which is how they are
 * counted, listed and cleared. A submission that makes a task is stored after it, so that it can
 * carry the task's id.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { inTurns } from "../core/limits/in-turns";
import { nameUpTo } from "../core/names";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";
import { fitAsLabels, longestDescription } from "./task";

/**
 * One question of a form. Its id is the key under which a submission holds the answer, so changing
 * the id parts the question from answers already given.
 */
const field = z.object({
  id: z.string().min(1).max(100),
  type: z.enum(["text", "paragraph", "select", "multi_select", "date", "number", "file", "checkbox"]),
  label: z.string().max(1000),
  description: z.string().max(5000).nullish(),
  placeholder: z.string().max(1000).nullish(),
  required: z.boolean().default(false),
  options: z
    .array(z.object({ id: z.string().max(100), label: z.string().max(1000), value: z.string().max(1000) }))
    .max(500)
    .nullish(),
  validation: z.record(z.string().max(100), z.unknown()).nullish(),
  conditional: z.record(z.string().max(100), z.unknown()).nullish(),
  order: z.number().default(0),
});

/** Of all questions together: whoever fills in a form draws them at once. */
const mostChoices = 5000;

/**
 * Serves both creating and changing: creation takes it whole with its defaults, a change takes it
 * with every field optional. The 5000 choices are counted across all fields, so 200 questions can
 * have 25 each, though a single one may have 500.
 */
const shape = {
  name: nameUpTo(300),
  description: z.string().max(20_000).default(""),
  createsTask: z.boolean().default(false),
  defaultPriority: z.enum(["low", "medium", "high", "urgent"]).nullish(),
  defaultLabels: z.array(z.string().max(100)).max(50).refine(fitAsLabels).default([]),
  fields: z
    .array(field)
    .max(200)
    .refine((fields) => fields.flatMap(({ options }) => options ?? []).length <= mostChoices)
    .default([]),
};

export interface Form extends z.output<z.ZodObject<typeof shape>> {
  id: string;
  /** Missing in forms of a time before it was kept. */
  createdBy?: string;
  isPublished: boolean;
  createdAt: string;
  updatedAt: string;
}

/**
 * Holds the answers as they were sent, by field id and without the questions' labels, which are
 * looked up in the form when text is made of them.
 */
export interface Submission {
  id: string;
  formId: string;
  /**
   * Keys are not compared with the form's fields. One that matches no field is stored, but doesn't
   * show in a task's text.
   */
  data: Record<string, string | number | boolean | string[] | null>;
  submittedAt: string;
  submittedBy: string;
  taskId?: string;
}

export const formsOf = ({ store }: Engine) => recordsOf<Form>(store, "board_form");
export const submissionsOf = ({ store }: Engine) => recordsOf<Submission>(store, "board_submission");

const answer = z.union([
  z.string().max(100_000),
  z.number(),
  z.boolean(),
  z.array(z.string().max(1000)).max(500),
  z.null(),
]);

/** Bytes of all forms of one person: everybody loads them together. */
const mostOfMaker = 4 * 1024 * 1024;

/** What somebody filled in, as the text of a task. */
const asText = ({ fields }: Form, data: Submission["data"]): string =>
  fields
    .flatMap(({ id, label }) => {
      // Unanswered questions leave no line. The number 0 and an unticked box do count as answers;
      // the box reads "No".
      const value = data[id];
      if (value === undefined || value === null || value === "") return [];
      const text = Array.isArray(value)
        ? value.join(", ")
        : typeof value === "boolean"
          ? value
            ? "Yes"
            : "No"
          : value;
      // Without a label the field's id stands in for it, so the answer can still be told apart.
      return [`**${label || id}**: ${text}`];
    })
    .join("\n\n");

export function registerForms(api: Api, engine: Engine): void {
  const { boards, store } = engine;
  const on = boardRoutes(api, engine.keys);
  const forms = formsOf(engine);
  const submissions = submissionsOf(engine);

  const find = (id: string): Form => {
    const form = forms.get(id);
    if (!form) throw notFound("form");
    return form;
  };
  const view = (form: Form) => ({ ...form, submissionCount: submissions.count(form.id) });
  // Each maker has room of their own, so that nobody fills it for the others.
  const keep = (form: Form) => {
    // An edit counts towards the room of the form's maker, whoever makes it, because change
    // carries createdBy over.
    forms.putBounded(form.createdBy ?? "", form, mostOfMaker);
    return view(form);
  };
  // Refuses an unknown id before anything is written. The changes are shallow: a new list of
  // fields replaces the old one whole.
  const change = (id: string, changes: Partial<Form>) =>
    keep({ ...find(id), ...changes, updatedAt: new Date().toISOString() });

  on("GET /api/crewline/forms", async ({ person }) => {
    // Reads just the ids at first; the forms themselves are drawn through inTurns on this person's
    // behalf.
    const ids = "SELECT id FROM records WHERE kind = 'board_form' ORDER BY position, id";
    const all = forms.each(store.all<{ id: string }>(ids).map(({ id }) => id));
    return (await inTurns(engine, person.id, all)).map(view);
  });
  on("POST /api/crewline/forms", ({ person, body }) => {
    const now = new Date().toISOString();
    const made = { id: newId("form"), createdBy: person.id, isPublished: false, createdAt: now, updatedAt: now };
    return keep({ ...made, ...body(shape) });
  });
  on("PUT /api/crewline/forms/:id", ({ params, body, request }) => {
    const fields = body({ ...z.object(shape).partial().shape });
    // What is not sent stays as it is, whatever a new form would get.
    const sent = Object.entries(fields).filter(([name]) => Object.hasOwn(Object(request.body), name));
    return change(params.id, Object.fromEntries(sent));
  });
  on("DELETE /api/crewline/forms/:id", ({ params }) => {
    const { id } = find(params.id);
    // Submissions go with their form in one write, since they can only be reached through it.
    store.write(() => {
      submissions.clear(id);
      forms.remove(id);
    });
  });
  on("POST /api/crewline/forms/:id/publish", ({ params }) => change(params.id, { isPublished: true }));
  on("POST /api/crewline/forms/:id/unpublish", ({ params }) => change(params.id, { isPublished: false }));

  on("GET /api/crewline/forms/:id/submissions", async ({ person, params }) =>
    (await inTurns(engine, person.id, submissions.steps(find(params.id).id))).reverse(),
  );
  on("POST /api/crewline/forms/:id/submissions", ({ person, params, body }) => {
    const form = find(params.id);
    const { data } = body({ data: z.record(z.string().max(100), answer) });
    const submission: Submission = {
      ...{ id: newId("sub"), formId: form.id, data, submittedBy: person.email, submittedAt: new Date().toISOString() },
    };
    // The task and the submission that points to it are made together, so neither is meant to
    // stand without the other.
    return store.write(() => {
      if (form.createsTask) {
        // The first field of type "text" names the task. A form "Bug" answered with "Login fails"
        // gives "Bug: Login fails", cut to 300 characters; without an answer there the form's name
        // stands alone.
        const [first] = form.fields.filter(({ type }) => type === "text");
        const named = first && data[first.id];
        const title = `${form.name}${typeof named === "string" && named ? `: ${named}` : ""}`.slice(0, 300);
        const fields = {
          title,
          // What is beyond stands in the submission.
          description: asText(form, data).slice(0, longestDescription),
          priority: form.defaultPriority ?? undefined,
        };
        submission.taskId = boards.create(fields, person, { labels: form.defaultLabels }).id;
      }
      submissions.putBounded(form.id, submission);
      return submission;
    });
  });
}
