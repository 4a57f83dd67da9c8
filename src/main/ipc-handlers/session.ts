import type { AuthResult, LogoutResult, RendererAuth } from "../../shared/bridge";
import type { HandlerRegistry, ShellPage } from "../../shell";
import { postToEngine, readRecord, textOr } from "../egress/engine-requests";
import { failureSentence } from "../egress/failure-sentence";
import { log } from "../egress/log";
import { currentUser } from "../session/app-identity-broker";
import { beginSignIn } from "../session/session-counter";
import { endSession, persistSession } from "../session/session-lifecycle";
import { renewForPage } from "../session/token-refresh";
import { getAuth, isUser } from "../store/local-store";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { answerPages } from "./answer-pages";
import { endSlackSignIn, startSlackSignIn } from "./slack-sign-in";

const LOGIN_TIMEOUT_MS = 30_000;
/** Far more than a page needs that begins anew by itself. */
const LEAVING_MS = 5_000;

export function registerSessionIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const answer = answerPages(registry);
  answer("login", ({ page }, email, password) => login(page, email, password, getMainWindow));
  answer("slackLogin", startSlackSignIn);
  answer("logout", () => logout(liveMainWindow(getMainWindow)?.page));
  answer("refreshToken", () => renewForPage(getMainWindow));
  answer("getAuth", rendererAuth);
}

const replaced: AuthResult = { success: false, error: "Replaced by a newer sign-in" };

async function login(
  page: Pick<ShellPage, "onLeft">,
  email: string,
  password: string,
  getMainWindow: GetMainWindow,
): Promise<AuthResult> {
  const signIn = beginSignIn();
  // Whoever loads the page anew has given up, and somebody else may sit before it when the answer comes.
  const stopWatching = page.onLeft(() => signIn.abort());
  try {
    // The body decides, whatever the status: a refusal brings its reason there.
    const answer = await postToEngine("/api/auth/login", { email, password }, LOGIN_TIMEOUT_MS)
      .then(readRecord)
      .finally(stopWatching);
    const { token } = answer;
    if (typeof token !== "string" || !token) return { success: false, error: textOr(answer.error, "Login failed") };
    if (signIn.signal.aborted) return replaced;

    const user = isUser(answer.user) ? answer.user : null;
    log.info(`[ipc] Login success: ${user?.name}, connecting WS...`);
    endSlackSignIn();
    const isSignedIn = await persistSession({ token, user }, getMainWindow, signIn.signal);
    return isSignedIn ? { success: true, token, user } : replaced;
  } catch (error) {
    return { success: false, error: failureSentence(error) };
  }
}

/** The page begins anew by itself. One that was taken over could stay instead, and hear the next user. */
async function logout(page: ShellPage | undefined): Promise<LogoutResult> {
  let hasLeft = false;
  const stopWatching = page?.onLeft(() => {
    hasLeft = true;
  });
  const result = await endSession();
  setTimeout(() => {
    stopWatching?.();
    // The page then still tells its user that they may be signed in again.
    if (!hasLeft && !result.willReturn) page?.reload();
  }, LEAVING_MS).unref();
  return result;
}

function rendererAuth(): RendererAuth | null {
  const token = getAuth("jwt_token");
  return token ? { token, user: currentUser() } : null;
}
