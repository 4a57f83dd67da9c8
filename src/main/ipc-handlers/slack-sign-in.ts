/*
 * Signs a user in to Slack through the system's browser. startSlackSignIn sends the engine the
 * hash of a fresh random verifier, opens the page it names and waits; handleSlackCallback later
 * trades the code from the callback address, together with the verifier, for a token and settles
 * that wait. The two halves meet in pendingSlackLogin, which holds one sign-in at most. Whoever
 * settles a waiting sign-in gets it through takePending, which also stops its timer.
 */
import { createHash, randomBytes } from "node:crypto";
import type { AuthResult } from "../../shared/bridge";
import { openExternalUrl } from "../egress/egress";
import { postToEngine, readRecordOrNothing, textOr } from "../egress/engine-requests";
import { ENGINE_URL } from "../egress/engine-url";
import { failureSentence } from "../egress/failure-sentence";
import { beginSignIn, currentSession } from "../session/session-counter";
import { persistSession } from "../session/session-lifecycle";
import { isUser } from "../store/local-store";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";

/**
 * Limits each of the two engine calls; the wait for the user in the browser has its own limit
 * below.
 */
const REQUEST_TIMEOUT_MS = 30_000;
const CALLBACK_TIMEOUT_MS = 300_000;

interface PendingSlackLogin {
  /**
   * Kept in memory until the exchange. The engine sees its hash at first and the text itself only
   * with the code, so a code caught on the way is of no use alone.
   */
  codeVerifier: string;
  /** The one in which it was begun. */
  session: number;
  finish: (result: AuthResult) => void;
  timer: NodeJS.Timeout;
}

let pendingSlackLogin: PendingSlackLogin | null = null;

const failure = (error: string): AuthResult => ({ success: false, error });
const replaced = failure("Somebody else has signed in meanwhile");

/** Answers when the browser has come back through `qor://auth-callback`, or when nobody did for five minutes. */
export async function startSlackSignIn(): Promise<AuthResult> {
  // Read before the first wait, so that a change of user during the engine call or in the browser
  // shows up in exchange.
  const session = currentSession();
  const { signal } = beginSignIn();
  try {
    // 32 bytes become 43 base64url letters, the shortest verifier that PKCE allows.
    const codeVerifier = randomBytes(32).toString("base64url");
    // The hash is taken over the verifier's text, not over the 32 raw bytes, since the text is
    // what the engine receives later.
    const codeChallenge = createHash("sha256").update(codeVerifier).digest("base64url");
    const response = await postToEngine(
      "/api/slack-login/begin",
      { redirect: "qor://auth-callback", codeChallenge },
      REQUEST_TIMEOUT_MS,
    );
    const { authorizeUrl, error } = await readRecordOrNothing(response);
    if (!response.ok || !authorizeUrl) return failure(textOr(error, "Slack login is unavailable"));
    if (!isAuthorizationPage(authorizeUrl)) return failure("Slack login is unavailable");

    if (signal.aborted) return failure("Replaced by a newer sign-in");

    // Armed before the browser opens: the callback can then never come too early.
    const result = awaitCallback(codeVerifier, session);
    await openExternalUrl(authorizeUrl);
    return await result;
  } catch (error) {
    return failure(failureSentence(error));
  }
}

/** The address goes to the system's browser: another scheme would open a file or start a program. */
function isAuthorizationPage(address: unknown, engineUrl = ENGINE_URL): address is string {
  // new URL throws on an address it cannot read, hence the test before it.
  if (typeof address !== "string" || !URL.canParse(address)) return false;
  const { protocol, username, password } = new URL(address);
  // Plain http passes only while the engine itself is reached over http.
  const secure = protocol === "https:" || (protocol === "http:" && engineUrl.startsWith("http:"));
  return secure && !username && !password;
}

function awaitCallback(codeVerifier: string, session: number): Promise<AuthResult> {
  // Settles an earlier wait and stops its timer. Left running, that timer would later take the new
  // sign-in out of the slot.
  takePending()?.finish(failure("Replaced by a newer Slack sign-in"));
  return new Promise((finish) => {
    const timer = setTimeout(() => {
      takePending();
      finish(failure("Slack login timed out"));
    }, CALLBACK_TIMEOUT_MS);
    // A promise runs this function at once, so the slot is filled before awaitCallback returns.
    pendingSlackLogin = { codeVerifier, session, finish, timer };
  });
}

/** Somebody has signed in another way. Whoever finishes in the browser later must not take their place. */
export function endSlackSignIn(): void {
  takePending()?.finish(replaced);
}

/**
 * Empties the slot before anybody acts on what was in it, so a second caller gets null and no
 * sign-in is finished twice.
 */
function takePending(): PendingSlackLogin | null {
  const pending = pendingSlackLogin;
  pendingSlackLogin = null;
  if (pending) clearTimeout(pending.timer);
  return pending;
}

export async function handleSlackCallback(url: string, getMainWindow: GetMainWindow): Promise<void> {
  const pending = takePending();
  // A callback that comes after the timeout, or a second time, finds nothing waiting and is
  // ignored.
  if (!pending) return;
  try {
    pending.finish(await exchange(url, pending, getMainWindow));
  } catch (error) {
    // An unreadable address or a failed request lands here too, so the waiting page still gets its
    // answer.
    pending.finish(failure(failureSentence(error)));
  }
}

async function exchange(
  url: string,
  { codeVerifier, session: begunIn }: PendingSlackLogin,
  getMainWindow: GetMainWindow,
): Promise<AuthResult> {
  const query = new URL(url).searchParams;
  const refusal = query.get("error");
  if (refusal) return failure(refusal);
  const code = query.get("code");
  if (!code) return failure("No code in Slack callback");

  // From here the slot is empty and endSlackSignIn can no longer reach this sign-in; this signal
  // and the session number take over.
  const { signal } = beginSignIn();
  const response = await postToEngine("/api/slack-login/exchange", { code, codeVerifier }, REQUEST_TIMEOUT_MS);
  const { token, user, error } = await readRecordOrNothing(response);
  if (!response.ok || typeof token !== "string" || !token) return failure(textOr(error, "Slack login failed"));
  // Compared before persistSession, which moves the number on itself. Begun in session 4 and now
  // in 5, the token is dropped.
  if (begunIn !== currentSession()) return replaced;

  const session = { token, user: isUser(user) ? user : null };
  if (!(await persistSession(session, getMainWindow, signal))) return replaced;
  // The user is still in the browser, so the window comes to the front; if there is none, the
  // sign-in succeeds all the same.
  const window = liveMainWindow(getMainWindow);
  window?.show();
  window?.focus();
  return { success: true, ...session };
}
