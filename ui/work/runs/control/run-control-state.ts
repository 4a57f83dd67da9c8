/*
 * Reads who controls a run, and sends the requests that take control or hand it back. Both ways
 * pass the answer through `parseRunControlState`, which insists on a run id, a known status and a
 * valid epoch and fills in the rest. A read ends as a state, "hidden" or "failed"; a write ends as
 * a state or a `ControlFailure`. A fetch that fails becomes one of these values, so callers need
 * not catch it.
 */
import { fetchWithTimeout, recordOf, safePath, textOf } from "@core";

/** Who steers a run's agent: the agent itself, or a person who has taken over. */
export interface RunControlState {
  runId: string;
  supported: boolean;
  status: "agent_active" | "human_control" | "handback_pending";
  /** "agent", "human" or "human:<user id>". */
  controlOwner: string;
  heldByCaller: boolean;
  /** Rises with each change; a hand-back names the one that the person saw. */
  epoch: number;
  reapprovalPending: boolean;
  takenOnThisRun: boolean;
  /** Null where the engine does not say. */
  canControl: boolean | null;
}

const STATUSES = ["agent_active", "human_control", "handback_pending"] as const;

/**
 * Takes the state either wrapped in `control` or bare. Null means that it can't be used at all.
 */
export function parseRunControlState(answer: unknown): RunControlState | null {
  const outer = recordOf(answer);
  const control = "control" in outer ? recordOf(outer["control"]) : outer;
  const runId = control["run_id"];
  const epoch = control["epoch"];
  const can = control["can_control"];
  const status = STATUSES.find((known) => known === control["status"]);
  if (typeof runId !== "string" || !status) return null;
  // 0 is a valid epoch; -1, 1.5 and NaN are not. The number goes back to the server with a
  // hand-back, so it has to be exact.
  if (typeof epoch !== "number" || !Number.isSafeInteger(epoch) || epoch < 0) return null;
  // The defaults differ on purpose of the field: `supported` and `heldByCaller` need a literal
  // true, while `takenOnThisRun` is false only when the answer says so. A missing field thus never
  // claims that control came from another run.
  return {
    runId,
    supported: control["supported"] === true,
    status,
    controlOwner: textOf(control["control_owner"]) || (status === "human_control" ? "human" : "agent"),
    heldByCaller: control["held_by_caller"] === true,
    epoch,
    reapprovalPending: status === "handback_pending" || control["reapproval_pending"] === true,
    takenOnThisRun: control["taken_on_this_run"] !== false,
    canControl: typeof can === "boolean" ? can : null,
  };
}

export type ControlFailure =
  | { kind: "denied" | "invalid_epoch" | "not_active" | "unsupported" | "network" }
  | { kind: "conflict"; state: RunControlState | null }
  | { kind: "error"; status: number };

/**
 * A 404 means "denied" whatever its code, whereas `fetchRunControl` reads the same status as
 * "hidden". A conflict carries the state from its own body, or null if that can't be parsed.
 */
export function runControlFailure(status: number, body: unknown): ControlFailure {
  const code = recordOf(body)["code"];
  if (status === 404) return { kind: "denied" };
  if (status === 400 && code === "invalid_epoch") return { kind: "invalid_epoch" };
  if (status === 409 && code === "control_conflict") return { kind: "conflict", state: parseRunControlState(body) };
  if (status === 409 && code === "run_not_active") return { kind: "not_active" };
  if (status === 409 && code === "control_unsupported") return { kind: "unsupported" };
  return { kind: "error", status };
}

/** "hidden" when this run has nothing to control, "failed" when nobody can tell at the moment. */
export type ControlReading = RunControlState | "hidden" | "failed";

const pathOf = (runId: string) => safePath`/api/user/runs/${runId}/control`;

export async function fetchRunControl(runId: string): Promise<ControlReading> {
  try {
    const response = await fetchWithTimeout(pathOf(runId));
    if (response.status === 404) return "hidden";
    if (!response.ok) return "failed";
    // A successful answer that can't be parsed counts as "hidden", not "failed". The control
    // poller applies "hidden" to the screen but leaves the screen as it is after "failed".
    return parseRunControlState(await response.json().catch(() => null)) ?? "hidden";
  } catch {
    return "failed";
  }
}

/**
 * Tell the two apart by `failure`, not by `state`, which may be null after a success.
 */
export type ControlWrite = { state: RunControlState | null; failure?: undefined } | { failure: ControlFailure };

async function postRunControl(path: string, json: object): Promise<ControlWrite> {
  try {
    const response = await fetchWithTimeout(path, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(json),
    });
    // Catching here keeps the HTTP status of an answer that is not JSON. Otherwise the outer catch
    // would report it as a network failure.
    const body: unknown = await response.json().catch(() => null);
    return response.ok ? { state: parseRunControlState(body) } : { failure: runControlFailure(response.status, body) };
  } catch {
    return { failure: { kind: "network" } };
  }
}

export const takeRunControl = (runId: string) => postRunControl(`${pathOf(runId)}/take`, {});

/**
 * An epoch that the server rejects with `invalid_epoch` comes back as a failure of that kind;
 * taking control sends no epoch.
 */
export const releaseRunControl = (runId: string, epoch: number) =>
  postRunControl(`${pathOf(runId)}/release`, { epoch });
