/*
 * Drives the approvals stream against a local event server and a test clock, and compares what a
 * window is pushed with what the server was asked. Each test sets the server's status or sends
 * events, lets the clock pass so that waiting retries run, and then checks both sides. Server,
 * window, clock and stream are made anew for each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { registerSecret } from "../egress/egress-guard";
import { TestClock } from "../test-clock";
import { startEventServer } from "../test-event-server";
import { createApprovalsStream } from "./approvals-stream";

const token = "the-admin-token";

let server: Awaited<ReturnType<typeof startEventServer>>;
let desk: TestDesktop;
let window: TestWindow;
let clock: TestClock;
let approvals: ReturnType<typeof createApprovalsStream>;

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // The `a3` event below depends on this: there the token stands inside a longer string, under a
  // field name that does not give it away.
  registerSecret("admin token", token);
  desk = new TestDesktop();
  window = desk.open();
  server = await startEventServer();
  clock = new TestClock();
  approvals = createApprovalsStream(clock);
});
afterEach(async () => {
  approvals.closeApprovalsStream();
  await server.stop();
  desk.close();
  vi.restoreAllMocks();
});

const events = () => window.pushes.map(([, event]) => event);
/**
 * Opening returns before the server has answered; passing no time lets the connection come about.
 */
const open = async (withToken = token) => {
  expect(approvals.openApprovalsStream(withToken, server.url)).toEqual({ ok: true });
  await clock.pass(0);
};
const resumed = { type: "approval_stream_resumed", data: {} };

it("brings the queue's events to the pages, but never the credential", async () => {
  await open();
  // A second open while the stream is being read makes no second request.
  await open();
  expect(server.reads).toMatchObject([
    { path: "/api/admin/approvals/stream", authorization: "Bearer the-admin-token" },
  ]);
  const { event } = server.latest();
  event({ type: "approval.created", data: { id: "a1" } });
  // This event is held back for a field name and the next one for a value. Neither ends the
  // stream, so the decision after them still arrives.
  event({ type: "approval.created", data: { id: "a2", admin_token: "x" } });
  event({ type: "approval.created", data: { id: "a3", resolved_call: `curl -H ${token}` } });
  event({ type: "approval.decided", data: { id: "a1" } });
  await clock.pass(0);
  expect(events()).toEqual([
    { type: "approval.created", data: { id: "a1" } },
    { type: "approval.decided", data: { id: "a1" } },
  ]);
});

it("tells the pages once that it is away, and once that it is back", async () => {
  // Two failed attempts, then 200 for the third. The second failure is not pushed, because the
  // pages have been told already.
  const statuses = [429, 503];
  server.status = () => statuses.shift() ?? 200;
  await open();
  await clock.pass(5000);
  expect(events()).toEqual([
    { type: "approval_error", data: { error: "HTTP 429", status: 429, retrying: true } },
    resumed,
  ]);
});

it("has the pages read the list again after a reconnect that the engine asked for", async () => {
  await open();
  // The heartbeat itself is not passed on; the pages see only `approval_stream_resumed`, with the
  // first data of the new connection.
  server.latest().event({ type: "heartbeat", reconnect: true });
  await clock.pass(250);
  expect([server.reads.length, events()]).toEqual([2, [resumed]]);
});

it("gives up after eight retries", async () => {
  server.status = () => 429;
  await open();
  await clock.pass(10 * 60_000);
  // One first attempt and eight retries make nine reads. The last error lacks `retrying`, which
  // tells the pages that no further attempt follows.
  expect(server.reads).toHaveLength(9);
  expect(events()).toEqual([
    { type: "approval_error", data: { error: "HTTP 429", status: 429, retrying: true } },
    { type: "approval_error", data: { error: "HTTP 429", status: 429 } },
  ]);
});

// The endings are functions because `server` and `approvals` exist only once `beforeEach` has run,
// after this table is built. An engine's own `approval_error` is pushed once, as an ordinary
// event, and its end adds no second one.
it.each<[string, () => void, object[]]>([
  ["a body that just ends", () => server.latest().end(), [{ type: "approval_error", data: { error: "stream ended" } }]],
  [
    "an error of the engine",
    () => server.latest().event({ type: "approval_error", data: { error: "no" } }),
    [{ type: "approval_error", data: { error: "no" } }],
  ],
  ["a close by the page", () => approvals.closeApprovalsStream(), []],
])("stays closed after %s", async (_, end, expected) => {
  await open();
  end();
  await clock.pass(60_000);
  expect([server.reads.length, events()]).toEqual([1, expected]);
});

it("takes a new token also while it waits to return", async () => {
  server.status = () => 503;
  await open();
  server.status = () => 200;
  // Opening now replaces the waiting retry, so the clock brings no third read and the old token is
  // not sent again.
  await open("another-token");
  await clock.pass(60_000);
  expect(server.reads.map(({ authorization }) => authorization)).toEqual([
    "Bearer the-admin-token",
    "Bearer another-token",
  ]);
});
