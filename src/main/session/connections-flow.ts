/*
 * Runs the linking of a provider account, from the page's request to the link that comes back. A
 * start posts the provider's slug to the engine and opens the address it answers with; a returning
 * link that carries a ticket is exchanged at the engine, and the outcome reaches the window as
 * events on one channel. Both requests go through the same POST helper, which turns network
 * trouble and bad answers into failure codes. The IPC handler and the link handler share one flow,
 * built on first use, and with it the set of tickets under exchange.
 */
import type { ConnectionEvent, ConnectStartResult, PublicConnection } from "../../shared/bridge";
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import type { HandlerRegistry } from "../../shell";
import { displayText } from "../egress/display-text";
import { netFetch, openExternalUrl, sendToRenderer } from "../egress/egress";
import { readRecordOrNothing } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { answerPages } from "../ipc-handlers/answer-pages";
import { type ConnectionsLink, connectReturnTo, isProviderSlug } from "../links/connections-link";
import { getAuth } from "../store/local-store";
import { type GetMainWindow, liveMainWindow, refuseOthers } from "../windows/main-window-rule";
import { codeFrom, knownCode } from "./connections-flow-codes";
import { currentSession } from "./session-counter";

export { KNOWN_CODES } from "./connections-flow-codes";

export const EVENT_CHANNEL = "qor:connections-event";
const TIMEOUT_MS = 15_000;
const CONNECTION_STATUSES = ["active", "revoked", "needs_reauth"] as const;
/**
 * A longer address is refused, not cut: 4096 characters pass, 4097 don't, because a shortened URL
 * would be a different one.
 */
const MAX_AUTHORIZE_URL_CHARS = 4096;
const MAX_EXPIRES_AT_CHARS = 40;

export interface ConnectionsCollaborators {
  request: (url: string, init: RequestInit) => Promise<Response>;
  /** The signed-in user's. */
  getToken: () => string | null;
  /** Another number once somebody has signed in or out. */
  getSession: () => number;
  /** Without a slash at its end. */
  apiBase: string;
  openBrowser: (url: string) => Promise<void>;
  emit: (channel: string, event: ConnectionEvent) => void;
}

type Failure = { ok: false; code: string };
type FinalizeResult = { ok: true; connection: PublicConnection } | Failure;

const failure = (code: string): Failure => ({ ok: false, code });

/**
 * Links a user's account at a provider with their account at the engine: the system's browser goes to the provider, and a
 * `qor://connections` link comes back. Neither the authorization address nor the ticket in that link ever reaches a page
 * or the log.
 */
export function createConnectionsFlow(collaborators: ConnectionsCollaborators) {
  const { request, getToken, getSession, apiBase, openBrowser, emit } = collaborators;
  /** Tickets whose exchange is under way: the system may deliver one link twice. */
  const inFlight = new Set<string>();

  async function postJson(path: string, body: UnknownRecord) {
    const token = getToken();
    // Read together with the token, before the first wait, so that both belong to the same
    // sign-in.
    const session = getSession();
    if (!token) return failure("not_signed_in");
    let response: Response;
    try {
      // With `manual` a redirect is not followed, so the token and the body go to no other
      // address; the start or exchange then ends as a failure.
      response = await request(apiBase + path, {
        method: "POST",
        headers: { "content-type": "application/json", authorization: `Bearer ${token}` },
        body: JSON.stringify(body),
        redirect: "manual",
        signal: AbortSignal.timeout(TIMEOUT_MS),
      });
    } catch {
      return failure("network");
    }
    // A body that can't be read counts as an empty record: a bad status still gets its code, and
    // after a good one the callers find their fields missing and answer `server_error`.
    const answer: UnknownRecord = await readRecordOrNothing(response).catch(() => ({}));
    // Compared only after the body, the last wait here. Even a successful answer is dropped if the
    // session has changed by then.
    if (session !== getSession()) return failure("not_signed_in");
    return response.ok ? { ok: true as const, answer } : failure(codeFrom(response.status, answer.error));
  }

  // Success means only that the browser was opened; the connection itself is reported later,
  // through `handleLink`. The slug arrives unchecked from a page, so it is tested before it enters
  // the request and the return address.
  async function start(slug: unknown): Promise<ConnectStartResult> {
    if (!isProviderSlug(slug)) return failure("invalid_provider");
    const result = await postJson("/api/connections/start", {
      provider_slug: slug,
      return_to: connectReturnTo(slug),
    });
    if (!result.ok) return result;
    const { authorize_url, expires_at } = result.answer;
    const address = authorizationAddress(authorize_url);
    if (!address) return failure("server_error");
    try {
      await openBrowser(address);
    } catch {
      return failure("open_failed");
    }
    // The browser is open by now, so a missing expiry gives null and no failure. An ISO time with
    // milliseconds has 24 characters and stays whole.
    return { ok: true, expiresAt: typeof expires_at === "string" ? expires_at.slice(0, MAX_EXPIRES_AT_CHARS) : null };
  }

  async function finalize(ticket: string): Promise<FinalizeResult> {
    if (inFlight.has(ticket)) return failure("duplicate");
    // No wait lies between the check and this line, so two deliveries of one ticket can't both
    // pass.
    inFlight.add(ticket);
    try {
      const result = await postJson("/api/connections/finalize", { ticket });
      if (!result.ok) return result;
      const { status, connection } = result.answer;
      const reduced = publicConnection(connection);
      return status === "connected" && reduced ? { ok: true, connection: reduced } : failure("server_error");
    } finally {
      // Also reached after a failure, so the same ticket can be tried again once its exchange has
      // ended.
      inFlight.delete(ticket);
    }
  }

  async function handleLink(link: ConnectionsLink | null): Promise<void> {
    if (!link) return;
    const { kind, provider } = link;
    if (kind === "open") {
      emit(EVENT_CHANNEL, { kind, provider });
    } else if (kind === "error") {
      // The code in a link is text from outside the program, so a page gets only what `knownCode`
      // makes of it.
      emit(EVENT_CHANNEL, { kind, provider, code: knownCode(link.code) });
    } else {
      emit(EVENT_CHANNEL, { kind: "finalizing", provider });
      // `postJson` answers `not_signed_in` when the session changes on the way; without this
      // second comparison the next user would see that as an error of their own.
      const session = getSession();
      const result = await finalize(link.ticket);
      // Whoever sits here now has nothing to do with the account.
      if (session !== getSession()) return;
      if (result.ok) {
        const { connection } = result;
        emit(EVENT_CHANNEL, { kind: "connected", provider: connection.provider_slug ?? provider, connection });
      } else if (result.code !== "duplicate") {
        // A duplicate stays silent because the first delivery reports the outcome. It has still
        // sent its own `finalizing` event.
        emit(EVENT_CHANNEL, { kind: "error", provider, code: result.code });
      }
    }
  }

  return { start, finalize, handleLink };
}

/** The address goes to the system's browser: nothing but a plain https page may be opened there. */
function authorizationAddress(address: unknown): string | null {
  // `canParse` comes first because `new URL` raises on text it can't read.
  if (typeof address !== "string" || address.length > MAX_AUTHORIZE_URL_CHARS || !URL.canParse(address)) return null;
  const { protocol, username, password, href } = new URL(address);
  // Hands on the parsed form, so what the browser gets is exactly what was checked here.
  return protocol === "https:" && !username && !password ? href : null;
}

/** All that a page gets to know of a connection. */
export function publicConnection(connection: unknown): PublicConnection | null {
  if (!isRecord(connection)) return null;
  const id = displayText(connection.id, 128);
  if (!id) return null;
  return {
    id,
    provider_slug: displayText(connection.provider_slug, 64),
    provider_name: displayText(connection.provider_name, 120),
    account_label: displayText(connection.account_label, 200),
    status: CONNECTION_STATUSES.find((status) => status === connection.status) ?? "active",
  };
}

let defaultFlow: ReturnType<typeof createConnectionsFlow> | null = null;

/**
 * The flow keeps the window getter of the first call; one passed later has no effect.
 */
function getDefaultFlow(getMainWindow: GetMainWindow) {
  defaultFlow ??= createConnectionsFlow({
    request: netFetch,
    // Asked anew for each request, since this one flow outlives sign-ins and sign-outs.
    getToken: () => getAuth("jwt_token"),
    getSession: currentSession,
    apiBase: ENGINE_URL,
    openBrowser: openExternalUrl,
    emit: (channel, event) => sendToRenderer(liveMainWindow(getMainWindow), channel, event),
  });
  return defaultFlow;
}

export function registerConnectionsIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const answer = answerPages(registry, refuseOthers(getMainWindow, failure("forbidden")));
  answer("connectionsStart", (_event, slug) => getDefaultFlow(getMainWindow).start(slug));
}

export async function handleConnectionsLink(link: ConnectionsLink | null, getMainWindow: GetMainWindow): Promise<void> {
  await getDefaultFlow(getMainWindow).handleLink(link);
}
