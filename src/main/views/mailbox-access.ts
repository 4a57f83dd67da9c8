import { isRecord, type UnknownRecord } from "../../shared/is-record";
import { type RestFailure, refuse } from "./local-rest";

/**
 * One token opens every team mailbox, so who may read which is decided here, by what the host knows and never by what a
 * page says: an administrator sees all, everybody else their own.
 */

export interface MailboxIdentity {
  isAdmin: boolean;
  ownAddress: string | null;
}

const CATCH_ALL: { [request: string]: string } = {
  "GET /code": "Catch-all reads require the admin token on this device.",
  "GET /addresses": "Catch-all reads require the admin token on this device.",
  "POST /mailboxes": "Provisioning addresses requires the admin token on this device.",
};

const READ_OTHERS = "Reading another mailbox requires the admin token on this device.";
/** Where a request names the mailbox that it acts for. */
const SCOPED: { [request: string]: { part: "query" | "body"; field: string; refusal: string } } = {
  "GET /inbox": { part: "query", field: "address", refusal: READ_OTHERS },
  "GET /messages": { part: "query", field: "address", refusal: READ_OTHERS },
  "GET /message": { part: "query", field: "address", refusal: READ_OTHERS },
  "POST /read": {
    part: "body",
    field: "address",
    refusal: "Marking another mailbox requires the admin token on this device.",
  },
  "POST /internal-send": {
    part: "body",
    field: "from",
    refusal: "Sending as another address requires the admin token on this device.",
  },
};

const recordOf = (value: unknown): UnknownRecord => (isRecord(value) && !Array.isArray(value) ? { ...value } : {});

/** A mailbox that is not the user's own is refused loudly: their own mail under its name would be wrong. */
export function applyIdentityPolicy(
  request: unknown,
  { isAdmin, ownAddress }: MailboxIdentity,
): { ok: true; request: UnknownRecord } | RestFailure {
  if (!isRecord(request)) return refuse("bad-request", "Malformed request.");
  const path = typeof request.path === "string" ? request.path : "";
  const name = `${String(request.method ?? "GET").toUpperCase()} ${path}`;
  if (isAdmin || path === "/health") return { ok: true, request };
  const catchAll = CATCH_ALL[name];
  if (catchAll) return refuse("admin-only", catchAll);
  if (!ownAddress) return refuse("no-identity", "No signed-in user email to scope the mailbox.");
  const scope = SCOPED[name];
  if (!scope) return { ok: true, request: { ...request } };

  const isForeign = (value: unknown) => {
    const address = String(value ?? "")
      .trim()
      .toLowerCase();
    return address !== "" && address !== ownAddress;
  };
  const scoped = recordOf(request[scope.part]);
  if (isForeign(scoped[scope.field]) || isForeign(recordOf(request.query).address))
    return refuse("admin-only", scope.refusal);
  return { ok: true, request: { ...request, [scope.part]: { ...scoped, [scope.field]: ownAddress } } };
}
