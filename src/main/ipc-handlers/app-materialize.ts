/*
 * Lists an app's registry entries at the engine, then posts the app's secrets to each entry in
 * turn. The listing also settles which credential is used: the first one accepted there serves all
 * the posts that follow. Expected failures come back as a message, and the first one ends the run.
 */
import { isRecord } from "../../shared/is-record";
import { discardBody } from "../egress/discard-body";
import { netFetch } from "../egress/egress";
import { readRecord } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { secretsForApp } from "../secrets/app-secret-store";
import { getToken } from "../session/admin-token";
import { getAuth } from "../store/local-store";

type Outcome = { ok: true } | { ok: false; error: string };

const failure = (error: string): Outcome => ({ ok: false, error });

/**
 * Has the engine set up the agents that an app registered, with the app's own tokens. The page names only the app: which
 * entries get the tokens is the engine's list to say.
 */
export async function materializeApp(appId: string): Promise<Outcome> {
  const credentials = await candidateCredentials();
  if (!credentials.length) return failure("admin session unavailable");

  const listed = await listEntries(appId, credentials);
  if ("error" in listed) return failure(listed.error);
  if (!listed.entryIds.length) return failure("No registered agents for this app to materialize");

  // Read only once there are entries to receive the secrets.
  let mcpSecrets: Record<string, string>;
  try {
    mcpSecrets = await secretsForApp(appId);
  } catch {
    return failure("Secret store unavailable — connect the app again");
  }

  const body = JSON.stringify({ mcpSecrets });
  // Entries set up before a failure stay so, as nothing here undoes them.
  for (const id of listed.entryIds) {
    const path = `/api/admin/registry/${encodeURIComponent(id)}/materialize`;
    const response = await askRegistry(path, listed.credential, { method: "POST", body });
    if (!response) return failure("Network error materializing the app agent");
    // Only the status matters, so the body is dropped before either outcome is handled.
    discardBody(response);
    if (!response.ok) {
      const hint = response.status === 404 ? " (deploy the brenholt materialize endpoint first)" : "";
      return failure(`Materialize failed (HTTP ${response.status})${hint}`);
    }
  }
  return { ok: true };
}

/** The engine also accepts the token of a user who is an administrator, so a stale admin token must not be the last word. */
async function candidateCredentials(): Promise<string[]> {
  const tokens = [await getToken(), getAuth("jwt_token")];
  // Keeps the admin token first, and does not try the same token twice when both sources hold it.
  return [...new Set(tokens.filter((token): token is string => !!token))];
}

async function listEntries(
  appId: string,
  credentials: string[],
): Promise<{ credential: string; entryIds: string[] } | { error: string }> {
  // The colon is encoded too: app id "a b" becomes app%3Aa%20b.
  const path = `/api/admin/registry?source=${encodeURIComponent(`app:${appId}`)}`;
  // Overwritten by each refusal, so the message names the last one.
  let refusal = 403;
  for (const credential of credentials) {
    const response = await askRegistry(path, credential);
    if (!response) return { error: "Network error listing the app agents" };
    if (response.ok) {
      const { entries } = await readRecord(response);
      // An answer without a list counts as no entries, and entries without a usable id are
      // dropped.
      return { credential, entryIds: Array.isArray(entries) ? entries.map(idOf).filter((id) => id !== "") : [] };
    }
    // Only 401 and 403 can depend on the credential. A 500, for instance, ends the search without
    // trying the next one.
    if (response.status !== 401 && response.status !== 403) {
      return { error: `Could not list app agents (HTTP ${response.status})` };
    }
    refusal = response.status;
  }
  return { error: `Admin access required to materialize this app (HTTP ${refusal})` };
}

const idOf = (entry: unknown): string => (isRecord(entry) && typeof entry.id === "string" ? entry.id : "");

/** Null when the request did not get through. */
async function askRegistry(path: string, credential: string, request: RequestInit = {}): Promise<Response | null> {
  // Spread after the request's own fields, these headers replace any that a caller passes.
  const headers = { Authorization: `Bearer ${credential}`, "Content-Type": "application/json" };
  try {
    return await netFetch(ENGINE_URL + path, { ...request, headers }, { authorizedBearer: "app-materialize" });
  } catch {
    // Only a thrown error ends here. An HTTP error status is still a response, for the caller to
    // judge.
    return null;
  }
}
