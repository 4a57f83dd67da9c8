import { type IncomingMessage, STATUS_CODES } from "node:http";
import type { Socket } from "node:net";
import type { Duplex } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";
import { ReadingTurns } from "./limits/read-in-turns";
import { holdUntilRead, SlowConnections } from "./limits/slow-connections";
import { Refusal } from "./refusal";
import { crossOriginHeaders } from "./server";

export interface SocketRoute {
  /** With a named group for each part of the path that varies. */
  path: RegExp;
  /** Checks who comes before the connection is made; answers what happens with it then. */
  admit(params: Record<string, string>, query: URLSearchParams): (socket: WebSocket) => void;
}

const longestAddress = 2000;
/** Room for the longest message, however its characters are written. */
const largestFrame = 1024 * 1024;
/** What all unfinished frames may hold together, of which short ones don't count. */
const mostUnfinished = 32 * 1024 * 1024;
const shortFrame = 64 * 1024;
/** In bytes: what all sockets together may bring in one turn of the loop is the longest message of two people. */
const reading = new ReadingTurns(2 * largestFrame);
/** Longer than clients wait before they ask for a sign of life themselves. */
const beatMs = 45_000;
/** A socket that has this much unsent has stopped reading. */
export const mostUnsent = 4 * 1024 * 1024;

/** The connection of each, and how many bytes had come on it when it was last looked at. */
const lines = new WeakMap<WebSocket, { stream: Socket; heard: number }>();

export function sendTo(socket: WebSocket, data: string | Buffer): void {
  const line = lines.get(socket);
  if (socket.bufferedAmount > mostUnsent) socket.terminate();
  else if (line) socket.send(data, holdUntilRead(line.stream, data.length));
}

/** Leads each WebSocket to its route. A refused one gets an ordinary answer with its status. */
export class Sockets {
  private readonly routes: SocketRoute[] = [];
  private readonly server = new WebSocketServer({
    noServer: true,
    maxPayload: largestFrame,
    // Each takes far more room than the letter that it may hold, and browsers send the longest message in some dozens.
    maxFragments: 256,
    // Of a hundred frames that arrive together one is answered at a time, and what others ask for comes in between.
    allowSynchronousEvents: false,
  });

  private readonly unfinished: SlowConnections;
  private readonly beat = setInterval(() => this.dropSilent(), beatMs).unref();

  constructor(most = mostUnfinished) {
    this.unfinished = new SlowConnections(most);
  }

  /**
   * Ends sockets on which nothing has come since the last time: their other end is gone. On a slow line the answer to this
   * ping may wait behind minutes of missed messages, and whoever sends a long text may not get to anything else.
   */
  private dropSilent(): void {
    for (const socket of this.server.clients) {
      const line = lines.get(socket);
      if (!line || line.heard === line.stream.bytesRead) socket.terminate();
      else {
        line.heard = line.stream.bytesRead;
        socket.ping();
      }
    }
  }

  /** A frame lies in memory until its last byte has come, which may be never. */
  private countUnfinished(socket: WebSocket, stream: Socket): void {
    let length = 0;
    stream.on("data", (piece: Buffer) => {
      reading.take(piece.length);
      if (reading.isOver && !socket.isPaused) {
        socket.pause();
        reading.putOff(socket, piece.length);
      }
      length += piece.length;
      if (length > shortFrame) this.unfinished.add(stream, piece.length);
    });
    socket.on("message", () => {
      if (length > shortFrame) this.unfinished.release(stream);
      length = 0;
    });
  }

  add(route: SocketRoute): void {
    this.routes.push(route);
  }

  readonly upgrade = (request: IncomingMessage, stream: Duplex, head: Buffer): void => {
    stream.on("error", () => stream.destroy());
    try {
      // Never read as a host name, as what follows "//" would be: a long one in foreign letters takes seconds. So do thousands
      // of fields. The name of a channel and a ticket are short.
      const address = `http://engine${request.url ?? "/"}`;
      if (address.length > longestAddress || !URL.canParse(address))
        throw new Refusal(400, "This address could not be read.");
      const url = new URL(address);
      for (const { path, admit } of this.routes) {
        const match = path.exec(url.pathname);
        if (!match) continue;
        const params = Object.entries(match.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)]);
        const open = admit(Object.fromEntries(params), url.searchParams);
        this.server.handleUpgrade(request, stream, head, (socket) => {
          // A broken connection also closes, and that is where its end is dealt with.
          socket.on("error", () => undefined);
          lines.set(socket, { stream: request.socket, heard: 0 });
          this.countUnfinished(socket, request.socket);
          open(socket);
        });
        return;
      }
      throw new Refusal(404, "Not found");
    } catch (error) {
      const status = error instanceof Refusal ? error.status : error instanceof URIError ? 400 : 500;
      if (status === 500) console.error("A socket could not be opened:", error);
      const body = JSON.stringify({
        error: error instanceof Refusal ? error.message : "The socket could not be opened.",
      });
      const headers = {
        ...crossOriginHeaders,
        "Content-Type": "application/json",
        "Content-Length": Buffer.byteLength(body),
      };
      const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
      // Whoever asked may never hang up.
      stream.end(
        `HTTP/1.1 ${status} ${STATUS_CODES[status] ?? ""}\r\nConnection: close\r\n${lines.join("")}\r\n${body}`,
        () => stream.destroy(),
      );
    }
  };

  close(): void {
    clearInterval(this.beat);
    for (const socket of this.server.clients) socket.terminate();
  }
}
