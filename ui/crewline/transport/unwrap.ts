import { recordOf } from "@core";

/** What an answer is about, without its envelope. */
export const unwrapCrewlineData = (answer: unknown): unknown => recordOf(answer)["data"] ?? answer;

const LISTS = ["tasks", "boards", "items", "sprints", "forms"];

export function unwrapCrewlineList(answer: unknown): unknown[] {
  const data = unwrapCrewlineData(answer);
  const fields = recordOf(data);
  for (const list of [data, ...LISTS.map((name) => fields[name])]) if (Array.isArray(list)) return list;
  return [];
}

/** Null stays: it clears a field. */
export const dropUndefinedFields = (fields: object): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
