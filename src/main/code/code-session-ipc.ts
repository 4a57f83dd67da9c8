import type { HandlerRegistry } from "../../shell";
import type { GetMainWindow } from "../windows/main-window-rule";
import { type CodeSessions, startCodeSessions } from "./code-session";
import { answerMainPage, makeGuard } from "./code-workspace-ipc";

/** The one way to a code session. A page brings ids, its user's words, and a yes or a no. */
export function registerCodeSessionIpc(
  registry: HandlerRegistry,
  getMainWindow: GetMainWindow,
  sessions: CodeSessions = startCodeSessions(),
): void {
  const answer = answerMainPage(registry, getMainWindow);
  const guard = makeGuard(getMainWindow);
  answer(
    "codeSessionStart",
    guard((window, projectId, rootId, text) => sessions.start(projectId, rootId, text, window)),
  );
  answer(
    "codeSessionPrompt",
    guard((_window, ...args) => sessions.prompt(...args)),
  );
  answer(
    "codeSessionAnswer",
    guard((_window, ...args) => sessions.answer(...args)),
  );
  answer(
    "codeSessionCancel",
    guard((_window, sessionId) => sessions.cancel(sessionId)),
  );
}
