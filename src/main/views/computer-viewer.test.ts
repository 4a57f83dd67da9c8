/*
 * Drives the viewer of a leased computer from ticket to socket to page, without a network or real
 * time. The viewer gets its token, fetch, socket and page channel from `start`, and each of these
 * reads a variable that a test may change midway. What the viewer does shows up in two places:
 * `pushes` holds what went to the page, and each fake socket holds what was sent to it and how it
 * was closed. Picture parsing and input rebuilding are also tested directly, since they work
 * without a viewer.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ShellPage } from "../../shell";
import { standIn } from "../../shell/test-desktop";
import { parseFrame } from "./computer-frame";
import { normalizeInput } from "./computer-input";
import { createComputerViewer } from "./computer-viewer";

class Socket extends EventEmitter {
  /**
   * The WebSocket value for an open connection, held from the start, even before a test emits
   * "open".
   */
  readyState = 1;
  sent: unknown[] = [];
  closed: unknown[] = [];
  constructor(readonly url: string) {
    super();
  }
  send(text: unknown) {
    this.sent.push(JSON.parse(String(text)));
  }
  /**
   * Only notes its arguments and emits no "close", so a test that wants the event must emit it
   * itself.
   */
  close(...how: unknown[]) {
    this.closed.push(how);
  }
  /**
   * The last argument tells text from binary: false for JSON as here, true for pictures.
   */
  say(message: object) {
    this.emit("message", Buffer.from(JSON.stringify(message)), false);
  }
}

const page = standIn<ShellPage>({});
let sockets: Socket[] = [];
let pushes: unknown[] = [];
let token: string | null = "mine";
let isThere = true;
/**
 * Builds a new response at each call, because a body can be read only once.
 */
let answer = async () => Response.json({ ticket: "a b" });
/**
 * Looks up `answer` at call time, so a test can replace it after the viewer was made.
 */
const fetch = vi.fn((_url: string | URL, _options?: RequestInit) => answer());

const start = (apiBase = "https://engine.example") =>
  createComputerViewer({
    apiBase,
    getToken: () => token,
    // The return value tells the viewer whether the page is still there; with false it is expected
    // to close the socket.
    emit(_channel, payload) {
      pushes.push(payload);
      return isThere;
    },
    request: fetch,
    openSocket(url) {
      const socket = new Socket(url);
      sockets.push(socket);
      return socket;
    },
  });
/**
 * The latest socket by default. Where none was opened, an unconnected one takes its place, so the
 * assertion fails instead of the access.
 */
const socket = (at = -1) => sockets.at(at) ?? new Socket("");

/** Time stamp, SOI, a comment, and the marker that tells the size. */
function frame(width: number, height: number, ts = 5): Buffer {
  const head = Buffer.alloc(8);
  head.writeDoubleBE(ts);
  // Height comes before width, each with its high byte first: a width of 1920 becomes 7 and 128,
  // as 7 * 256 + 128 = 1920. The segment's length of 11 counts its own two bytes but not the
  // marker.
  const size = Buffer.from([0xff, 0xc0, 0, 11, 8, height >> 8, height & 255, width >> 8, width & 255, 1, 1, 0x11, 0]);
  // The comment segment comes first, so the parser has to step over one by its length, 4, before
  // it finds the size.
  return Buffer.concat([head, Buffer.from([0xff, 0xd8, 0xff, 0xfe, 0, 4, 1, 2]), size]);
}

beforeEach(() => {
  // The clock starts well above zero, so that tests can set it back and show that pacing does not
  // hang on the time of day.
  vi.useFakeTimers({ now: 1_000_000 });
  sockets = [];
  pushes = [];
  token = "mine";
  isThere = true;
  answer = async () => Response.json({ ticket: "a b" });
  fetch.mockClear();
});
afterEach(() => void vi.useRealTimers());

it("opens a lease's socket with a ticket that no page ever sees", async () => {
  const viewer = start("http://127.0.0.1:81");
  expect(await viewer.open("lease_1", page)).toEqual({ ok: true });
  const [url, options] = fetch.mock.calls[0] ?? [];
  expect(url).toBe("http://127.0.0.1:81/api/user/computer/leases/lease_1/view-ticket");
  // With redirects left unfollowed, the bearer token goes to no other address; the 302 row below
  // expects such an answer to be refused.
  expect(options).toMatchObject({ method: "POST", headers: { Authorization: "Bearer mine" }, redirect: "manual" });
  // The scheme follows the engine's, http to ws, and the space in the ticket arrives encoded.
  expect(socket().url).toBe("ws://127.0.0.1:81/api/computer/view/lease_1?ticket=a%20b");
  socket().emit("open");
  await vi.advanceTimersByTimeAsync(20_000);
  expect(socket().sent).toEqual([{ t: "ping" }]);
  expect(pushes).toEqual([{ leaseId: "lease_1", state: "open" }]);
});

describe("a lease that cannot be opened", () => {
  // Gives a function, since the table is built before `beforeEach` resets `answer`; the change
  // must wait until the row's own test runs.
  const gives = (next: typeof answer) => () => {
    answer = next;
  };
  const signedOut = () => {
    token = null;
  };
  it.each<[string, () => void, object]>([
    ["../x", () => {}, { ok: false, error: "invalid lease" }],
    ["a".repeat(65), () => {}, { ok: false, error: "invalid lease" }],
    ["a", signedOut, { ok: false, error: "not signed in", status: 401 }],
    ["a", gives(async () => new Response("", { status: 404 })), { ok: false, status: 404, error: "unavailable" }],
    ["a", gives(async () => new Response("", { status: 302 })), { ok: false, status: 302, error: "ticket refused" }],
    ["a", gives(async () => new Response("<html>")), { ok: false, error: "ticket missing" }],
    ["a", gives(() => Promise.reject(new Error("down"))), { ok: false, status: 0, error: "network" }],
  ])("%s", async (id, prepare, expected) => {
    prepare();
    expect(await start().open(id, page)).toEqual(expected);
    expect(sockets).toEqual([]);
  });

  it("because it was closed, or opened again, while its ticket was on the way", async () => {
    const viewer = start();
    const first = viewer.open("a", page);
    viewer.closeAll();
    expect(await first).toEqual({ ok: false, error: "open failed" });
    // Both calls wait for a ticket at once, and the later one wins: the first reports failure and
    // only one socket is opened.
    const [second, third] = [viewer.open("a", page), viewer.open("a", page)];
    expect([(await second).ok, (await third).ok, sockets.length]).toEqual([false, true, 1]);
  });
});

it("hears only the current socket of a lease, and only what it knows", async () => {
  const viewer = start();
  await viewer.open("a", page);
  await viewer.open("a", page);
  expect(socket(0).closed).toEqual([[1000, "replaced"]]);
  socket(0).emit("message", frame(10, 10), true);
  socket(0).emit("close", 1006, Buffer.from(""));
  socket(0).emit("error", new Error("late"));
  // Picture, close and error from the replaced socket all go unheard; otherwise its late close
  // would make the page believe that the new connection had ended.
  expect(pushes).toEqual([]);
  for (const message of [
    { t: "state", owner: "human", epoch: 2 },
    { t: "state", owner: "root", epoch: 3 },
    { t: "rejected", why: "stale-epoch", epoch: 3 },
    { t: "rejected", why: "mood" },
    { t: "navigate" },
  ])
    socket().say(message);
  socket().emit("message", Buffer.from("{"), false);
  socket().emit("close", 4001, Buffer.from("replaced"));
  // Of seven events three reach the page. The unknown owner, the unknown reason, the unknown type
  // and the broken JSON are dropped without ending the connection.
  expect(pushes).toEqual([
    { leaseId: "a", owner: "human", epoch: 2 },
    { leaseId: "a", state: "rejected", why: "stale-epoch", epoch: 3 },
    { leaseId: "a", state: "closed", code: 4001, reason: "replaced" },
  ]);
  await viewer.open("a", page);
  isThere = false;
  socket().emit("open");
  expect(socket().closed).toHaveLength(1);
});

it("shows the newest of the pictures that come too fast", async () => {
  await start().open("a", page);
  // No time passes within the loop, so all 500 pictures fall into one interval.
  for (let ts = 1; ts <= 500; ts++) socket().emit("message", frame(10, 10, ts), true);
  await vi.advanceTimersByTimeAsync(40);
  // The first goes out at once; of the other 499 only the last is kept and sent when the interval
  // ends.
  expect(pushes).toMatchObject([{ ts: 1 }, { ts: 500 }]);
  await vi.advanceTimersByTimeAsync(200);
  // Whatever the time of day does.
  vi.setSystemTime(0);
  // The oversized picture must not use up the turn: the good one right after it is still pushed
  // without a wait, as the third.
  socket().emit("message", frame(9000, 9000), true);
  socket().emit("message", frame(10, 10, 501), true);
  expect(pushes).toHaveLength(3);
});

it.each<[string, Buffer, boolean]>([
  ["the largest picture", frame(1920, 1200), true],
  ["one too wide", frame(1921, 1200), false],
  ["one too high", frame(1920, 1201), false],
  ["one without a width", frame(0, 10), false],
  ["one that ends within its size", frame(10, 10).subarray(0, 21), false],
  ["no picture at all", Buffer.from("12345678<html><body></body></html>"), false],
  ["one too heavy", Buffer.concat([frame(10, 10), Buffer.alloc(1_500_000)]), false],
])("takes or refuses %s", (_what, message, isTaken) => {
  expect(parseFrame(message) !== null).toBe(isTaken);
  // For a refused message the fallback makes this hold trivially. For one that is taken it shows
  // that exactly the eight bytes of the time stamp were cut off.
  expect(parseFrame(message)?.jpeg.length ?? message.length - 8).toBe(message.length - 8);
});

it("passes input on only while the person holds control, with that epoch, and not in floods", async () => {
  const viewer = start();
  // Every field that gets corrected is off on purpose: 10.6 is rounded to 11, 99999 is clamped to
  // 4096, and the right button becomes the left.
  const press = (epoch: number) =>
    viewer.input("a", { t: "mouse", type: "mousePressed", x: 10.6, y: 99_999, button: "right", epoch });
  expect(press(4)).toEqual({ ok: false, error: "not connected" });
  await viewer.open("a", page);
  // A connection alone grants nothing: until the socket has named an owner, input is refused.
  expect(press(4)).toEqual({ ok: false, error: "control not granted" });
  socket().say({ t: "hello", owner: "agent", epoch: 3 });
  expect(press(3)).toEqual({ ok: false, error: "control not granted" });
  socket().say({ t: "state", owner: "human", epoch: 4 });
  expect(press(3)).toEqual({ ok: false, error: "stale epoch" });
  expect(socket().sent).toEqual([]);
  expect(press(4)).toEqual({ ok: true });
  expect(socket().sent).toEqual([
    { t: "mouse", type: "mousePressed", x: 11, y: 4096, button: "left", clickCount: 1, epoch: 4 },
  ]);
  // Together with the press above this makes 90 without any time passing, and the next one is over
  // the limit.
  for (let turn = 0; turn < 89; turn++) press(4);
  expect(press(4)).toEqual({ ok: false, error: "rate limited" });
  // Setting the clock back first means that a window measured by the time of day would see a
  // negative span, 1001 against 1000000, and stay shut.
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(1001);
  expect(press(4)).toEqual({ ok: true });
});

// An unknown field such as `url` is left out, and 99 for the modifiers becomes 15. A wheel message
// may lack `dx`, which counts as 0, but not `dy`, and a `dx` that is no number spoils the whole
// message.
it.each<[unknown, object | null]>([
  [
    {
      t: "key",
      type: "char",
      key: "k".repeat(50),
      code: "KeyA",
      text: "t".repeat(12),
      modifiers: 99,
      epoch: 2,
      url: "x",
    },
    { t: "key", type: "char", key: "k".repeat(32), code: "KeyA", text: "t".repeat(8), modifiers: 15, epoch: 2 },
  ],
  [
    { t: "wheel", x: 1, y: 2, dy: -9999, epoch: 1 },
    { t: "wheel", x: 1, y: 2, dx: 0, dy: -3000, epoch: 1 },
  ],
  [{ t: "wheel", x: 1, y: 2, epoch: 1 }, null],
  [{ t: "wheel", x: 1, y: 2, dy: 1, dx: "far", epoch: 1 }, null],
  [{ t: "mouse", type: "evil", x: 1, y: 1, epoch: 1 }, null],
  [{ t: "mouse", type: "mouseMoved", x: 1, y: 1 }, null],
  [{ t: "navigate", url: "https://a.example", epoch: 1 }, null],
  [null, null],
])("builds %j anew as %j", (given, expected) => {
  expect(normalizeInput(given)).toEqual(expected);
});
