import { connect, createServer, type Server, type Socket } from "node:net";

export interface Wire {
  /** Where the engine seems to be. */
  readonly url: string;
  /** All that the client has sent so far, and all that came back. */
  sent(): string;
  received(): string;
  /** Ends all connections; nobody answers at the address until `mend`. */
  cut(): Promise<void>;
  /** Connections are taken, but nothing gets through until `mend`. */
  stall(): void;
  mend(): Promise<void>;
}

/** The line between a client and its engine. What goes over it can be read, and it can break or stall. */
export async function startWire(engineUrl: string): Promise<Wire> {
  const { hostname, port } = new URL(engineUrl);
  const sockets = new Set<Socket>();
  let server: Server | null = null;
  let ownPort = 0;
  let sent = "";
  let received = "";
  let isStalled = false;

  function join(client: Socket): void {
    const engine = connect(Number(port), hostname);
    client.on("data", (bytes) => {
      sent += bytes;
    });
    engine.on("data", (bytes) => {
      received += bytes;
    });
    for (const [from, to] of [
      [client, engine],
      [engine, client],
    ] as const) {
      sockets.add(from);
      from.on("error", () => {});
      from.on("close", () => {
        sockets.delete(from);
        to.destroy();
      });
      from.pipe(to);
      if (isStalled) from.pause();
    }
  }

  const wire: Wire = {
    get url() {
      return `http://127.0.0.1:${ownPort}`;
    },
    sent: () => sent,
    received: () => received,
    async cut() {
      const closing = server;
      server = null;
      for (const socket of sockets) socket.destroy();
      await new Promise((resolve) => (closing ? closing.close(resolve) : resolve(null)));
    },
    stall() {
      isStalled = true;
      for (const socket of sockets) socket.pause();
    },
    async mend() {
      isStalled = false;
      for (const socket of sockets) socket.resume();
      if (server) return;
      const opening = createServer(join);
      await new Promise<void>((resolve, reject) => {
        opening.once("error", reject);
        opening.listen(ownPort, "127.0.0.1", resolve);
      });
      server = opening;
      const address = opening.address();
      if (address && typeof address === "object") ownPort = address.port;
    },
  };
  await wire.mend();
  return wire;
}
