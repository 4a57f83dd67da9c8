import { REQUEST_CHANNELS, type RequestMember, type RequestMembers } from "../../shared/bridge-requests";
import type { HandlerRegistry, RequestEvent } from "../../shell";
import { type GetMainWindow, refuseOthers } from "../windows/main-window-rule";

/**
 * The bridge already has members for tools whose host modules are still to be written. Their channels answer from this
 * table, so that a page gets the refusal that it knows how to show. A module that arrives registers its own handlers
 * first and takes its rows out.
 */
interface AwaitedTool {
  /** For every page but the main window's. */
  refused: unknown;
  answers: Answers;
}

type Answers = { [Member in RequestMember]?: Awaited<ReturnType<RequestMembers[Member]>> };

const OK = { ok: true } as const;
const awaited = (tool: string) => ({ ok: false, error: `${tool} is not part of this version yet.` }) as const;
const strangeView = { ok: false, error: "unauthorized sender" };

const n8n = awaited("The chat beside n8n");
const skarvel = awaited("The chat beside Skarvel");
const loomcart = awaited("The chat beside Loomcart");

const AWAITED: AwaitedTool[] = [
  {
    refused: strangeView,
    answers: {
      n8nChatShow: n8n,
      n8nChatHide: OK,
      skarvelChatShow: skarvel,
      skarvelChatHide: OK,
      loomcartChatShow: loomcart,
      loomcartChatHide: OK,
    },
  },
];

/** Called after every other registration: a channel that has a handler by then keeps it. */
export function registerAwaitedModules(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const taken = new Set(registry.channels());
  const register = (answers: Answers, turnAway: (event: RequestEvent) => unknown) => {
    for (const [member, answer] of Object.entries(answers)) {
      const channel = REQUEST_CHANNELS.get(member);
      if (channel && !taken.has(channel)) registry.handle(channel, (event) => turnAway(event) ?? answer);
    }
  };
  for (const { answers, refused } of AWAITED) register(answers, refuseOthers(getMainWindow, refused));
}
