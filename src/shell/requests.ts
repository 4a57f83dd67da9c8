import type { HandlerRegistry, RequestEvent, RequestHandler } from "./types";

/** The host's handlers by channel. `handle` may be replaced by the host; what it is called with is kept here. */
export class RequestRegistry implements HandlerRegistry {
  private readonly handlers = new Map<string, RequestHandler>();

  handle = (channel: string, handler: RequestHandler): void => {
    if (this.handlers.has(channel)) throw new Error(`A handler for ${channel} is already registered`);
    this.handlers.set(channel, handler);
  };

  channels(): string[] {
    return [...this.handlers.keys()];
  }

  async answer(event: RequestEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler is registered for ${channel}`);
    return handler(event, ...args);
  }
}
