/*
 * Speaks the D-Bus protocol over a Unix socket, both as a caller of other programs and as an
 * answerer of their calls. `connect` finds the socket, authenticates, and then builds the
 * `SessionBus`, whose first call has to be Hello. Outgoing messages pass through `send`, which
 * numbers them. Incoming bytes gather in `received` until `receive` can cut off a whole message,
 * and `handle` takes it to a waiting call, to signal listeners or to a served object. The serial
 * number is what joins an answer to its call.
 */
import { connect, type Socket } from "node:net";
import { messageOf } from "../../../shared/message-of";
import type { Unsubscribe } from "../../types";
import { BusReader, BusWriter, completeTypes, type Properties, Variant } from "./bus-format";
import { hasNoListener } from "./session-end";

const CALL = 1;
const REPLY = 2;
const ERROR = 3;
const SIGNAL = 4;
/**
 * Codes of the header fields on the wire. The keys are also the field names that `send` accepts,
 * so both directions rest on this one table.
 */
const HEADER = {
  path: 1,
  interface: 2,
  member: 3,
  errorName: 4,
  replySerial: 5,
  destination: 6,
  sender: 7,
  signature: 8,
};
/**
 * Four single bytes, then the body's length, the serial and the length of the field array, four
 * bytes each. A message can't be measured before these have come.
 */
const FIXED_HEADER_BYTES = 16;
const CALL_TIMEOUT_MS = 5_000;

interface Message {
  type: number;
  serial: number;
  fields: Map<number, unknown>;
  body: unknown[];
}

export interface Method {
  /** Of what it gives back. */
  signature: string;
  run(args: unknown[]): unknown[];
}

/** An object that other programs can call. */
export interface BusObject {
  interface: string;
  methods: { [name: string]: Method };
  properties(): Properties;
}

export interface SignalSource {
  path?: string;
  interface: string;
  member: string;
}

/**
 * Looks through a list in which `;` parts the addresses and `,` the keys of one.
 * `unix:abstract=/tmp/x,guid=1` gives `/tmp/x` after a zero byte, which is how Linux marks a
 * socket without a file; `unix:path=/a%20b` gives `/a b`. A list without a Unix address gives
 * null.
 */
function busSocket(env: NodeJS.ProcessEnv): string | null {
  const address = env.DBUS_SESSION_BUS_ADDRESS ?? `unix:path=/run/user/${process.getuid?.()}/bus`;
  const [, kind, path] = /unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address) ?? [];
  return path ? (kind === "abstract" ? "\0" : "") + decodeURIComponent(path) : null;
}

/** The desktop's message bus: the part of its protocol that tray icons, notifications and portals need. */
export class SessionBus {
  private lastSerial = 0;
  private received = Buffer.alloc(0);
  /**
   * Calls without an answer yet, by serial. An entry leaves by its own `settle`, be it for an
   * answer, an error, the timeout or the end of the connection.
   */
  private readonly waiting = new Map<number, { resolve: (body: unknown[]) => void; reject: (error: Error) => void }>();
  private readonly listeners = new Set<{ source: SignalSource; hear: (args: unknown[]) => void }>();
  private readonly objects = new Map<string, BusObject[]>();
  /** The name that the bus gave this program. */
  name = "";

  constructor(
    private readonly path: string,
    private readonly socket: Socket,
  ) {
    socket.on("data", (bytes) => this.receive(bytes));
    socket.on("close", () => {
      // Each rejection deletes its entry while the loop runs, which a Map's iterator allows.
      for (const { reject } of this.waiting.values()) reject(new Error("The message bus has ended"));
    });
    // The client lives on without its desktop's services.
    socket.on("error", () => {});
    // An idle connection to the bus must not keep the process alive.
    socket.unref();
  }

  static async connect(env: NodeJS.ProcessEnv): Promise<SessionBus> {
    const path = busSocket(env);
    if (!path) throw new Error("There is no message bus");
    const socket = connect(path);
    await new Promise<void>((resolve, reject) => {
      socket.once("error", reject);
      socket.once("connect", () => {
        // The protocol wants a zero byte first, then the user id as the hex of its decimal digits:
        // 1000 is sent as 31303030.
        socket.write(`\0AUTH EXTERNAL ${Buffer.from(String(process.getuid?.())).toString("hex")}\r\n`);
      });
      socket.once("data", (answer) => {
        if (answer.toString().startsWith("OK")) resolve();
        else reject(new Error("The message bus refused this program"));
      });
    });
    // Ends the text part of the protocol. Binary messages come only after it, and the constructor
    // attaches its listener in the same turn, so none is missed.
    socket.write("BEGIN\r\n");
    const bus = new SessionBus(path, socket);
    // The bus wants Hello before any other message and answers with the unique name of this
    // connection.
    const [name] = await bus.call("org.freedesktop.DBus /org/freedesktop/DBus org.freedesktop.DBus.Hello");
    bus.name = String(name);
    return bus;
  }

  /** `target` is "destination path interface.member". */
  call(target: string, signature = "", args: unknown[] = []): Promise<unknown[]> {
    const [destination = "", path = "", member = ""] = target.split(" ");
    // The last dot parts interface and member: `org.a.B.Do` becomes `org.a.B` and `Do`.
    const dot = member.lastIndexOf(".");
    return new Promise((resolve, reject) => {
      const fields = { destination, path, interface: member.slice(0, dot), member: member.slice(dot + 1) };
      const serial = this.send(CALL, fields, signature, args);
      const timer = setTimeout(() => settle(() => reject(new Error(`${member} gave no answer`))), CALL_TIMEOUT_MS);
      // Each way to end a call goes through here, so the timer stops and the entry goes. An answer
      // that comes after the timeout finds no entry and is dropped.
      const settle = (end: () => void) => {
        clearTimeout(timer);
        this.waiting.delete(serial);
        end();
      };
      // Soon enough after sending, since answers are read in a later turn of the event loop.
      this.waiting.set(serial, {
        resolve: (body) => settle(() => resolve(body)),
        reject: (error) => settle(() => reject(error)),
      });
    });
  }

  async onSignal(source: SignalSource, hear: (args: unknown[]) => void): Promise<Unsubscribe> {
    const listener = { source, hear };
    // Added before the bus is asked, so that a signal right behind its answer is heard too.
    this.listeners.add(listener);
    // The keys of the source are those of a match rule: interface `a.B` and member `C` give
    // `type='signal',interface='a.B',member='C'`.
    const rule = Object.entries(source).map(([key, value]) => `,${key}='${value}'`);
    const addMatch = "org.freedesktop.DBus /org/freedesktop/DBus org.freedesktop.DBus.AddMatch";
    await this.call(addMatch, "s", [`type='signal'${rule.join("")}`]);
    return () => this.listeners.delete(listener);
  }

  emit(path: string, name: string, signature = "", args: unknown[] = []): void {
    const dot = name.lastIndexOf(".");
    this.send(SIGNAL, { path, interface: name.slice(0, dot), member: name.slice(dot + 1) }, signature, args);
  }

  /**
   * Objects at one path are told apart by their interfaces; of two with the same interface the one
   * served first answers.
   */
  serve(path: string, object: BusObject): void {
    this.objects.set(path, [...(this.objects.get(path) ?? []), object]);
  }

  /** One that only began anew answers at its address again. */
  async hasEnded(): Promise<boolean> {
    return this.socket.destroyed && (await hasNoListener(this.path));
  }

  close(): void {
    this.socket.destroy();
  }

  private send(
    type: number,
    fields: { [name in keyof typeof HEADER]?: string | number },
    signature: string,
    args: unknown[],
  ): number {
    const serial = ++this.lastSerial;
    const body = new BusWriter();
    // Arguments go by position: the signature `su` takes `args[0]` as text and `args[1]` as a
    // number. The body is written before the head because the head states its length.
    completeTypes(signature).forEach((inner, at) => {
      body.write(inner, args[at]);
    });
    const types: { [name: string]: string } = { path: "o", replySerial: "u", signature: "g" };
    const all = Object.entries({ ...fields, ...(signature && { signature }) });
    const head = new BusWriter();
    // Little-endian byte order, the message type, no flags, and version 1 of the protocol.
    for (const byte of ["l".charCodeAt(0), type, 0, 1]) head.write("y", byte);
    head.uint32(body.length);
    head.uint32(serial);
    const codes = new Map(Object.entries(HEADER));
    head.write(
      "a(yv)",
      all.map(([name, value]) => [codes.get(name), new Variant(types[name] ?? "s", value)]),
    );
    // The body begins at a multiple of 8. This padding counts neither in the length of the fields
    // nor in that of the body.
    head.align(8);
    this.socket.write(Buffer.concat([head.bytes(), body.bytes()]));
    return serial;
  }

  private receive(bytes: Buffer): void {
    this.received = Buffer.concat([this.received, bytes]);
    // A chunk may hold several messages or only a part of one; what is left over waits for the
    // next chunk.
    while (this.received.length >= FIXED_HEADER_BYTES) {
      const isLittle = this.received[0] === "l".charCodeAt(0);
      const number = (at: number) => (isLittle ? this.received.readUInt32LE(at) : this.received.readUInt32BE(at));
      // The padding isn't part of the stated length: 109 bytes of fields end at 125, so the body
      // begins at 128.
      const headEnd = Math.ceil((FIXED_HEADER_BYTES + number(12)) / 8) * 8;
      const end = headEnd + number(4);
      if (this.received.length < end) return;
      const message = this.received.subarray(0, end);
      this.received = this.received.subarray(end);
      this.handle(readMessage(message, headEnd, isLittle));
    }
  }

  private handle({ type, serial, fields, body }: Message): void {
    // An absent field reads as empty text. As a reply serial that becomes 0, which no call has,
    // since they count from 1.
    const field = (name: keyof typeof HEADER) => String(fields.get(HEADER[name]) ?? "");
    if (type === REPLY) this.waiting.get(Number(field("replySerial")))?.resolve(body);
    else if (type === ERROR)
      this.waiting.get(Number(field("replySerial")))?.reject(new Error(`${field("errorName")}: ${body[0] ?? ""}`));
    else if (type === SIGNAL) {
      // It may have come together with an answer and be about what that answer's caller has yet to note.
      for (const { source, hear } of [...this.listeners]) {
        const isMeant = source.interface === field("interface") && source.member === field("member");
        if (isMeant && (!source.path || source.path === field("path"))) setImmediate(hear, body);
      }
    } else if (type === CALL) {
      // The answer gets a serial of its own; the caller knows it by the one it sent.
      const to = { destination: field("sender"), replySerial: serial };
      try {
        const { signature, values } = this.answer(field("path"), field("interface"), field("member"), body);
        this.send(REPLY, to, signature, values);
      } catch (error) {
        const errorName = "org.freedesktop.DBus.Error.UnknownMethod";
        this.send(ERROR, { ...to, errorName }, "s", [messageOf(error)]);
      }
    }
  }

  private answer(
    path: string,
    face: string,
    member: string,
    args: unknown[],
  ): { signature: string; values: unknown[] } {
    const objects = this.objects.get(path) ?? [];
    // Properties are answered here for all objects: `args[0]` names the interface and `args[1]`
    // the property. A `Get` of an unknown property goes on to the method search below.
    if (face === "org.freedesktop.DBus.Properties") {
      const properties = objects.find((object) => object.interface === args[0])?.properties() ?? {};
      if (member === "GetAll") return { signature: "a{sv}", values: [properties] };
      const property = member === "Get" ? properties[String(args[1])] : undefined;
      if (property) return { signature: "v", values: [property] };
    }
    // The interface is optional in a call; without it the first object at the path is taken.
    const method = objects.find((object) => !face || object.interface === face)?.methods[member];
    if (!method) throw new Error(`${path} has no ${face}.${member}`);
    return { signature: method.signature, values: method.run(args) };
  }
}

function readMessage(bytes: Buffer, headEnd: number, isLittle: boolean): Message {
  // Starts 4 bytes early, at the length of the field array, because an array is read together with
  // its length.
  const head = new BusReader(bytes, FIXED_HEADER_BYTES - 4, isLittle);
  const entries = head.read("a(yv)");
  const fields = new Map<number, unknown>();
  for (const entry of Array.isArray(entries) ? entries : []) fields.set(Number(entry[0]), entry[1]);
  // Alignment counts from the body's own beginning, which is itself aligned.
  const body = new BusReader(bytes.subarray(headEnd), 0, isLittle);
  const types = completeTypes(String(fields.get(HEADER.signature) ?? ""));
  const serial = isLittle ? bytes.readUInt32LE(8) : bytes.readUInt32BE(8);
  return { type: bytes[1] ?? 0, serial, fields, body: types.map((type) => body.read(type)) };
}
