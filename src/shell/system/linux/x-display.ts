import { once } from "node:events";
import { readFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { homedir } from "node:os";
import { join } from "node:path";
import type { WantedWindow } from "../desktop-services";

const COOKIE = "MIT-MAGIC-COOKIE-1";
/** For all that is asked together. */
const MOST_MS = 2000;
/** As taskbars say it: the user wants the window, whatever else has the focus and on whichever desktop it is. */
const FROM_TASKBAR = 2;
const TO_WINDOW_MANAGER = 0x180000;
const ANY_TYPE = 0;
const ON_ALL = 0xffffffff;
const MOST_WINDOWS = 4096;

const padded = (text: Buffer) => Buffer.concat([text, Buffer.alloc(-text.length & 3)]);

function numbers(...values: [size: 1 | 2 | 4, value: number][]): Buffer {
  const all = Buffer.alloc(values.reduce((sum, [size]) => sum + size, 0));
  let at = 0;
  for (const [size, value] of values) at = all.writeUIntLE(value, at, size);
  return all;
}

/** The key to a display, where it has one. */
function cookieFor(env: NodeJS.ProcessEnv, display: string): Buffer {
  let file: Buffer;
  try {
    file = readFileSync(env.XAUTHORITY || join(env.HOME || homedir(), ".Xauthority"));
  } catch {
    return Buffer.alloc(0);
  }
  for (let at = 0; at + 2 < file.length; ) {
    at += 2;
    const [, number, name, data] = Array.from({ length: 4 }, () => {
      const length = file.readUInt16BE(at);
      at += 2 + length;
      return file.subarray(at - length, at);
    });
    if (String(name) === COOKIE && ["", display].includes(String(number)) && data) return data;
  }
  return Buffer.alloc(0);
}

/** As much of the X11 protocol as it takes to ask the window manager for something. */
export class XDisplay {
  root = 0;
  private readonly atoms = new Map<string, number>();
  private readonly signal = AbortSignal.timeout(MOST_MS);

  private constructor(private readonly socket: Socket) {
    // Whoever reads hears of it.
    socket.on("error", () => {});
  }

  static async open(env: NodeJS.ProcessEnv): Promise<XDisplay | null> {
    const number = /^(?:unix)?:(\d+)/.exec(env.DISPLAY ?? "")?.[1];
    if (!number) return null;
    const socket = connect(`/tmp/.X11-unix/X${number}`);
    const display = new XDisplay(socket);
    try {
      await once(socket, "connect", { signal: display.signal });
      await display.greet(cookieFor(env, number));
      return display;
    } catch (error) {
      socket.destroy();
      throw error;
    }
  }

  end(): void {
    this.socket.destroy();
  }

  private async read(length: number): Promise<Buffer> {
    if (length === 0) return Buffer.alloc(0);
    for (;;) {
      const piece: Buffer | null = this.socket.read(length);
      if (piece) return piece;
      await once(this.socket, "readable", { signal: this.signal });
    }
  }

  private async greet(cookie: Buffer): Promise<void> {
    const name = Buffer.from(cookie.length ? COOKIE : "");
    const hello = numbers([2, 0x6c], [2, 11], [2, 0], [2, name.length], [2, cookie.length], [2, 0]);
    this.socket.write(Buffer.concat([hello, padded(name), padded(cookie)]));
    const head = await this.read(8);
    const rest = await this.read(4 * head.readUInt16LE(6));
    if (head[0] !== 1) throw new Error("The display refuses this program");
    const [vendorLength, formats] = [rest.readUInt16LE(16), rest.readUInt8(21)];
    this.root = rest.readUInt32LE(32 + ((vendorLength + 3) & ~3) + 8 * formats);
  }

  /** Null for what no longer exists. */
  private async ask(code: number, detail: number, body: Buffer): Promise<Buffer | null> {
    this.socket.write(Buffer.concat([numbers([1, code], [1, detail], [2, 1 + body.length / 4]), body]));
    for (;;) {
      const head = await this.read(32);
      if (head[0] === 0) return null;
      // Anything else is news that was not asked for.
      if (head[0] === 1) return Buffer.concat([head, await this.read(4 * head.readUInt32LE(4))]);
    }
  }

  private async atom(name: string): Promise<number> {
    const known = this.atoms.get(name);
    if (known !== undefined) return known;
    const text = Buffer.from(name);
    const reply = await this.ask(16, 0, Buffer.concat([numbers([2, text.length], [2, 0]), padded(text)]));
    const atom = reply?.readUInt32LE(8) ?? 0;
    this.atoms.set(name, atom);
    return atom;
  }

  async property(window: number, name: string): Promise<number[]> {
    const wanted = numbers([4, window], [4, await this.atom(name)], [4, ANY_TYPE], [4, 0], [4, MOST_WINDOWS]);
    const reply = await this.ask(20, 0, wanted);
    if (reply?.[1] !== 32) return [];
    return Array.from({ length: reply.readUInt32LE(16) }, (_, index) => reply.readUInt32LE(32 + 4 * index));
  }

  async shapeOf(window: number): Promise<number> {
    const reply = await this.ask(14, 0, numbers([4, window]));
    return reply ? reply.readUInt16LE(16) / reply.readUInt16LE(18) : Number.NaN;
  }

  async tellManager(window: number, name: string, ...values: number[]): Promise<void> {
    const [first = 0, second = 0, third = 0] = values;
    const event = numbers([1, 33], [1, 32], [2, 0], [4, window], [4, await this.atom(name)]);
    const data = numbers([4, first], [4, second], [4, third], [4, 0], [4, 0]);
    const head = numbers([1, 25], [1, 0], [2, 11], [4, this.root], [4, TO_WINDOW_MANAGER]);
    this.socket.write(Buffer.concat([head, event, data]));
    // Its answer tells that the event has been read.
    await this.property(this.root, name);
  }
}

/**
 * Brings a window to its user, also from another virtual desktop: what a program asks by itself only marks the window as
 * urgent there. Of several it is the one that is shaped so; a display may count in other units than the browser.
 */
export async function fetchWindow(env: NodeJS.ProcessEnv, wanted: WantedWindow): Promise<void> {
  const display = await XDisplay.open(env);
  if (!display) return;
  try {
    const { root } = display;
    let found = { window: 0, difference: Number.POSITIVE_INFINITY };
    for (const window of await display.property(root, "_NET_CLIENT_LIST")) {
      if ((await display.property(window, "_NET_WM_PID"))[0] !== wanted.pid) continue;
      const difference = Math.abs((await display.shapeOf(window)) - wanted.width / wanted.height);
      if (difference < found.difference) found = { window, difference };
    }
    const { window } = found;
    if (!window) return;
    const [here] = await display.property(root, "_NET_CURRENT_DESKTOP");
    const [there] = await display.property(window, "_NET_WM_DESKTOP");
    if (here === undefined || there === undefined || [here, ON_ALL].includes(there)) return;
    if (wanted.comesHere) await display.tellManager(window, "_NET_WM_DESKTOP", here, FROM_TASKBAR);
    else await display.tellManager(root, "_NET_CURRENT_DESKTOP", there);
    await display.tellManager(window, "_NET_ACTIVE_WINDOW", FROM_TASKBAR);
  } finally {
    display.end();
  }
}
