import { Readable } from "node:stream";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import { z } from "zod";
import type { People, Person } from "../people/people";
import { BodyRoom, lengthOf } from "./limits/body-room";
import { afterNewcomers } from "./limits/door";
import type { Effort } from "./limits/effort";
import { inTurns } from "./limits/in-turns";
import { roomOf } from "./limits/most-values";
import { OneByOne, strangersMs } from "./limits/one-by-one";
import type { PersonAllowances } from "./limits/person-allowances";
import { keepFor } from "./limits/silent-connections";
import { writtenAnswer } from "./limits/written-answer";
import { notAllowed, Refusal, signedOut } from "./refusal";
import { forgetBody, largestBody, leaveRoom, readingTime, roomOfAnswer, sentText, turnIn } from "./server";
import { isExpired, type Tokens, type UserClaims } from "./tokens";

/** The names that a path like "/api/channels/:slug" holds. */
type Names<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | Names<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

export interface Call<Path extends string = string> {
  params: Record<Names<Path>, string>;
  /** The wanted fields of the body; refuses the request where one is missing or of another kind. */
  body<Shape extends z.ZodRawShape>(shape: Shape): z.output<z.ZodObject<Shape>>;
  query<Shape extends z.ZodRawShape>(shape: Shape): z.output<z.ZodObject<Shape>>;
  request: FastifyRequest;
  reply: FastifyReply;
}
export interface PersonCall<Path extends string = string> extends Call<Path> {
  person: Person;
}
export interface AdminCall<Path extends string = string> extends Call<Path> {
  /** Nobody when the administrator's secret opened the console. */
  person: Person | null;
}

/** What is known of a request before its body is read. */
export type Asked<Path extends string = string> = Pick<Call<Path>, "params" | "query" | "request">;

type Answer = object | Promise<object>;
type Route<Kind extends Call> = <Path extends string>(
  route: `${Method} ${Path}`,
  answer: (call: Kind & Call<Path>) => Answer,
) => void;

/** Registers requests by who may make them. What a handler returns is the answer's JSON. */
export interface Api {
  /** Anybody, without a credential. */
  open: Route<Call>;
  /** Programs with a key of their own. `whose` finds out which one asks, or refuses it. */
  program: <Path extends string, Program extends { id: string }>(
    route: `${Method} ${Path}`,
    whose: (asked: Asked<NoInfer<Path>>) => Program,
    answer: (call: Call<Path>, program: Program) => Answer,
  ) => void;
  /** Somebody who is signed in. */
  user: Route<PersonCall>;
  /** Whoever has the administrator's right. */
  admin: Route<AdminCall>;
  /** An administrator in person: the administrator's secret alone is not enough. */
  adminPerson: Route<PersonCall>;
  /** Somebody who is signed in, or the administrator's secret, which stands for nobody. */
  anyCaller: Route<AdminCall>;
}

/** To write down what doesn't fit takes much longer than to find it. */
const mostFaults = 10_000;

export function parse<Shape extends z.ZodRawShape>(shape: Shape, value: unknown): z.output<z.ZodObject<Shape>> {
  let faults = 0;
  const error = () => {
    if (++faults > mostFaults) throw new Refusal(400, "The request holds too many fields that are not valid.");
    return undefined;
  };
  const result = z.object(shape).safeParse(value ?? {}, { error });
  if (result.success) return result.data;
  const issue = result.error.issues[0];
  const field = issue?.path.join(".");
  // People run into this one with what they write themselves.
  if (issue?.code === "too_big" && issue.origin === "string")
    throw new Refusal(
      400,
      `The ${field} is too long: it can have ${issue.maximum.toLocaleString("en-US")} characters.`,
    );
  throw new Refusal(400, field ? `The field "${field}" is missing or not valid.` : "The request holds no fields.");
}

const longestHead = 16 * 1024;
/** What is longer brings files. */
const longestText = 512 * 1024;
/** What is made anew takes its own room on the disk. */
const longestNewText = 64 * 1024;

/** The credential that a request brings; "" for none. */
export const bearerOf = ({ headers }: FastifyRequest): string =>
  /^Bearer (\S+)$/i.exec(headers.authorization ?? "")?.[1] ?? "";

/** The sign-in behind a request of somebody who is signed in. */
export function claimsOf(request: FastifyRequest, tokens: Tokens): UserClaims {
  const claims = tokens.read(bearerOf(request));
  if (claims?.kind !== "user") throw signedOut();
  return claims;
}

const linesOfStrangers = 8;
/** Strangers who make up thousands of names for what they ask for don't have a line for each. */
const lineOf = (name: string) => String(Buffer.from(name).reduce((sum, letter) => sum + letter, 0) % linesOfStrangers);

/** Who a bearer credential stands for; the account's own role and state count, not what the token says. */
function callerOf(request: FastifyRequest, tokens: Tokens, people: People): Person | "admin" {
  const token = tokens.read(bearerOf(request));
  if (!token || isExpired(token)) throw signedOut();
  if (token.kind === "admin") return "admin";
  const person = token.kind === "user" ? people.signedIn(token) : undefined;
  if (!person) throw signedOut();
  return person;
}

interface Callers {
  tokens: Tokens;
  people: People;
  effort: Effort;
  changes: PersonAllowances;
  uploads: PersonAllowances;
  closing: AbortSignal;
}

const askedOf = (request: FastifyRequest): Asked => ({
  params: z.record(z.string(), z.string()).parse(request.params),
  query: (shape) => parse(shape, request.query),
  request,
});

/** In bytes: what one of them may have on its way, so that it cuts off no other. */
const mostOnTheirWay = { ofPerson: 32 * 1024 * 1024, ofProgram: 4 * 1024 * 1024 };
const longestStandstill = 60_000;
/** Whether somebody reads on at an encrypted connection shows only at the end of what was written to it in one go. */
const longestPiece = 256 * 1024;
function* piecesOf(text: Buffer) {
  for (let at = 0; at < text.length; at += longestPiece) yield text.subarray(at, at + longestPiece);
}

/** What has come of one of them and waits to be dealt with, with all the values that it holds. */
const mostRead = 128 * 1024 * 1024;

export function createApi(app: FastifyInstance, { tokens, people, effort, changes, uploads, closing }: Callers): Api {
  const callers = new WeakMap<FastifyRequest, Person>();
  /** The names of the programs that ask. */
  const programs = new WeakMap<FastifyRequest, string>();
  const room = new BodyRoom(mostOnTheirWay.ofPerson);
  const programRoom = new BodyRoom(mostOnTheirWay.ofProgram);
  const line = new BodyRoom(mostRead);
  const unread = new BodyRoom(mostOnTheirWay.ofPerson);
  const oneByOne = new OneByOne();
  const strangers = new OneByOne(afterNewcomers, strangersMs);
  /** The last turn that is waited for, by person and by question. */
  const turns = new Map<string, Promise<void>>();

  /** Requests of one kind begin in the order in which they came, and none while a long answer to another is written. */
  function turnOf(kind: string, pause: () => Promise<unknown> | undefined): Promise<void> {
    const begin = async () => {
      await pause();
      for (;;) {
        const longWork = effort.longWorkFor(kind);
        if (!longWork) return;
        await longWork;
        await pause();
      }
    };
    const turn = Promise.resolve(turns.get(kind)).then(begin);
    turns.set(kind, turn);
    void turn.then(() => {
      if (turns.get(kind) === turn) turns.delete(kind);
    });
    return turn;
  }
  /** Somebody's earlier change would else undo a later one, and hundreds of long answers for one person fill the memory. */
  const turnOfPerson = (id: string) =>
    turnOf(id, async () => {
      // Whoever asks for long lists and doesn't read them gets no more until they do.
      await unread.wait(id, 0);
      await oneByOne.next(id);
    });
  /** What changes for many at once they all look at in one moment, and others would wait for all of them together. */
  const turnOfQuestion = (id: string, question: string) =>
    // Once for each of them: somebody who asks hundreds of times stands in this line like everybody else.
    turnOf(`${id} ${question}`, () => turnOf(question, nextTurn));

  function register<Kind extends Call>(
    check: ((request: FastifyRequest) => void) | null,
    callFor: (call: Call) => Kind,
    bodyLimit = largestBody.ofMember,
    /** What is different for those who are not to wait for each other, where nobody is signed in. */
    apart: (request: FastifyRequest) => string = () => "",
  ): Route<Kind> {
    return (route, answer) => {
      const [method = "", url = ""] = route.split(" ");
      // Whoever comes back online asks for a ticket for each of their channels.
      const changesSomething = method !== "GET" && !url.endsWith("-ticket");
      const handle = async (request: FastifyRequest, reply: FastifyReply) => {
        const caller = callers.get(request);
        const question = `GET ${request.url}`;
        // A stranger's request, such as a sign-in, is for its answer alone.
        const isForAnswer = method === "GET" || !check;
        const isUnread = () => isForAnswer && request.raw.socket.destroyed;
        if (caller && method === "GET") await turnOfQuestion(caller.id, question);
        // Last, as this measures what begins right after it.
        const line = apart(request) || route;
        if (caller) await turnOfPerson(caller.id);
        else await (isForAnswer ? turnIn(strangers, line, request) : strangers.next(line));
        // Nothing more begins when the engine ends; the connection is closed by then.
        if (closing.aborted) return reply.hijack();
        // Somebody may have lost their rights while the last of the body was on its way.
        check?.(request);
        // Nobody reads it any more. What a member wanted to change is changed all the same.
        if (isUnread()) return reply.hijack();
        if (caller) effort.refuseBusy(caller.id);
        if (caller && changesSomething) {
          if (changes.waitOf(caller.id)) throw new Refusal(429, "That was a lot at once. Try again in a moment.");
          changes.take(caller.id);
          const { length } = sentText(request);
          const mebibytes = length > (method === "POST" ? longestNewText : longestText) ? length / 2 ** 20 : 0;
          if (uploads.waitOf(caller.id, mebibytes))
            throw new Refusal(429, "These were many large files. Try again in an hour.");
          uploads.take(caller.id, mebibytes);
        }
        const asked = askedOf(request);
        const work = () =>
          answer({
            ...callFor({ ...asked, body: (shape) => parse(shape, request.body), reply }),
            params: asked.params,
          });
        if (!caller) return work();
        const answered = await effort.count(caller.id, work);
        if (reply.sent || answered === reply || typeof answered !== "object" || answered === null) return answered;
        reply.type("application/json; charset=utf-8");
        // Many asked for it, and it was written for all of them.
        if (answered instanceof Buffer) return answered;
        const written = inTurns({ effort, line: oneByOne }, caller.id, writtenAnswer(answered));
        const end = method === "GET" ? effort.beginLongWork(question) : undefined;
        return reply.send(await written.finally(end));
      };
      app.route({
        method,
        url,
        bodyLimit,
        // Before the body is read: a stranger's upload is not worth reading.
        onRequest: async (request, reply) => {
          try {
            check?.(request);
          } catch (refusal) {
            // Thousands, answered in one moment, would keep out whoever has no connection yet.
            await turnIn(strangers, "refused", request);
            throw refusal;
          }
          const caller = callers.get(request);
          if (caller) effort.refuseBusy(caller.id);
          const name = caller?.id ?? programs.get(request);
          if (check) keepFor(request.raw);
          if (name === undefined) return;
          const length = lengthOf(request.raw, bodyLimit);
          if (!length) return;
          const leave = await (caller ? room : programRoom).wait(name, length);
          if (request.raw.socket.destroyed) {
            leave();
            return reply.hijack();
          }
          leaveRoom.set(request, leave);
          // A body that never came to its end is thrown away.
          reply.raw.once("close", () => {
            if (!request.raw.readableEnded) leave();
          });
        },
        onSend: async (request, reply, payload) => {
          const caller = callers.get(request);
          const { socket } = request.raw;
          if (!caller || socket.destroyed) return payload;
          reply.raw.once("close", unread.add(caller.id, roomOfAnswer(payload)));
          // Else one that nobody reads on would keep its person waiting for good.
          socket.setTimeout(longestStandstill);
          const text = typeof payload === "string" ? Buffer.from(payload) : payload;
          if (!Buffer.isBuffer(text) || text.length <= longestPiece) return payload;
          reply.header("Content-Length", text.length);
          return Readable.from(piecesOf(text), { objectMode: false });
        },
        // Also of a body that could not be read.
        onError: async (request) => forgetBody(request),
        handler: async (request, reply) => {
          const caller = callers.get(request);
          if (caller) effort.add(caller.id, readingTime(request));
          const name = caller?.id ?? programs.get(request) ?? "";
          const leaveLine = line.hold(name, longestHead + roomOf(sentText(request)));
          const leave = leaveRoom.get(request);
          leaveRoom.set(request, () => {
            leaveLine();
            leave?.();
          });
          return handle(request, reply).finally(() => forgetBody(request));
        },
      });
    };
  }

  const person = (request: FastifyRequest) => {
    const found = callers.get(request);
    if (!found) throw signedOut();
    return found;
  };
  const checkAdmin = (request: FastifyRequest) => {
    const caller = callerOf(request, tokens, people);
    if (caller === "admin") return;
    if (caller.role !== "admin") throw notAllowed("Only administrators may do this.");
    callers.set(request, caller);
  };

  const program: Api["program"] = (route, whose, answer) => {
    const find = (request: FastifyRequest) => {
      const found = whose(askedOf(request));
      programs.set(request, `program ${found.id}`);
      return found;
    };
    const add = register(
      find,
      (call) => call,
      largestBody.ofProgram,
      (request) => programs.get(request) ?? "",
    );
    add(route, (call) => answer(call, find(call.request)));
  };

  return {
    // Pictures are asked for without a credential: one of them keeps no other waiting.
    open: register(
      null,
      (call) => call,
      largestBody.ofStranger,
      ({ method, url, raw }) => lineOf(method === "GET" ? url.replace(/\?.*/s, "") : String(raw.socket.remotePort)),
    ),
    program,
    user: register(
      (request) => {
        const caller = callerOf(request, tokens, people);
        if (caller === "admin") throw signedOut();
        callers.set(request, caller);
      },
      (call) => ({ ...call, person: person(call.request) }),
    ),
    admin: register(checkAdmin, (call) => ({ ...call, person: callers.get(call.request) ?? null })),
    adminPerson: register(
      (request) => {
        checkAdmin(request);
        if (!callers.has(request)) throw notAllowed("Sign in as a person to do this.");
      },
      (call) => ({ ...call, person: person(call.request) }),
    ),
    anyCaller: register(
      (request) => {
        const caller = callerOf(request, tokens, people);
        if (caller !== "admin") callers.set(request, caller);
      },
      (call) => ({ ...call, person: callers.get(call.request) ?? null }),
    ),
  };
}

/** Whether a caller has the administrator's right; nobody is the administrator's secret. */
export const isAdmin = (person: Person | null): boolean => person?.role !== "user";
