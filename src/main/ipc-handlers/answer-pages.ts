import {
  BRIDGE_REQUESTS,
  type BridgeRequest,
  type RequestAnswers,
  type RequestArguments,
  type RequestMember,
} from "../../shared/bridge-requests";
import { messageOf } from "../../shared/message-of";
import type { HandlerRegistry, RequestEvent } from "../../shell";
import { log } from "../egress/log";

const REQUESTS: { [Member in RequestMember]: BridgeRequest<RequestArguments[Member], RequestAnswers[Member]> } =
  BRIDGE_REQUESTS;

type Handlers = {
  [Member in RequestMember]: (
    event: RequestEvent,
    ...args: RequestArguments[Member]
  ) => RequestAnswers[Member] | Promise<RequestAnswers[Member]>;
};

/**
 * Gives the function with which a module answers members of the bridge. A handler gets only arguments that the member
 * could read. `turnAway` is asked before that: what it gives is the answer to a page that may not ask, and it may raise.
 */
export function answerPages(registry: HandlerRegistry, turnAway: (event: RequestEvent) => unknown = () => undefined) {
  return <Member extends RequestMember>(member: Member, handler: Handlers[Member]): void => {
    const { channel, read, refused, press } = REQUESTS[member];
    registry.handle(channel, (event, ...given) => {
      const refusal = turnAway(event);
      if (refusal !== undefined) return refusal;
      let args: RequestArguments[Member];
      try {
        args = read(given);
      } catch (error) {
        log.warn(`[ipc] ${channel} was asked with something else:`, messageOf(error));
        if (refused instanceof Error) throw refused;
        return refused;
      }
      if (press?.isNeeded(...args) && !event.window?.takePress()) {
        log.warn(`[ipc] ${channel} was asked without a press of its user`);
        if (press.refused instanceof Error) throw press.refused;
        return press.refused;
      }
      return handler(event, ...args);
    });
  };
}

/** A handler for what a page only tells: that it was taken is all there is to answer. */
export const take =
  <Args extends unknown[]>(act: (...args: Args) => void) =>
  (_event: RequestEvent, ...args: Args): { ok: true } => {
    act(...args);
    return { ok: true };
  };
