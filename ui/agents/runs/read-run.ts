/*
 * Fetches one run and turns each way it can go into a value: the parsed run, or null with a status
 * and a sentence to show. Callers tell the two apart by `run` and need no catch of their own.
 */
import { fetchWithTimeout, safePath } from "@core";
import { parseRunRecord, type RunRecord } from "./run-record";

/** `status` is 0 without an answer. */
export type RunReading = { run: RunRecord } | { run: null; status: number; error: string };

const NO_ANSWER = "Run unavailable. Check your connection.";

export function runReadErrorText(status: number): string {
  // Both statuses share one text, so the reader is not told which it was.
  if (status === 404 || status === 403) return "You don't have access to this run, or it no longer exists.";
  if (status === 401) return "Your session expired. Sign in again to view this run.";
  return `Run unavailable (${status}).`;
}

/** Never fails: what went wrong is said to the reader. */
export async function readRun(id: string): Promise<RunReading> {
  try {
    const response = await fetchWithTimeout(safePath`/api/user/runs/${id}`);
    const { status } = response;
    if (!response.ok) return { run: null, status, error: runReadErrorText(status) };
    // Awaited inside the try, so a body that is not JSON ends in the catch as well.
    const run = parseRunRecord(await response.json());
    return run ? { run } : { run: null, status, error: "This run could not be read." };
  } catch {
    return { run: null, status: 0, error: NO_ANSWER };
  }
}
