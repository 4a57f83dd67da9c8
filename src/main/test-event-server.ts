import { createServer, type ServerResponse } from "node:http";

export interface StreamRead {
  path: string;
  authorization: string;
  isClosed: boolean;
  /** Sends text as it stands, so that a test can cut an event in two. */
  write(text: string): void;
  event(event: object): void;
  /** A clean end of the body, or a broken connection. */
  end(): void;
  cut(): void;
}

/** An engine that offers event streams and nothing else. */
export async function startEventServer() {
  const reads: StreamRead[] = [];
  const scene = {
    url: "",
    reads,
    /** The status of the next answer; 200 begins a stream with a comment. */
    status: () => 200,
    latest(): StreamRead {
      const read = reads.at(-1);
      if (!read) throw new Error("nobody has read a stream");
      return read;
    },
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  const server = createServer((request, response) => {
    const { url = "", headers } = request;
    const read = readOf(url, headers.authorization ?? "", response);
    reads.push(read);
    response.on("close", () => {
      read.isClosed = true;
    });
    const status = scene.status();
    response.writeHead(status, { "Content-Type": "text/event-stream" });
    if (status === 200) read.write(": here\n\n");
    else response.end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  if (address && typeof address === "object") scene.url = `http://127.0.0.1:${address.port}`;
  return scene;
}

function readOf(path: string, authorization: string, response: ServerResponse): StreamRead {
  const write = (text: string) => void response.write(text);
  return {
    path,
    authorization,
    isClosed: false,
    write,
    event: (event) => write(`data: ${JSON.stringify(event)}\n\n`),
    end: () => void response.end(),
    cut: () => void response.destroy(),
  };
}
