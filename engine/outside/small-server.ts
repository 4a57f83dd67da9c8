import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";

export interface Visit {
  method: string;
  path: string;
  query: URLSearchParams;
  cookies: Map<string, string>;
  headers: IncomingMessage["headers"];
  body: Record<string, unknown>;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  /** A page as text, anything else as JSON. */
  content?: unknown;
}

function cookiesOf(header = ""): Map<string, string> {
  const pairs = header.split("; ").flatMap((pair): [string, string][] => {
    const [name, ...value] = pair.split("=");
    return name ? [[name, decodeURIComponent(value.join("="))]] : [];
  });
  return new Map(pairs);
}

const largestBody = 1024 * 1024;

/** Any page in the browser of this computer can send something here, and all that is read lies in the engine's memory. */
export async function readText(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    size += part.length;
    // Leaving the loop closes the connection.
    if (size > largestBody) throw new Error("The body is too large.");
    parts.push(part);
  }
  return Buffer.concat(parts).toString();
}

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const text = await readText(request);
  try {
    const body: unknown = JSON.parse(text);
    return typeof body === "object" && body ? { ...body } : {};
  } catch {
    return {};
  }
}

export interface SmallServer {
  url: string;
  close(): Promise<void>;
}

/** A service at an address of its own on this machine. */
export async function startSmallServer(port: number, answer: (visit: Visit) => Reply): Promise<SmallServer> {
  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://localhost");
    const { status, headers, content } = answer({
      method: request.method ?? "GET",
      path: pathname,
      query: searchParams,
      cookies: cookiesOf(request.headers.cookie),
      headers: request.headers,
      body: await readBody(request),
    });
    const isPage = typeof content === "string";
    response.writeHead(status ?? 200, {
      "content-type": isPage ? "text/html; charset=utf-8" : "application/json",
      ...headers,
    });
    response.end(isPage ? content : JSON.stringify(content ?? {}));
  };
  const server: Server = createServer((request, response) => {
    // An address or a cookie that can't be read must not end the whole engine.
    serve(request, response).catch(() => {
      if (!response.headersSent) response.writeHead(400);
      response.end();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  const address = server.address();
  return {
    url: `http://127.0.0.1:${typeof address === "object" && address ? address.port : port}`,
    close: () =>
      new Promise((resolve) => {
        server.closeAllConnections();
        server.close(() => resolve());
      }),
  };
}
