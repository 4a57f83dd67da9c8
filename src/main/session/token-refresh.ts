/*
 * Renews the signed-in user's token ahead of its expiry and hands the new one to the store, the
 * page, the socket pool and the execution streams, in that order. A success plans the next renewal
 * from the new token, a passing failure tries again after a growing wait, and a refusal ends the
 * chain. The module has one timer and one generation number, so a new schedule takes the place of
 * the one before. The session number, compared after the waits, keeps a late answer from acting
 * for the next user.
 */
import type { RefreshResult } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { endsAtQuit, endsAtSignOut } from "../boot/lifetimes";
import { discardBody } from "../egress/discard-body";
import { sendToRenderer } from "../egress/egress";
import { postToEngine, readRecord } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { initExecutionStreams } from "../realtime/exec-stream";
import { rotateToken } from "../realtime/ws-manager";
import { getAuth, isUser, setAuth } from "../store/local-store";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { emptyPopover } from "../windows/tray-popover";
import { currentSession } from "./session-counter";
import { renewalDelay, retryDelay, TIMER_LIMIT_MS } from "./token-refresh-timing";

const REQUEST_TIMEOUT_MS = 20_000;

const renewed: RefreshResult = { ok: true, invalid: false };
/**
 * Also the answer when no token is stored or the session changed during a wait.
 */
const passingFailure: RefreshResult = { ok: false, invalid: false };
const refused: RefreshResult = { ok: false, invalid: true };

let refreshTimer: NodeJS.Timeout | undefined;
/** Raised by every new schedule; a run that belongs to an older one does nothing more. */
let refreshGeneration = 0;

/** One renewal at the engine. It never raises; only `invalid` means that the user has to sign in again. */
export async function refreshToken(getMainWindow: GetMainWindow): Promise<RefreshResult> {
  const session = currentSession();
  const isOver = () => session !== currentSession();
  try {
    const token = getAuth("jwt_token");
    if (!token) return passingFailure;
    const response = await postToEngine("/api/auth/refresh", { token }, REQUEST_TIMEOUT_MS);
    if (isOver()) return passingFailure;
    if (!response.ok) {
      discardBody(response);
      // These three mean that the engine rejects the token itself; anything else, such as 429 or
      // 500, is worth another try.
      const invalid = [400, 401, 403].includes(response.status);
      log.warn(`[ipc] Token refresh ${response.status} (${invalid ? "invalid" : "transient"})`);
      if (!invalid) return passingFailure;
      emptyPopover();
      desktop().leaveBoxes();
      return refused;
    }
    const answer = await readRecord(response);
    // Reading the body was another wait, so the session is compared again before the store is
    // touched; otherwise an old user's token could replace the new user's.
    if (isOver() || typeof answer.token !== "string" || !answer.token) return passingFailure;
    const user = isUser(answer.user) ? answer.user : undefined;

    setAuth("jwt_token", answer.token);
    if (user) setAuth("user_data", JSON.stringify(user));
    // The pages get the token before the pool, which may first have to fetch its channel lists.
    const window = liveMainWindow(getMainWindow);
    if (window) sendToRenderer(window, "qor:token-refreshed", { token: answer.token, ...(user && { user }) });
    await rotateToken(answer.token, ENGINE_URL, getMainWindow);
    if (isOver()) return passingFailure;
    initExecutionStreams(answer.token, ENGINE_URL);
    log.info("[ipc] Token refreshed successfully");
    return renewed;
  } catch (error) {
    log.error("[ipc] Token refresh failed (transient):", messageOf(error));
    return passingFailure;
  }
}

/** Keeps the stored token fresh from now on, in place of whatever schedule ran before. */
export function scheduleTokenRefresh(getMainWindow: GetMainWindow): void {
  schedule(getMainWindow, { justRenewed: false });
}

/**
 * Clearing the timer stops a run that has not begun; the raised number stops one that is waiting
 * for the engine from planning anything further.
 */
function stopTokenRefresh(): void {
  clearTimeout(refreshTimer);
  refreshGeneration += 1;
}

/**
 * A failure here leaves the running schedule as it was, with its own retries.
 */
export async function renewForPage(getMainWindow: GetMainWindow): Promise<RefreshResult> {
  const result = await refreshToken(getMainWindow);
  if (result.ok) schedule(getMainWindow, { justRenewed: true });
  return result;
}

function schedule(getMainWindow: GetMainWindow, { justRenewed }: { justRenewed: boolean }): void {
  stopTokenRefresh();
  endsAtSignOut("timers", "token renewal", stopTokenRefresh);
  endsAtQuit("timers", "token renewal", stopTokenRefresh);
  const generation = refreshGeneration;
  const delay = renewalDelay(getAuth("jwt_token"), { justRenewed });
  // Without a readable expiry there is no timer, and the token is renewed only when a page asks.
  if (delay === null) return;
  if (delay === 0) {
    void run(getMainWindow, generation, 0);
    return;
  }
  log.info(`[ipc] Token refresh scheduled in ${Math.round(delay / 60_000)} min`);
  // The limit is about 24.8 days. After such a wait the delay is worked out again from the token
  // stored by then.
  refreshTimer =
    delay > TIMER_LIMIT_MS
      ? setTimeout(() => scheduleTokenRefresh(getMainWindow), TIMER_LIMIT_MS)
      : setTimeout(() => void run(getMainWindow, generation, 0), delay);
}

async function run(getMainWindow: GetMainWindow, generation: number, attempt: number): Promise<void> {
  if (generation !== refreshGeneration) return;
  const { ok, invalid } = await refreshToken(getMainWindow);
  // A page's renewal may have set a new schedule during the wait; going on would leave two chains
  // running.
  if (generation !== refreshGeneration || invalid) return;
  if (ok) {
    schedule(getMainWindow, { justRenewed: true });
    return;
  }
  // Attempts count from 0 and each success starts over: 90 s, 180 s, 360 s and so on up to 20
  // minutes, plus less than 30 s of jitter.
  const delay = retryDelay(attempt);
  log.warn(`[ipc] Token refresh transient-failed; retrying in ${Math.round(delay / 1000)}s`);
  refreshTimer = setTimeout(() => void run(getMainWindow, generation, attempt + 1), delay);
}
