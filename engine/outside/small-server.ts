import type { FastifyReply, FastifyRequest } from "fastify";
import type { Certificate } from "../core/certificate";
import { notAllowed, Refusal } from "../core/refusal";
import { countersFor, createLimitedApp, largestBody, listen, turnOfStranger } from "../core/server";

export interface Visit {
  method: string;
  path: string;
  query: URLSearchParams;
  cookies: Map<string, string>;
  headers: FastifyRequest["headers"];
  body: Record<string, unknown>;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  /** A page as text, anything else as JSON. */
  content?: unknown;
}

/** The tools have two or three. */
const mostCookies = 50;

function cookiesOf(header = ""): Map<string, string> {
  const pairs = header.split("; ", mostCookies).flatMap((pair): [string, string][] => {
    const [name, ...value] = pair.split("=");
    return name ? [[name, decodeURIComponent(value.join("="))]] : [];
  });
  return new Map(pairs);
}

const mebibyte = 1024 * 1024;
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === "object" && value !== null;

/** These are to try things with: of what is sent to them they keep the newest. */
const mostKept = 200;
export function keep<Kept>(list: Kept[], ...added: Kept[]): void {
  list.push(...added);
  list.splice(0, list.length - mostKept);
}

export interface SmallServer {
  url: string;
  close(): Promise<void>;
}

/** Any page in the browser of this computer can send something here. Only a tool's own pages have a reason to. */
async function refuseOtherPages(request: FastifyRequest): Promise<void> {
  await turnOfStranger(request);
  const { origin, host } = request.headers;
  // Compared as it was sent: to read a long host name in foreign letters as an address takes seconds.
  if (origin !== undefined && origin.replace(/^https?:\/\//, "") !== host)
    throw notAllowed("Other pages may not send anything here.");
}

/** For all of them together: there are nine, and a stranger can fill them at once. */
const underWay = countersFor({ answers: 16 * mebibyte, bodies: 16 * mebibyte });

/** Takes whatever is sent to an address of its own on this machine, within the engine's limits. */
export async function serveAll(
  port: number,
  bodyLimit: number,
  answer: (request: FastifyRequest, reply: FastifyReply) => unknown,
  certificate?: Certificate,
): Promise<SmallServer> {
  const app = createLimitedApp(underWay);
  app.all("*", { bodyLimit, onRequest: refuseOtherPages }, answer);
  await app.ready();
  const listener = await listen(app, null, port, certificate);
  return { url: `http${certificate ? "s" : ""}://127.0.0.1:${listener.port}`, close: listener.close };
}

/** A service that answers at once. */
export const startSmallServer = (port: number, answer: (visit: Visit) => Reply): Promise<SmallServer> =>
  serveAll(port, largestBody.ofVisitor, ({ method, url, headers, body }, reply) => {
    try {
      const { pathname, searchParams } = new URL(`http://localhost${url}`);
      const visit = { method, path: pathname, query: searchParams, cookies: cookiesOf(headers.cookie), headers };
      const { status = 200, headers: more, content = {} } = answer({ ...visit, body: isRecord(body) ? body : {} });
      const isPage = typeof content === "string";
      return reply
        .code(status)
        .headers({ "content-type": isPage ? "text/html; charset=utf-8" : "application/json", ...more })
        .send(isPage ? content : JSON.stringify(content));
    } catch {
      throw new Refusal(400, "This could not be read.");
    }
  });
