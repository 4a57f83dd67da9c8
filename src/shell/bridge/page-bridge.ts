import type { Codec } from "./codec";

/** What this script uses of the page's global scope. */
export interface BridgePage {
  readonly top: unknown;
  readonly location: { readonly protocol: string };
  readonly document: { readonly baseURI: string };
  atob(text: string): string;
  btoa(text: string): string;
  reportError(error: unknown): void;
  setTimeout(act: () => void): void;
  addEventListener(event: "pagehide", listener: () => void): void;
  [name: string]: unknown;
}

export interface BridgeSetup {
  binding: string;
  requests: Record<string, string>;
  subscriptions: Record<string, string>;
  wholeRecordMembers: readonly string[];
  /** Further constants of the global scope. */
  constants: Record<string, unknown>;
}

/** To the host: a request, or the address of a window that the page asked for. Each is a line; a long one comes in pieces. */
export type ToHost = ["request", id: number, channel: string, args: unknown[]] | ["open", url: string];

/** To the page: an answer, a push, or a push that waits for the channel's first listener. */
export type ToPage =
  | ["ok", id: number, value: unknown]
  | ["error", id: number, message: string]
  | ["push", channel: string, values: unknown[]]
  | ["held", channel: string, values: unknown[]];

type MakeCodec = (toBase64: (bytes: Uint8Array) => string, fromBase64: (text: string) => Uint8Array) => Codec;

/**
 * Runs in every document before its own scripts, as text, so it may use nothing from outside itself. Gives the function
 * that takes the host's messages, a long parcel of them piece by piece.
 */
export function installBridge(
  page: BridgePage,
  setup: BridgeSetup,
  makeCodec: MakeCodec,
): ((piece: string, isLast: boolean) => void) | null {
  const send = page[setup.binding];
  delete page[setup.binding];
  // A document that the page made itself came past the guard of its navigation.
  if (page.top !== page || page.location.protocol === "blob:" || typeof send !== "function") return null;

  const codec = makeCodec(
    (bytes) => {
      let text = "";
      for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192));
      return page.btoa(text);
    },
    (text) => {
      const signs = page.atob(text);
      const bytes = new Uint8Array(signs.length);
      for (let at = 0; at < signs.length; at++) bytes[at] = signs.charCodeAt(at);
      return bytes;
    },
  );
  /** In characters. The page stands still while the browser takes so much, and answers its user before the next. */
  const piece = 256 * 1024;
  const unsent: string[] = [];
  let isLeft = false;
  const sendOn = () => {
    for (let next = unsent.shift(); next; next = unsent.shift()) {
      send(next);
      if (!next.endsWith("\n") && !isLeft) return page.setTimeout(sendOn);
    }
  };
  const tell = (message: ToHost) => {
    const line = `${codec.encode(message)}\n`;
    const isSending = unsent.length > 0;
    for (let at = 0; at < line.length; at += piece) unsent.push(line.slice(at, at + piece));
    if (!isSending) sendOn();
  };
  // From then on nothing comes later.
  page.addEventListener("pagehide", () => {
    isLeft = true;
    sendOn();
  });

  type Listener = { deliver: (values: unknown[]) => void };
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Set<Listener>>();
  const held = new Map<string, unknown[][]>();
  let lastId = 0;

  const deliver = ({ deliver }: Listener, values: unknown[]) => {
    try {
      deliver(values);
    } catch (error) {
      page.reportError(error);
    }
  };

  const qor: Record<string, unknown> = {};
  for (const [member, channel] of Object.entries(setup.requests))
    qor[member] = (...args: unknown[]) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        tell(["request", id, channel, args]);
        waiting.set(id, { resolve, reject });
      });

  for (const [member, channel] of Object.entries(setup.subscriptions)) {
    const isWhole = setup.wholeRecordMembers.includes(member);
    qor[member] = (callback: (...values: unknown[]) => void) => {
      const listener: Listener = {
        deliver: ([first, second]) => {
          if (member === "onNavigateChannel") callback(first, second ?? null);
          else callback(isWhole ? (first ?? {}) : first);
        },
      };
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      const early = held.get(channel) ?? [];
      held.delete(channel);
      for (const values of early) queueMicrotask(() => deliver(listener, values));
      return () => {
        all.delete(listener);
      };
    };
  }

  const constants = { ...setup.constants, qor: Object.freeze(qor) };
  for (const [name, value] of Object.entries(constants)) Object.defineProperty(page, name, { value, enumerable: true });
  // No window of a page's own ever opens; the host decides about the address.
  page.open = (url: unknown) => {
    const text = String(url ?? "about:blank");
    tell(["open", URL.canParse(text, page.document.baseURI) ? new URL(text, page.document.baseURI).href : text]);
    return null;
  };

  let begun = "";
  return (piece, isLast) => {
    begun += piece;
    if (!isLast) return;
    const text = begun;
    begun = "";
    for (const message of codec.decode<ToPage[]>(text)) {
      if (message[0] === "push" || message[0] === "held") {
        const all = [...(listeners.get(message[1]) ?? [])];
        for (const listener of all) deliver(listener, message[2]);
        if (message[0] === "held" && !all.length) held.set(message[1], [...(held.get(message[1]) ?? []), message[2]]);
        continue;
      }
      const call = waiting.get(message[1]);
      waiting.delete(message[1]);
      if (message[0] === "ok") call?.resolve(message[2]);
      else call?.reject(new Error(message[2]));
    }
  };
}
