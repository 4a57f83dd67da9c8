/*
 * Connects the channels a page can call to the operations of the code workspace. `answerMainPage`
 * settles who gets an answer, and `makeGuard` wraps each operation so that it receives the live
 * main window and a throw comes back as a refusal.
 */
import type { HandlerRegistry, RequestEvent, ShellWindow } from "../../shell";
import { answerPages } from "../ipc-handlers/answer-pages";
import { type GetMainWindow, liveMainWindow, refuseOthers } from "../windows/main-window-rule";
import { type CodeWorkspace, codeWorkspace } from "./code-workspace";
import { refuse } from "./code-workspace-desk";

/** Answers the main window's page alone. */
export const answerMainPage = (registry: HandlerRegistry, getMainWindow: GetMainWindow) =>
  answerPages(registry, refuseOthers(getMainWindow, refuse("forbidden")));

/** Gives an operation the main window, over which its dialogs open; what it raises never reaches a page. */
export function makeGuard(getMainWindow: GetMainWindow) {
  return <Args extends unknown[], Answer>(
    operation: (window: ShellWindow, ...args: Args) => Answer | Promise<Answer>,
  ) =>
    async (_event: RequestEvent, ...args: Args) => {
      // Looked up on each call and not at registration, since the window may have been closed or
      // replaced in between.
      const window = liveMainWindow(getMainWindow);
      if (!window) return refuse("forbidden");
      try {
        // The `await` matters: without it a rejected promise would leave the `try` and miss the
        // `catch`.
        return await operation(window, ...args);
      } catch {
        return refuse("io");
      }
    };
}

export function registerCodeWorkspaceIpc(
  registry: HandlerRegistry,
  getMainWindow: GetMainWindow,
  workspace: CodeWorkspace = codeWorkspace,
): void {
  const answer = answerMainPage(registry, getMainWindow);
  const guard = makeGuard(getMainWindow);
  answer("codeStatus", guard(workspace.status));
  // The guard passes the window first, while `pickRoot` takes it last, so the order is turned
  // round here.
  answer(
    "codeRootPick",
    guard((window, projectId) => workspace.pickRoot(projectId, window)),
  );
  answer(
    "codeRootList",
    guard((_window, projectId) => workspace.listRoots(projectId)),
  );
  answer("codeRootListAll", guard(workspace.listAllRoots));
  // The page's arguments go on as they came; the operation itself has to check them.
  answer(
    "codeRootForget",
    guard((_window, ...ids) => workspace.forgetRoot(...ids)),
  );
  answer(
    "codeFsList",
    guard((_window, ...ids) => workspace.listDir(...ids)),
  );
  answer(
    "codeFsRead",
    guard((_window, ...ids) => workspace.readFile(...ids)),
  );
  answer(
    "codeOpenExternal",
    guard((_window, ...args) => workspace.handOff(...args)),
  );
  answer(
    "codeRootIsolation",
    guard((window, ...args) => workspace.setIsolated(...args, window)),
  );
  answer(
    "codeRootTrust",
    guard((window, ...args) => workspace.setTrusted(...args, window)),
  );
}
