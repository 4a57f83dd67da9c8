import type { AgentLaunchResult, HostReadiness, HostSessionSummary, LocalLaunchStatus } from "../../shared/bridge";
import type { RequestChannel } from "../../shared/bridge-channels";
import type { HandlerRegistry, RequestEvent } from "../../shell";
import { type GetMainWindow, isFromMainWindow } from "../windows/main-window-rule";

/**
 * The bridge already has members for tools whose host modules are still to be written. Their channels answer from this
 * table, so that a page gets the refusal that it knows how to show. A module that arrives registers its own handlers
 * first and takes its rows out.
 */
interface AwaitedTool {
  /** For every page but the main window's. */
  refused: unknown;
  answers: Partial<Record<RequestChannel, unknown>>;
  /** What any page may be told, since it only says that nothing is there. */
  toAnyPage?: Partial<Record<RequestChannel, unknown>>;
}

const OK = { ok: true };
const awaited = (tool: string) => ({ ok: false, error: `${tool} is not part of this version yet.` });
const codeDisabled = { ok: false, code: "disabled" };
const strangeView = { ok: false, error: "unauthorized sender" };
const strangeBridge = { ok: false, error: "Unauthorized IPC sender." };

const n8n = awaited("n8n");
const skarvel = awaited("Skarvel");
const loomcart = awaited("Loomcart");
const wiki = awaited("The wiki");
const hestomar = awaited("Hestomar");
const mailbox = awaited("The mailbox");
const cloudBrowser = awaited("The cloud browser");
const agentHosting = awaited("Hosting agents on this computer");

const AWAITED: AwaitedTool[] = [
  {
    refused: { ok: false, code: "forbidden" },
    answers: {
      "code:status": { enabled: false },
      "code:root-pick": codeDisabled,
      "code:root-list": codeDisabled,
      "code:root-list-all": codeDisabled,
      "code:root-forget": codeDisabled,
      "code:fs-list": codeDisabled,
      "code:fs-read": codeDisabled,
      "code:open-external": codeDisabled,
      "code:root-isolation": codeDisabled,
      "code:root-trust": codeDisabled,
      "code:session-start": codeDisabled,
      "code:session-prompt": codeDisabled,
      "code:session-answer": codeDisabled,
      "code:session-cancel": { ok: false, code: "unknown-session" },
    },
  },
  {
    refused: strangeView,
    answers: {
      "qor:n8n-view-mount": n8n,
      "qor:n8n-view-bounds": OK,
      "qor:n8n-view-hide": OK,
      "qor:n8n-view-load": n8n,
      "qor:n8n-view-reload": n8n,
      "qor:n8n-chat-show": n8n,
      "qor:n8n-chat-hide": OK,
      "qor:skarvel-view-mount": skarvel,
      "qor:skarvel-view-bounds": OK,
      "qor:skarvel-view-hide": OK,
      "qor:skarvel-view-load": skarvel,
      "qor:skarvel-view-reload": skarvel,
      "qor:skarvel-set-seed": skarvel,
      "qor:skarvel-chat-show": skarvel,
      "qor:skarvel-chat-hide": OK,
      "qor:loomcart-view-mount": loomcart,
      "qor:loomcart-view-bounds": OK,
      "qor:loomcart-view-hide": OK,
      "qor:loomcart-view-load": loomcart,
      "qor:loomcart-view-reload": loomcart,
      "qor:loomcart-chat-show": loomcart,
      "qor:loomcart-chat-hide": OK,
      "qor:loomcart-set-login": loomcart,
      "qor:wiki-view-mount": wiki,
      "qor:wiki-view-bounds": OK,
      "qor:wiki-view-hide": OK,
      "qor:wiki-view-load": wiki,
      "qor:wiki-view-reload": wiki,
      "qor:computer-view-open": cloudBrowser,
      "qor:computer-view-input": { ok: false, error: "not connected" },
      "qor:computer-view-close": OK,
    },
    toAnyPage: {
      "qor:skarvel-get-seed": "",
      "qor:loomcart-login-status": { hasLogin: false, hasSecret: false },
    },
  },
  {
    refused: strangeBridge,
    answers: {
      "qor:hestomar-auto-connect": hestomar,
      "qor:hestomar-autoconnect-disable": OK,
      "qor:hestomar-tunnel-stop": OK,
      "qor:hestomar-tunnel-configure": hestomar,
      "qor:mailbox-set-token": mailbox,
    },
    toAnyPage: {
      "qor:hestomar-autoconnect-status": { enabled: false, durable: false },
      "qor:mailbox-token-status": { hasToken: false },
    },
  },
  {
    refused: { ...strangeBridge, code: "forbidden" },
    answers: {
      "qor:hestomar-rest": { ...hestomar, code: "error" },
      "qor:mailbox-rest": { ...mailbox, code: "error" },
    },
  },
];

/** Called after every other registration: a channel that has a handler by then keeps it. */
export function registerAwaitedModules(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const taken = new Set(registry.channels());
  const register = (answers: AwaitedTool["answers"], answerTo: (event: RequestEvent, answer: unknown) => unknown) => {
    for (const [channel, answer] of Object.entries(answers)) {
      if (!taken.has(channel)) registry.handle(channel, (event) => answerTo(event, answer));
    }
  };
  for (const { answers, refused, toAnyPage = {} } of AWAITED) {
    register(answers, (event, answer) => (isFromMainWindow(event, getMainWindow) ? answer : refused));
    register(toAnyPage, (_event, answer) => answer);
  }
}

/**
 * Agents hosted on this computer: there is no launcher yet, so nothing runs and nothing is left to end. The machine
 * counts as ready, since the page would otherwise ask for an install that could not help; the launch then says why not.
 */
export async function launchAgentHere(
  _agentId: unknown,
  _message: unknown,
  _options?: unknown,
): Promise<AgentLaunchResult> {
  return { ok: false, error: agentHosting.error };
}
export const localLaunchStatus = (_agentId: unknown): LocalLaunchStatus => ({ running: false });
export const stopLocalLaunch = (_agentId: unknown) => ({ ok: true, stopped: false });
export const probeHostReadiness = async (): Promise<HostReadiness> => ({ state: "ready" });
export const sessionSummary = (_agentId: string): HostSessionSummary => ({
  sessions: 0,
  turns: 0,
  lastUsedAt: null,
  idleMs: null,
});
export const requestReset = (_agentId: string) => ({ ok: true });
export const sweepSessions = (_agentId: string) => ({ ok: true, swept: 0 });
