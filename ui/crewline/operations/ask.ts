/*
 * Sends requests through `crewlineFetch`, unwraps the answers and gives them to the caller's
 * parser, which alone decides the resulting type.
 */
import { crewlineFetch, unwrapCrewlineData, unwrapCrewlineList } from "../transport";

export { safePath as at } from "@core";

type Parse<T> = (value: unknown) => T;

/**
 * The arrow keeps the index that `map` adds away from parsers with a second parameter.
 */
export const askList = async <T>(path: string, parse: Parse<T>): Promise<T[]> =>
  unwrapCrewlineList(await crewlineFetch(path)).map((entry) => parse(entry));

function readOne<T>(answer: unknown, parse: Parse<T>): T {
  const record = unwrapCrewlineData(answer);
  // Null, a text or a number throws here, before parsing. An array passes, so a parser has to cope
  // with one.
  if (typeof record !== "object" || record === null)
    throw new Error("The task boards gave an answer that this app could not read.");
  return parse(record);
}

export const askOne = async <T>(path: string, parse: Parse<T>): Promise<T> => readOne(await crewlineFetch(path), parse);

/** Fields without a value are left out; null clears one. */
export const tell = (method: "POST" | "PUT" | "PATCH" | "DELETE", path: string, fields?: object): Promise<unknown> =>
  crewlineFetch(path, { method, body: fields && JSON.stringify(fields) });

/** For a change that gives back what it has changed. */
export const tellFor = async <T>(method: "POST" | "PUT", path: string, fields: object, parse: Parse<T>): Promise<T> =>
  readOne(await tell(method, path, fields), parse);
