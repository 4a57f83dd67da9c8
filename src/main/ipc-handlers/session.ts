import type { AuthResult, RendererAuth } from "../../shared/bridge";
import type { HandlerRegistry } from "../../shell";
import { postToEngine, readRecord, textOr } from "../egress/engine-requests";
import { failureSentence } from "../egress/failure-sentence";
import { log } from "../egress/log";
import { currentUser } from "../session/app-identity-broker";
import { endSession, persistSession } from "../session/session-lifecycle";
import { renewForPage } from "../session/token-refresh";
import { getAuth, isUser } from "../store/local-store";
import type { GetMainWindow } from "../windows/main-window-rule";
import { answerPages } from "./answer-pages";
import { endSlackSignIn, startSlackSignIn } from "./slack-sign-in";

const LOGIN_TIMEOUT_MS = 30_000;

export function registerSessionIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const answer = answerPages(registry);
  answer("login", (_event, email, password) => login(email, password, getMainWindow));
  answer("slackLogin", startSlackSignIn);
  answer("logout", endSession);
  answer("refreshToken", () => renewForPage(getMainWindow));
  answer("getAuth", rendererAuth);
}

async function login(email: string, password: string, getMainWindow: GetMainWindow): Promise<AuthResult> {
  try {
    // The body decides, whatever the status: a refusal brings its reason there.
    const answer = await readRecord(await postToEngine("/api/auth/login", { email, password }, LOGIN_TIMEOUT_MS));
    const { token } = answer;
    if (typeof token !== "string" || !token) return { success: false, error: textOr(answer.error, "Login failed") };

    const user = isUser(answer.user) ? answer.user : null;
    log.info(`[ipc] Login success: ${user?.name}, connecting WS...`);
    endSlackSignIn();
    await persistSession({ token, user }, getMainWindow);
    return { success: true, token, user };
  } catch (error) {
    return { success: false, error: failureSentence(error) };
  }
}

function rendererAuth(): RendererAuth | null {
  const token = getAuth("jwt_token");
  return token ? { token, user: currentUser() } : null;
}
