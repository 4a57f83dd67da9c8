/*
 * Checks when a waiting approval is told through the host, against a fake engine and a fake host.
 * loadPage imports the watcher afresh; the tests then change `waiting`, push host events or move
 * the clock, and told() lists what the host was asked to show. look() waits for one more request,
 * so that a test can also prove that nothing new was told.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { held, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// Set before loadPage imports the program, so that its requests go to the fake engine.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
afterAll(engine.stop);

const notifyApprovalGate = vi.fn(async () => ({ ok: true }) as const);
const told = () => notifyApprovalGate.mock.calls.flat();
let waiting: { id: string; tool_name: string; message?: string; channel_slug?: string }[] = [];
let inSight = "";
let host: ReturnType<typeof installFakeHost>;

/** A page just loaded: it knows only what is kept for its user. */
async function loadPage() {
  // Fresh modules lose what they held in variables, while localStorage stays: a second load within
  // a test finds what the first one stored.
  vi.resetModules();
  const { setUserToken } = await import("@core");
  setUserToken("token");
  const { announceWaitingApprovals } = await import("./announce-waiting-approvals");
  const stop = announceWaitingApprovals((slug) => slug === inSight);
  onTestFinished(stop);
  return stop;
}

const changed = (id: string) =>
  host.push("onChannelEvent", { slug: "lab", type: "work_object.invalidate", entity_type: "approval", id, version: 1 });

beforeEach(() => {
  // setImmediate is left real, because look() needs it to let the engine's answer through while
  // the timeouts stand still.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  localStorage.clear();
  notifyApprovalGate.mockClear();
  host = installFakeHost({ notifyApprovalGate });
  waiting = [];
  // A function, so that an answer carries the approvals that wait at the moment of the request.
  engine.answer(() => ({ json: { asks: [], approvals: waiting } }));
});

/** Until the engine has been asked once more and its answer is read. */
async function look(begin: () => unknown) {
  // Counted before begin runs, since the request may already go out while that is awaited.
  const before = engine.requests.length;
  await begin();
  await vi.waitFor(() => expect(engine.requests.length).toBeGreaterThan(before));
  await new Promise((done) => setImmediate(() => setImmediate(done)));
}
const later = (ms: number) => () => vi.advanceTimersByTimeAsync(ms);

it("tells of an approval as soon as the engine does, and once, also after the page is loaded anew", async () => {
  const stop = await loadPage();
  waiting = [{ id: "apr_1", tool_name: "send_sms", message: "Text 14 growers" }];
  changed("apr_1");
  await vi.waitFor(() =>
    expect(told()).toEqual([{ approvalId: "apr_1", toolName: "send_sms", message: "Text 14 growers" }]),
  );
  expect(engine.requests.map(({ path }) => path)).toEqual(["/api/user/pending?own=1"]);
  await look(() => changed("apr_1"));
  stop();
  await loadPage();
  // A new watcher looks for the first time after 2000 ms. The approval still waits then, yet the
  // count stays at one.
  await look(later(2000));
  expect(told()).toHaveLength(1);
});

it.each([
  ["before the page was there", later(2000)],
  [
    "while the line was broken",
    () => {
      host.push("onConnectionChange", { slug: "lab", connected: false });
      host.push("onConnectionChange", { slug: "lab", connected: true });
    },
  ],
])("tells of an approval that came %s", async (_, begin) => {
  await loadPage();
  waiting = [{ id: "apr_1", tool_name: "send_sms" }];
  await begin();
  await vi.waitFor(() => expect(told()).toMatchObject([{ approvalId: "apr_1" }]));
});

it("leaves it to a channel that is in sight to tell of its own", async () => {
  await loadPage();
  inSight = "lab";
  waiting = ["lab", "office"].map((slug) => ({ id: `apr_${slug}`, tool_name: "send_sms", channel_slug: slug }));
  changed("apr_lab");
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  // Once the channel is out of sight its approval still isn't told: the first look has noted it as
  // announced.
  inSight = "";
  await look(() => changed("apr_lab"));
  expect(told()).toMatchObject([{ approvalId: "apr_office" }]);
});

it("tells of the next one when the host shows it again, unless it is decided by then", async () => {
  await loadPage();
  waiting = ["apr_1", "apr_2", "apr_3"].map((id) => ({ id, tool_name: "send_sms" }));
  changed("apr_3");
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  // apr_2 is decided before its turn comes, so the next look finds apr_1, already told, and apr_3.
  waiting = waiting.filter(({ id }) => id !== "apr_2");
  await vi.advanceTimersByTimeAsync(3000);
  expect(told()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(600);
  await vi.waitFor(() => expect(told()).toMatchObject([{ approvalId: "apr_1" }, { approvalId: "apr_3" }]));
});

it.each([
  ["is decided", () => changed("apr_1")],
  ["is no longer its user's to see", async () => (await import("@core")).clearUserAuth()],
])("tells nothing of an approval that %s while the answer is on its way", async (_, happen) => {
  await loadPage();
  const { until, release } = held();
  // The first request gets the approval, but held back until release; later ones find nothing
  // waiting. What happens in between moves the watcher's counter on, so the held answer must be
  // dropped.
  engine.answer(() => ({
    json: { asks: [], approvals: engine.requests.length > 1 ? [] : [{ id: "apr_1", tool_name: "send_sms" }] },
    after: until,
  }));
  await look(() => changed("apr_1"));
  await happen();
  release();
  await vi.advanceTimersByTimeAsync(100);
  await new Promise((done) => setImmediate(() => setImmediate(done)));
  // Ten more seconds would bring out a message that was merely delayed.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told()).toEqual([]);
});
