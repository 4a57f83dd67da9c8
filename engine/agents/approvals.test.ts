/*
 * Tests approvals from outside, through a sample engine, its routes and its sockets. They cover
 * speed among many decided calls, what agents say when a call is denied or runs out across a
 * restart, a changed time of day, and who sees whose calls. Where a restart matters, a second
 * engine is opened on the same data folder after the first has closed.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Frame } from "../channels/channel-hub";
import { Store } from "../core/store";
import { expireApprovals, openSample, signIn, type TestClient, temporaryFolder } from "../test-client";

test("what waits for a decision is found at once among years of decided calls", async () => {
  const dataDir = temporaryFolder();
  // The sample has to be there first, since the rows below are copies of an approval that it
  // holds.
  await (await openSample({ dataDir })).close();
  const store = new Store(join(dataDir, "engine.db"));
  // Counts from 1 to 20,000 and pairs each number with one approval of the sample, picked once.
  // Each copy gets its own id and run, but all are approved and lie in the firmware channel, right
  // beside the one that still waits there.
  store.run(
    `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 20000),
       known AS MATERIALIZED (SELECT * FROM records WHERE kind = 'approval' LIMIT 1)
     INSERT INTO records (kind, id, scope, position, data)
     SELECT kind, 'apr_' || i, 'ch_firmware', '2020', json_set(data, '$.channel_id', 'ch_firmware', '$.id', 'apr_' || i, '$.status', 'approved', '$.trace_id', 'run_' || i) FROM numbers, known`,
  );
  store.close();
  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  // Whoever had the engine go through all of them each time would be turned down as too busy.
  for (let look = 0; look < 200; look++) {
    // The counts also show that none of the 20,000 approved copies passes for a waiting call.
    const approvals = await jonas.pendingApprovals();
    expect(approvals).toHaveLength(3);
    expect((await jonas.get("/api/user/pending?channel_id=ch_firmware")).body.approvals).toHaveLength(1);
  }
});

test.each(["expired", "denied"])(
  "an agent whose call is %s after a restart says so wherever it had asked",
  async (way) => {
    const dataDir = temporaryFolder();
    const before = await openSample({ dataDir });
    const jonas = await signIn(before, "Jonas");
    const wish = "tell the growers";
    const socket = await jonas.socket("frost-alerts");
    socket.send({ type: "message", content: `@dispatch ${wish}` });
    await socket.next("approval_pending");
    // This id becomes the `parentId` of the next message, so the same wish is made once in the
    // channel and once in a thread.
    const { id: parentId } = (await jonas.get("/api/channels/frost-alerts/messages?limit=1")).body.messages[0];
    socket.send({ type: "message", content: `@dispatch ${wish}`, parentId });
    await socket.next("approval_pending");
    // Followed only until leave is asked for, as nobody decides the call in this part of the test.
    await jonas.chat("dispatch", wish, { until: ({ output }) => Object(output).approval_required === true });
    const task = (await jonas.post("/api/crewline/tasks", { title: "Warn them" })).body.data;
    await jonas.post(`/api/crewline/comments/task/${task.id}`, { content: `@[agent:agt_dispatch|Dispatch] ${wish}` });
    // Counts only calls whose arguments have a `sender`, so that other waiting calls of the sample
    // don't change the numbers.
    const pending = async (client: TestClient) =>
      (await client.get("/api/admin/approvals?status=pending&limit=50")).body.approvals.filter(
        ({ tool_args }: { tool_args: { sender?: string } }) => tool_args.sender,
      );
    // The sample has one of its own, from which nobody has heard yet.
    await expect.poll(async () => (await pending(jonas)).length).toBe(5);
    // After this no live run is left to take the outcome, so the next engine has to work from what
    // is stored.
    await before.close();

    if (way === "expired") {
      expireApprovals(dataDir);
    }
    const client = await signIn(await openSample({ dataDir }), "Jonas");
    // The replies aren't checked, because in the expired case a call may have ended between the
    // listing and this request.
    for (const { id } of await pending(client)) await client.post(`/api/admin/approvals/${id}/reject`);
    // Splitting gives one piece more than there are matches: two matches make three pieces, and 3
    // - 1 = 2. Searching the JSON text finds the words however deep they lie.
    const wordsIn = async (path: string, list: string) =>
      JSON.stringify((await client.get(path)).body[list]).split("I did not run `send_sms`: nobody allowed it").length -
      1;
    const [{ id: chat }] = (await client.get("/api/conversations/agent/dispatch")).body.conversations;
    await expect.poll(() => wordsIn("/api/channels/frost-alerts/messages?limit=5", "messages")).toBe(2);
    await expect.poll(() => wordsIn(`/api/channels/frost-alerts/messages?parentId=${parentId}`, "messages")).toBe(1);
    await expect.poll(() => wordsIn(`/api/conversations/${chat}/messages`, "messages")).toBe(2);
    await expect.poll(() => wordsIn(`/api/crewline/comments/task/${task.id}`, "data")).toBe(1);
  },
);

test("people have the whole time to give leave, also when the time of day is set forward meanwhile", async () => {
  onTestFinished(() => void vi.useRealTimers());
  const jonas = await signIn(await openSample(), "Jonas");
  const [alerts, firmware] = [await jonas.socket("frost-alerts"), await jonas.socket("firmware")];
  alerts.send({ type: "message", content: "@dispatch tell the growers" });
  firmware.send({ type: "message", content: "@solder run the tests" });
  // Both requests must exist before the clock jumps, as they are what the jump must not harm.
  const { approvalId } = await alerts.next("approval_pending");
  await firmware.next("claude_permission_request");
  const { id } = (await jonas.get("/api/channels/firmware")).body.channel;
  // Only `Date` is faked, so timers go on as usual. Two hours is more than the 60 minutes a call
  // gets by default: without `putOff` it would be overdue.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 2 * 60 * 60_000 });
  const { permissions } = (await jonas.get(`/api/user/pending?channel_id=${id}`)).body;
  // Measured by the time of day, the wait would be over 7,200,000 ms.
  expect(permissions[0].waitedMs).toBeLessThan(60_000);
  expect((await jonas.approve(approvalId)).status).toBe(200);
});

test("people learn what their own wishes need leave for, and nobody else does", async () => {
  const engine = await openSample();
  const [ines, tomasz] = [await signIn(engine, "Ines"), await signIn(engine, "Tomasz")];
  const own = async (client: TestClient) => (await client.get("/api/user/pending?own=1")).body.approvals;
  const socket = await ines.socket("office");
  const asked = ({ output }: Frame) => Object(output).approval_required === true;
  await ines.chat("dispatch", "tell the growers", { until: asked });
  // The socket is in another channel and still hears of the call, because this event goes to the
  // people concerned.
  const { id } = await socket.next("work_object.invalidate");
  // Fails on null, which `request` stores for a tool that doesn't describe its calls.
  const message = expect.stringMatching(/\w/);
  // Relies on the oldest coming first: the sample's call, then the one just made.
  const [inChannel, inChat] = await own(ines);
  expect(inChannel).toMatchObject({ channel_slug: "frost-alerts", tool_name: "send_sms", message });
  expect(inChat).toMatchObject({ id, tool_name: "send_sms", message });
  // An array must match in length too, so this also proves that nothing of Ines's is in the list.
  expect(await own(tomasz)).toMatchObject([{ channel_slug: "firmware", tool_name: "deploy_firmware", message }]);
});
