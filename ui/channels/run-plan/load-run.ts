/*
 * Asks the server for one run and turns the outcome into either a parsed run or a sentence for the
 * user. A caller tells the two apart by which key is present.
 */
import { fetchWithTimeout, safePath } from "@core";
import { parseRunRecord, type RunRecord } from "../../agents";

/**
 * Exactly one key is set, so `"run" in result` is enough to choose.
 */
export type RunLoadResult = { run: RunRecord } | { note: string };

/** Never fails: what went wrong is said in the card. */
export async function loadRunForPlanCard(traceId: string): Promise<RunLoadResult> {
  try {
    const response = await fetchWithTimeout(safePath`/api/user/runs/${traceId}`);
    if (response.status === 404) return { note: "This run was not found, or you cannot see it." };
    if (!response.ok) return { note: `Run unavailable (${response.status}).` };
    const run = parseRunRecord(await response.json());
    return run ? { run } : { note: "This run could not be read." };
  } catch {
    return { note: "Run unavailable. Check your connection." };
  }
}
