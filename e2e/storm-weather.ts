import { connect as connectTo, createServer, type Socket } from "node:net";

export interface Weather {
  /** Where the engine seems to be. */
  url: string;
  /** Ends all connections at once. */
  cut(): void;
  /** Lets all connections there are go dead: nobody is told, and nothing arrives any more. */
  deaden(): void;
  /** Answers every new connection so, as a server that sheds load does; null ends it. */
  refuseWith(status: 429 | 503 | null): void;
  stop(): void;
}

/** The network between the clients and the engine. */
export async function startWeather(enginePort: number): Promise<Weather> {
  const connections = new Set<{ client: Socket; engine: Socket }>();
  const dead = new Set<Socket>();
  let refusal: 429 | 503 | null = null;

  const server = createServer((client) => {
    client.on("error", () => {});
    if (refusal) {
      const answer = `HTTP/1.1 ${refusal} Busy\r\nRetry-After: 1\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`;
      client.once("data", () => client.end(answer));
      return;
    }
    const engine = connectTo(enginePort, "127.0.0.1");
    const connection = { client, engine };
    connections.add(connection);
    engine.on("error", () => {});
    client.pipe(engine);
    engine.pipe(client);
    for (const [one, other] of [
      [client, engine],
      [engine, client],
    ] as const)
      one.on("close", () => {
        if (!dead.has(client)) other.destroy();
        connections.delete(connection);
      });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  if (!address || typeof address !== "object") throw new Error("no port");

  const weather: Weather = {
    url: `http://127.0.0.1:${address.port}`,
    cut() {
      for (const { client, engine } of connections) {
        client.destroy();
        engine.destroy();
      }
    },
    deaden() {
      for (const { client, engine } of connections) {
        dead.add(client);
        client.unpipe(engine);
        engine.unpipe(client);
        // What the client still writes is taken and lost.
        client.resume();
        engine.destroy();
      }
    },
    refuseWith(status) {
      refusal = status;
      if (status) weather.cut();
    },
    stop() {
      weather.cut();
      for (const client of dead) client.destroy();
      server.close();
    },
  };
  return weather;
}
