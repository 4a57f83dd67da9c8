/*
 * Plays the engine on a free local port: it lists channels, hands out tickets, takes uploads and
 * opens WebSockets. A request runs through `answer`, an upgrade through the listener in `start`,
 * and both ask the replaceable `answer…`, `refuseUpgrade` and `onSocket` fields how to behave.
 * What clients did piles up in the public arrays, which tests read back. `start` has to be awaited
 * first, since `url` is empty until the port is known.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import { json } from "node:stream/consumers";
import { type WebSocket, WebSocketServer } from "ws";

interface Answer {
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

export interface OpenedSocket {
  slug: string;
  /** As the client asked for it, query included. */
  url: string;
  socket: WebSocket;
  received: Record<string, unknown>[];
  tell(...frames: object[]): void;
}

/** The engine's side of the channel sockets, which answers as a test wants. */
export class TestChannelServer {
  url = "";
  channels: object[] = [];
  dms: object[] = [];
  readonly listRequests: string[] = [];
  readonly mints: { slug: string; bearer: string }[] = [];
  readonly sockets: OpenedSocket[] = [];
  /**
   * The highest number of ticket requests that were unanswered at the same moment, by which a test
   * sees how many the client lets run side by side.
   */
  mostMintsAtOnce = 0;
  private mintsNow = 0;

  answerList = (_kind: string): Answer | Promise<Answer> => ({});
  answerMint = (_mint: { slug: string; bearer: string }): Answer | Promise<Answer> => ({});
  /** Null breaks it off. */
  answerUpload = (_file: Record<string, unknown>): Answer | null => ({ status: 404 });
  /** The status that refuses an upgrade, 0 for a server that never answers it. */
  refuseUpgrade = (_slug: string): number | null => null;
  onSocket = (_socket: OpenedSocket): void => {};

  private readonly http = createServer((request, response) => void this.answer(request, response));
  private readonly streams = new Set<Duplex>();
  /**
   * With automatic pongs the server would answer pings by itself, and `answersPings` could not
   * make a line look dead.
   */
  private readonly server = new WebSocketServer({ noServer: true, autoPong: false });
  answersPings = true;

  async start(): Promise<this> {
    this.http.on("upgrade", (request, stream, head) => {
      stream.on("error", () => {});
      // Upgraded streams no longer belong to the HTTP server, whose `closeAllConnections` passes
      // them over, so `stop` destroys them from this set.
      this.streams.add(stream);
      const url = request.url ?? "";
      const slug = url.split("/")[3] ?? "";
      const refusal = this.refuseUpgrade(slug);
      // Zero has to be looked at before the truth test below, which would take it for no refusal.
      // The stream stays open without an answer.
      if (refusal === 0) return;
      if (refusal) {
        stream.end(`HTTP/1.1 ${refusal} No\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
        return;
      }
      // The first frames arrive in one piece with the answer, as on a slow line.
      stream.cork();
      this.server.handleUpgrade(request, stream, head, (socket) => this.open(slug, url, socket));
      process.nextTick(() => stream.uncork());
    });
    await new Promise<void>((resolve) => this.http.listen(0, "127.0.0.1", resolve));
    const address = this.http.address();
    if (address && typeof address === "object") this.url = `http://127.0.0.1:${address.port}`;
    return this;
  }

  latest(slug: string): OpenedSocket {
    const socket = this.sockets.findLast((opened) => opened.slug === slug);
    if (!socket) throw new Error(`no socket for ${slug}`);
    return socket;
  }

  async stop(): Promise<void> {
    for (const stream of this.streams) stream.destroy();
    this.http.closeAllConnections();
    await new Promise((resolve) => this.http.close(resolve));
  }

  private open(slug: string, url: string, socket: WebSocket): void {
    const opened: OpenedSocket = {
      slug,
      url,
      socket,
      received: [],
      tell: (...frames) => {
        for (const frame of frames) socket.send(JSON.stringify(frame));
      },
    };
    // The flag is read at each ping, so a test can silence sockets that are already open.
    socket.on("ping", (data) => this.answersPings && socket.pong(data));
    socket.on("message", (data) => opened.received.push(JSON.parse(String(data))));
    this.sockets.push(opened);
    this.onSocket(opened);
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? "";
    const answer = path.endsWith("/attachments")
      ? this.answerUpload(Object(await json(request)))
      : await this.answerTo(path, request.headers.authorization ?? "");
    if (!answer) return void request.socket.destroy();
    const { status = 200, headers = {}, body = {} } = answer;
    response.writeHead(status, headers).end(typeof body === "string" ? body : JSON.stringify(body));
  }

  private async answerTo(path: string, authorization: string): Promise<Answer> {
    const [, , family = "", slug = "", action] = path.split("/");
    if (action !== "ws-ticket") {
      this.listRequests.push(family);
      const lists = { channels: this.channels, dms: this.dms };
      // What the test answers is spread last: a body of its own replaces the lists, while a bare
      // status such as 503 still carries them.
      return { body: lists, ...(await this.answerList(family)) };
    }
    const mint = { slug: decodeURIComponent(slug), bearer: authorization.replace("Bearer ", "") };
    this.mints.push(mint);
    this.mostMintsAtOnce = Math.max(this.mostMintsAtOnce, ++this.mintsNow);
    try {
      // The slash makes the client encode the ticket: the first one is `ticket/1` and stands in
      // the address as `ticket%2F1`. The count is lowered in `finally`, so an answer that throws
      // doesn't leave it too high.
      return { body: { ticket: `ticket/${this.mints.length}` }, ...(await this.answerMint(mint)) };
    } finally {
      this.mintsNow--;
    }
  }
}
