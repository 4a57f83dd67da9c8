/*
 * Follows traces on a local event server under a test clock and checks which events reach the
 * windows and how many connections were made. Most tests open a trace, then send, cut or refuse on
 * the server side and let time pass. The streams get their token and address before each test; the
 * last one also uses a set without them.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { TestClock } from "../test-clock";
import { startEventServer } from "../test-event-server";
import { createExecutionStreams } from "./exec-stream";

let server: Awaited<ReturnType<typeof startEventServer>>;
let desk: TestDesktop;
let window: TestWindow;
let clock: TestClock;
let streams: ReturnType<typeof createExecutionStreams>;

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  desk = new TestDesktop();
  window = desk.open();
  server = await startEventServer();
  clock = new TestClock();
  streams = createExecutionStreams(clock);
  streams.initExecutionStreams("jwt", server.url);
});
afterEach(async () => {
  streams.closeAllStreams();
  await server.stop();
  desk.close();
  vi.restoreAllMocks();
});

/**
 * A push on another channel shows up as that channel's name, so it cannot pass unnoticed in the
 * comparisons.
 */
const events = () => window.pushes.map(([channel, event]) => (channel === "qor:execution-event" ? event : channel));
/**
 * The slash in the default id shows that ids are encoded: the path has `t%2F1`.
 */
const open = async (traceId = "t/1") => {
  expect(streams.openTraceStream(traceId)).toEqual({ ok: true });
  await clock.pass(0);
};

it("follows a trace for all windows until its last event", async () => {
  const popover = desk.open({ kind: "popover" });
  await open();
  await open();
  expect(server.reads).toMatchObject([{ path: "/api/executions/t%2F1/stream", authorization: "Bearer jwt" }]);
  const { event, write } = server.latest();
  event({ type: "step", n: 1 });
  // One write with five things in it: a frame of which only the first `data:` line counts, a
  // comment, empty data, broken JSON, and the first two letters of the next frame. Only the first
  // yields an event.
  write('event: x\ndata: {"type":"step","n":2}\ndata: {"n":3}\n\n: only a comment\n\ndata:\n\ndata: {no\n\nda');
  await clock.pass(0);
  write('ta: {"type":"step","text":"caf');
  await clock.pass(0);
  // The frame is complete only now, after three writes; until the blank line its text waits in the
  // reader's buffer.
  write('é"}\n\n');
  event({ type: "execution_complete" });
  // Sent after the last event and therefore not pushed: reading has stopped.
  event({ type: "step", n: "after the end" });
  await clock.pass(0);
  expect(events()).toEqual([
    { traceId: "t/1", type: "step", n: 1 },
    { traceId: "t/1", type: "step", n: 2 },
    { traceId: "t/1", type: "step", text: "café" },
    { traceId: "t/1", type: "execution_complete" },
  ]);
  expect(popover.pushes).toEqual(window.pushes);
  await clock.pass(60_000);
  expect([server.reads.length, server.latest().isClosed]).toEqual([1, true]);
});

it("returns at once, with the token of that moment, when the engine asks for a new connection", async () => {
  await open();
  // The open connection keeps "jwt"; the new token is first used when the engine asks for a
  // reconnect.
  streams.initExecutionStreams("renewed", server.url);
  server.latest().event({ type: "heartbeat", reconnect: true });
  await clock.pass(250);
  // The request to reconnect is passed on to the pages here, unlike in the approvals stream.
  expect(events()).toEqual([{ traceId: "t/1", type: "heartbeat", reconnect: true }]);
  expect(server.reads.map(({ authorization }) => authorization)).toEqual(["Bearer jwt", "Bearer renewed"]);
});

it("tries a busy engine nine times before it tells the pages", async () => {
  server.status = () => 429;
  await open();
  await clock.pass(10 * 60_000);
  // One attempt and eight retries. The pages hear nothing of the failures in between, only the
  // final error.
  expect(server.reads).toHaveLength(9);
  const data = { error: "HTTP 429", status: 429 };
  expect(events()).toEqual([{ traceId: "t/1", type: "execution_error", trace_id: "t/1", data }]);
});

it("counts failures anew after each sign of life", async () => {
  await open();
  // Twelve cuts are more than the eight retries allowed in a row, but data on each new connection
  // sets the count back to 0. Reads come to 1 + 12 = 13.
  for (let cut = 0; cut < 12; cut++) {
    server.latest().cut();
    await clock.pass(1000);
  }
  expect([server.reads.length, events()]).toEqual([13, []]);
});

it("reports a refusal once and leaves it there", async () => {
  // Only 429 and 503 are tried again; any other error status ends the stream at once.
  server.status = () => 404;
  await open();
  await clock.pass(60_000);
  expect(server.reads).toHaveLength(1);
  expect(events()).toMatchObject([{ type: "execution_error", data: { error: "HTTP 404" } }]);
});

it("ends with its page and with the session, also while it waits to return", async () => {
  await open("open");
  await open("waiting");
  // Cuts "waiting", which was opened last, so that it is between two attempts when it is closed.
  // Its timer must go too, or a third read would appear.
  server.latest().cut();
  await clock.pass(0);
  streams.closeTraceStream("waiting");
  streams.closeAllStreams();
  await clock.pass(60_000);
  expect(server.reads.map(({ isClosed }) => isClosed)).toEqual([true, true]);
  expect(events()).toEqual([]);
});

it("refuses what it cannot follow", () => {
  expect([undefined, "", 7].map((id) => streams.openTraceStream(id))).toEqual(
    Array(3).fill({ ok: false, error: "invalid traceId" }),
  );
  // A set that was never given an address refuses even a valid id.
  expect(createExecutionStreams().openTraceStream("t")).toEqual({ ok: false, error: "not initialized" });
});
