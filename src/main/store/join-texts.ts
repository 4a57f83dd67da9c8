import { isDraftName } from "../../shared/draft-names";
import { isRecord } from "../../shared/is-record";

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Nobody writes that much a second time because they are asked to. */
const takesLong = (text: string): boolean => text.length > 100 || text.includes("\n");

/** Of a form that was filled in twice, the later values count, and long texts go on with what was written later. */
function joinForms(first: Record<string, unknown>, later: Record<string, unknown>): Record<string, unknown> {
  const joined = Object.entries(first).map(([field, value]) => {
    const newer = later[field] || value;
    if (isRecord(value) && isRecord(newer)) return [field, { ...value, ...newer }];
    const isToKeep = typeof value === "string" && takesLong(value) && value !== newer;
    return [field, isToKeep ? `${value}\n\n${newer}` : newer];
  });
  return { ...later, ...Object.fromEntries(joined) };
}

/** The same for one of several texts under a name. */
function joinPart(name: string, first: string, later: string): string {
  const [form, newer] = [parsed(first), parsed(later)];
  const areForms = isDraftName(name) && isRecord(form) && isRecord(newer);
  return areForms ? JSON.stringify(joinForms(form, newer)) : joinTexts(name, first, later);
}

/**
 * Two values that were kept under one name, the later one without knowledge of the first: the first holds, and what the
 * later one has besides is added to it. So a draft goes on with a new paragraph, a list has the entries of both, and a
 * mark stays at the older place.
 */
export function joinTexts(name: string, first: string, later: string): string {
  if (first === later) return first;
  const [one, other] = [parsed(first), parsed(later)];
  if (Array.isArray(one) && Array.isArray(other)) {
    const known = new Set(one.map((entry) => JSON.stringify(entry)));
    // Lists begin with the newest.
    return JSON.stringify([...other.filter((entry) => !known.has(JSON.stringify(entry))), ...one]);
  }
  if (isRecord(one) && isRecord(other)) {
    const joined = Object.entries(one).map(([key, value]) => {
      const more = other[key];
      return [key, typeof value === "string" && typeof more === "string" ? joinPart(name, value, more) : value];
    });
    return JSON.stringify({ ...other, ...Object.fromEntries(joined) });
  }
  return isDraftName(name) ? `${first}\n\n${later}` : first;
}
