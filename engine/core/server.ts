import { constants as cryptoConstants } from "node:crypto";
import { createServer, type IncomingMessage, type RequestListener, type Server } from "node:http";
import { createServer as createSecureServer } from "node:https";
import type { Socket } from "node:net";
import { type Duplex, Readable } from "node:stream";
import { promisify } from "node:util";
import { constants, gzip } from "node:zlib";
import Fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from "fastify";
import { diskTrouble } from "../../src/shared/disk-trouble";
import { workedMs } from "../../src/shared/worked-ms";
import { BodyRoom, lengthOf } from "./limits/body-room";
import { countCrumbs } from "./limits/crumbs";
import { afterNewcomers, doorOf } from "./limits/door";
import { refuseLongGreetings } from "./limits/greetings";
import { inOrder } from "./limits/in-order";
import { readInPieces } from "./limits/in-pieces";
import { holdsTooMany, mostValues } from "./limits/most-values";
import { OneByOne, strangersMs } from "./limits/one-by-one";
import { endSilentConnections, waitForBody } from "./limits/silent-connections";
import { SlowConnections } from "./limits/slow-connections";
import { readJson } from "./read-json";
import { Refusal } from "./refusal";

/** Pages come from another origin, from a file even, and see of an answer only what these lines allow. */
export const crossOriginHeaders = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Expose-Headers": [
    "Idempotent-Replayed",
    "Retry-After",
    "X-View-Context",
    "X-Crewline-Workspace-Id",
    "X-Crewline-Principal-Kind",
    "X-Crewline-Source",
    "X-Crewline-Schema-Version",
    "X-Crewline-As-Of",
  ].join(", "),
};

/**
 * What a body may hold in bytes. A stranger's is small: it is read before anything tells who sent it. Visitors of the tools
 * beside the engine send the longest message there, in any letters.
 */
export const largestBody = {
  ofStranger: 64 * 1024,
  ofVisitor: 384 * 1024,
  ofProgram: 1024 * 1024,
  ofMember: 8 * 1024 * 1024,
};
/** One line for all servers of this process: it does one thing at a time. */
const strangers = new OneByOne(afterNewcomers);
/** Waits for the turn of a request that is for its answer alone: whoever hangs up leaves the line at once. */
export async function turnIn(line: OneByOne, key: string, { raw: { socket } }: FastifyRequest): Promise<void> {
  if (socket.destroyed) return;
  await new Promise<void>((resolve) => {
    let isGone = false;
    // With all that had come of the request: the line may be long.
    const leave = () => {
      isGone = true;
      resolve();
    };
    socket.once("close", leave);
    void Promise.resolve(line.next(key, () => isGone)).then(() => {
      socket.off("close", leave);
      resolve();
    });
  });
}
/** What is done for those whom nobody knows, refusals too, is done one by one: thousands would keep out whoever has no connection yet. */
export const turnOfStranger = (request: FastifyRequest): Promise<void> => turnIn(strangers, "unknown", request);

interface UnderWay {
  answers: number;
  bodies: number;
  programs?: number;
}
/**
 * Bytes that may be on their way at once: answers, with room for the largest files of a hundred slow readers, and bodies
 * of strangers and of programs, which come in at one go. Apart from each other, as anybody can fill the second.
 */
const usuallyUnderWay: UnderWay = { answers: 512 * 1024 * 1024, bodies: 32 * 1024 * 1024, programs: 64 * 1024 * 1024 };

/** As they come in: thousands of them fill the memory before anybody reads the body. */
function refuseCrumbs(request: IncomingMessage): void {
  // Only with this header does the sender say where a piece ends.
  if (!request.headers["transfer-encoding"]) return;
  const areCrumbs = countCrumbs();
  const { push } = request;
  request.push = (piece: Buffer | null, encoding) => {
    if (piece && areCrumbs(piece.length)) request.socket.destroy();
    return push.call(request, piece, encoding);
  };
}

/** Forms that somebody fills in in a browser have a few. */
const mostFields = 100;

const sentTexts = new WeakMap<FastifyRequest, string>();
const readingTimes = new WeakMap<FastifyRequest, number>();

/** To be called when a request, and what it brought, is dealt with: that goes on when nobody waits for the answer any more. */
export const leaveRoom = new WeakMap<FastifyRequest, () => void>();
/** Lets go of the body, which may be long, before an answer that may take hours. */
export function forgetBody(request: FastifyRequest): void {
  request.body = undefined;
  sentTexts.delete(request);
  leaveRoom.get(request)?.();
}

/** The body as it was sent, letter by letter: signatures are made over that. */
export const sentText = (request: FastifyRequest): string => sentTexts.get(request) ?? "";
/** Milliseconds of the processor that it took to read the body. */
export const readingTime = (request: FastifyRequest): number => readingTimes.get(request) ?? 0;

/** An answer that comes piece by piece holds two of them: what is being read, and what comes next. */
const roomOfStream = 2 * 1024 * 1024;

export function roomOfAnswer(payload: unknown): number {
  if (!payload) return 0;
  if (typeof payload === "string" || Buffer.isBuffer(payload)) return payload.length;
  // One of bytes tells how much it reads ahead.
  return payload instanceof Readable && !payload.readableObjectMode ? 2 * payload.readableHighWaterMark : roomOfStream;
}

/** An answer from this many characters on is sent compressed: long lists repeat their field names in every row. */
const longText = 16 * 1024;
/** Of such bodies one is read at a time, whoever sends them: a hundred people may upload a picture in one moment. */
const veryLongText = 1024 * 1024;
const compress = promisify(gzip);
const takesGzip = /\bgzip\b(?!\s*;\s*q=0(\.0*)?\s*(,|$))/i;

/** What keeps count of them, for one server or for several together. */
export const countersFor = ({ answers, bodies, programs = bodies }: UnderWay) => ({
  answers: new SlowConnections(answers),
  bodies: new SlowConnections(bodies),
  programs: new SlowConnections(programs),
  unread: new BodyRoom(bodies),
});

/** The app of a server that is part of the engine's process: what is sent to it has limits, and a failure is an answer. */
export function createLimitedApp({
  answers,
  bodies,
  programs,
  unread,
}: ReturnType<typeof countersFor>): FastifyInstance {
  const toRead = new OneByOne(afterNewcomers);
  const app = Fastify({
    // Paths that lead nowhere read theirs too.
    bodyLimit: largestBody.ofStranger,
    exposeHeadRoutes: false,
    routerOptions: { maxParamLength: 1024 },
    // Before anything is decided, all fields of an address are read.
    rewriteUrl: ({ url = "/" }) =>
      url.split("&", mostFields + 1).length > mostFields ? url.replace(/\?.*/s, "") : url,
    // An address that cannot be decoded reaches no hook, and its own refusal would repeat it.
    frameworkErrors: async (error, request: FastifyRequest, reply: FastifyReply) => {
      await turnOfStranger(request);
      reply.headers(crossOriginHeaders).code(statusOf(error)).send({ error: "This address could not be read." });
    },
  });

  /** A member's body counts among that person's. */
  const lengthOfOthers = ({ raw, routeOptions: { bodyLimit = largestBody.ofStranger } }: FastifyRequest) =>
    bodyLimit < largestBody.ofMember ? lengthOf(raw, bodyLimit) : 0;
  app.addHook("onRequest", async (request) => {
    if (lengthOfOthers(request)) waitForBody(request.raw);
  });

  /** By the answer, which may be one for many. */
  const compressedOnes = new WeakMap<Buffer, Promise<Buffer>>();
  app.addHook("onSend", async (request, reply, payload) => {
    const isText = typeof payload === "string" || /json/.test(String(reply.getHeader("content-type")));
    if (!isText || !(typeof payload === "string" || Buffer.isBuffer(payload)) || payload.length < longText)
      return payload;
    reply.header("Vary", "Accept-Encoding");
    if (!takesGzip.test(request.headers["accept-encoding"] ?? "")) return payload;
    const answer = typeof payload === "string" ? Buffer.from(payload) : payload;
    const compressed = compressedOnes.get(answer) ?? compress(answer, { level: constants.Z_BEST_SPEED });
    compressedOnes.set(answer, compressed);
    await compressed;
    reply.header("Content-Encoding", "gzip");
    return compressed;
  });
  app.addHook("onSend", async (request, reply, payload) => {
    const { socket } = request.raw;
    // On an encrypted connection it may lie there a second time.
    const copies = "encrypted" in socket ? 2 : 1;
    answers.hold(socket, reply.raw, copies * roomOfAnswer(payload));
    return payload;
  });

  // Whoever has no right to send it was refused before.
  app.addHook("preParsing", (request, _reply, _body, done) => {
    const { raw, routeOptions } = request;
    const isOfProgram = routeOptions.bodyLimit === largestBody.ofProgram;
    (isOfProgram ? programs : bodies).hold(raw.socket, raw, lengthOfOthers(request));
    done();
  });
  // Whoever was refused before that may go on sending, and what nobody reads Node would throw away uncounted. A body without
  // end ends with its connection.
  app.addHook("onSend", async ({ raw, routeOptions: { bodyLimit = largestBody.ofStranger } }) => {
    let left = bodyLimit;
    raw.on("data", ({ length }: Buffer) => {
      left -= length;
      if (left < 0) raw.socket.destroy();
    });
    raw.resume();
  });

  // JSON whatever its content type says, and an empty body is an empty record.
  app.removeAllContentTypeParsers();
  app.addContentTypeParser("*", { parseAs: "buffer" }, async (request: FastifyRequest, body: Buffer) => {
    const { bodyLimit = largestBody.ofStranger } = request.routeOptions;
    const sender =
      (["ofStranger", "ofVisitor", "ofProgram"] as const).find((one) => bodyLimit <= largestBody[one]) ?? "ofMember";
    // Hundreds of strangers may have sent their last letter in one moment.
    if (body.length > longText && sender !== "ofMember") {
      const leave = unread.hold(sender, body.length);
      await strangers.next(sender);
      leave();
    } else if (body.length > longText)
      await toRead.next(body.length > veryLongText ? sender : String(request.headers.authorization));
    const begun = workedMs();
    const text = String(body);
    sentTexts.set(request, text);
    if (!text.trim()) return {};
    if (holdsTooMany(text, mostValues[sender])) throw new Refusal(413, "That is too large.");
    try {
      return readJson(text);
    } catch {
      throw new Refusal(400, "The request is not valid JSON.");
    } finally {
      readingTimes.set(request, workedMs() - begun);
    }
  });
  app.addContentTypeParser(
    "application/x-www-form-urlencoded",
    { parseAs: "buffer" },
    async (_: unknown, body: Buffer) => {
      // A member's body may be larger than that, and a large form takes seconds to read.
      const text = body.length > largestBody.ofStranger ? null : String(body);
      if (text === null || text.split("&", mostFields + 1).length > mostFields)
        throw new Refusal(413, "That is too large.");
      return Object.fromEntries(new URLSearchParams(text));
    },
  );

  app.setNotFoundHandler(async (request, reply) => {
    await turnOfStranger(request);
    return reply.code(404).send({ error: "Not found" });
  });
  app.setErrorHandler(async (error, request, reply) => {
    // The framework ends the connection of whoever sent a body that could not be read. Where all of it has come a member
    // keeps theirs: hundreds that connect anew, again and again, would keep others out. Strangers don't.
    if (request.raw.complete && request.routeOptions.bodyLimit === largestBody.ofMember)
      reply.removeHeader("connection");
    if (error instanceof Refusal) {
      if (error.status === 429 || error.status === 503) reply.header("Retry-After", "30");
      return reply.code(error.status).send(error.body);
    }
    const status = statusOf(error);
    if (status < 500) await turnOfStranger(request);
    if (status === 413) return reply.code(413).send({ error: "That is too large." });
    if (status < 500) return reply.code(status).send({ error: "The request could not be read." });
    console.error(`${request.method} ${request.routeOptions.url ?? "?"} failed:`, error);
    return reply.code(500).send({ error: faultText(error) });
  });
  return app;
}

/** The engine's own app, which pages ask from wherever they come. */
export function createApp(mostUnderWay: UnderWay = usuallyUnderWay): FastifyInstance {
  const app = createLimitedApp(countersFor(mostUnderWay));
  const preflights = new OneByOne(afterNewcomers, strangersMs);
  app.addHook("onRequest", async (request, reply) => {
    reply.headers(crossOriginHeaders);
    if (request.method !== "OPTIONS") return;
    await turnIn(preflights, "", request);
    if (request.raw.socket.destroyed) return reply.hijack();
    const wanted = request.headers["access-control-request-headers"];
    return reply
      .headers({
        "Access-Control-Allow-Methods": "GET, POST, PUT, PATCH, DELETE",
        "Access-Control-Allow-Headers": wanted ?? "authorization, content-type, x-client-request-id",
        "Access-Control-Max-Age": "600",
      })
      .code(204)
      .send();
  });
  return app;
}

function statusOf(error: unknown): number {
  const status = error instanceof Error && "statusCode" in error ? error.statusCode : 500;
  return typeof status === "number" && status >= 400 ? status : 500;
}

export const faultText = (error: unknown) =>
  diskTrouble(error) === "full"
    ? "The engine's disk is full."
    : "The engine could not do this because of a fault of its own.";

const encryption = {
  /** The quick ones only, as whoever connects chooses: on a longer one, a thousand new connections take three seconds. */
  ecdhCurve: "X25519:P-256",
  // Anybody might else ask for new keys, thousands of times in one go, and Node makes them all before we are asked.
  maxVersion: "TLSv1.2",
  secureOptions: cryptoConstants.SSL_OP_NO_RENEGOTIATION,
} as const;

export type UpgradeHandler = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

export interface Listener {
  port: number;
  close(): Promise<void>;
}

/** One listener for the app and its sockets, on this machine only. */
export async function listen(
  app: FastifyInstance,
  onUpgrade: UpgradeHandler | null,
  port: number,
  certificate?: { key: string; cert: string },
): Promise<Listener> {
  const serveInOrder = inOrder((request, response) => {
    if (request.headers.expect && request.httpVersion === "1.1") response.writeContinue();
    app.routing(request, response);
  });
  const serve: RequestListener = (request, response) => {
    refuseCrumbs(request);
    serveInOrder(request, response);
  };
  const server: Server = certificate
    ? createSecureServer({ ...certificate, ...encryption }, serve)
    : createServer(serve);
  if (certificate) refuseLongGreetings(server);
  // Node would answer these itself, as soon as they come.
  server.on("checkContinue", serve).on("checkExpectation", serve);
  // Browsers send some twenty. Of thousands Node makes a record before anybody is asked.
  server.maxHeadersCount = 100;
  if (onUpgrade) server.on("upgrade", onUpgrade);
  endSilentConnections(server);
  readInPieces(server, certificate ? "secureConnection" : "connection");
  const door = doorOf(server);
  /** The server itself knows of none that are not encrypted yet, or were not let in. */
  const connections = new Set<Socket>();
  door.on("connection", (socket) => {
    connections.add(socket);
    socket.once("close", () => connections.delete(socket));
  });
  await new Promise<void>((resolve, reject) => {
    door.once("error", reject);
    // Whoever hung up long ago keeps a place in the system's line, and the engine takes one in each turn: a long line is a
    // long wait. Those who find no place are let in a second later. Those who come to the small servers come in between
    // those who come to the engine, one by one.
    door.listen({ port, host: "127.0.0.1", backlog: onUpgrade ? 256 : 16 }, resolve);
  });
  const address = door.address();
  return {
    port: typeof address === "object" && address ? address.port : port,
    close: () =>
      new Promise((resolve) => {
        // It keeps a timer for as long as it counts as open.
        server.close();
        door.close(() => resolve());
        for (const socket of connections) socket.destroy();
      }),
  };
}
