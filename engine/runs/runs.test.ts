/*
 * Drives whole runs through the HTTP and socket routes and checks what different people see of
 * them. Each test opens an engine of its own and signs people in, then either sets an agent off by
 * a channel message or a chat, or opens runs that the sample already holds. The id of a fresh run
 * comes from its approval or from the newest entry of the admin list. Some streams are started
 * without `await`, because they end only after a later step of the same test.
 */
import { expect, test } from "vitest";
import type { AgentMind } from "../agents/agent-mind";
import type { Frame } from "../channels/channel-hub";
import { openEngine, openSample, signIn, type TestClient, userMessage } from "../test-client";

/**
 * Without `until` the promise settles when the stream itself closes, so awaiting it also serves to
 * wait for the end of a run.
 */
const watch = (client: TestClient, id: string, until?: (event: Frame) => boolean) =>
  client.events(`/api/executions/${id}/stream`, {}, until);

test("a run's stream begins with all steps so far, goes on live and says how it ended", async () => {
  const engine = await openSample({ agentSpeed: 20 });
  const jonas = await signIn(engine, "Jonas");
  const socket = await jonas.socket("firmware");
  socket.send({ type: "message", content: "@solder install 4.2.2" });
  const { approvalId } = await socket.next("approval_pending");
  const { trace_id: id } = (await jonas.get(`/api/admin/approvals/${approvalId}`)).body.approval;

  // The run waits for the approval here, so both steps exist already and come from the replay.
  // Reading stops at step 2, as this stream would otherwise stay open.
  const early = await watch(jonas, id, ({ data }) => Object(data).step_number === 2);
  expect(early.events.map(({ data }) => Object(data).step_number)).toEqual([1, 2]);
  // Not awaited yet: the run cannot end before the approval on the next line, so an `await` here
  // would wait for good.
  const live = watch(jonas, id);
  await jonas.approve(approvalId);
  const { events } = await live;
  expect(events.at(-1)).toMatchObject({ type: "execution_complete", data: { status: "completed", total_steps: 2 } });
  // A step is sent again whenever it changes. Keyed by its id, the later status overwrites the
  // earlier one, so a step seen first as open and then as "success" leaves one entry. The slice
  // drops the closing event, which is no step.
  const last = new Map(events.slice(0, -1).map(({ data }) => [Object(data).step_id, Object(data).status]));
  expect([...last.values()]).toEqual(["success", "success"]);
  // Watching a run that is already over must still give the closing event and end, not wait for
  // changes that will not come.
  expect((await watch(jonas, id)).events.at(-1)?.type).toBe("execution_complete");

  const { run } = (await jonas.get(`/api/user/runs/${id}`)).body;
  expect(run.plan.map(({ status }: { status: string }) => status)).toEqual(["done", "done", "done"]);
  expect(run).toMatchObject({ status: "completed", phases: [{ phase: "editing" }, { phase: "waiting" }] });
});

test("a run opens only to its person, to those who can read its channel, and to administrators", async () => {
  const engine = await openSample();
  const [jonas, ines, maximiliane] = [
    await signIn(engine, "Jonas"),
    await signIn(engine, "Ines"),
    await signIn(engine, "Maximiliane"),
  ];
  const own = "trc_7Hq2mVx09Kd4";
  const status = async (client: TestClient, path: string) => (await client.get(path)).status;
  // The refusal is 404 and not 403, so it does not tell that the run exists. The stream and the
  // artifact have to keep the same rule as the run itself.
  for (const path of [`/api/user/runs/${own}`, `/api/executions/${own}/stream`, "/api/artifacts/art_station_31"])
    expect([await status(ines, path), await status(maximiliane, path)]).toEqual([404, 200]);
  // This run answered in a channel, so whoever can read that channel may open it, even without
  // having started it.
  expect(await status(ines, "/api/user/runs/trc_sample_night")).toBe(200);
  expect(await status(ines, "/api/admin/executions")).toBe(403);

  const { run } = (await jonas.get(`/api/user/runs/${own}`)).body;
  expect(run.done_check).toMatchObject({ verdict: "would_block", summary: { met: 2, unmet: 1, pending: 1 } });
  // The first of the three artifacts has been replaced and names its successor; null marks those
  // that still stand.
  expect(run.artifacts.map(({ superseded_by }: { superseded_by: string | null }) => superseded_by)).toEqual([
    "art_offsets_v8",
    null,
    null,
  ]);
});

test("a run stands still while a person has control, and its next change needs a word after the hand-back", async () => {
  const engine = await openSample({ agentSpeed: 200 });
  const [jonas, ines, boss] = [
    await signIn(engine, "Jonas"),
    await signIn(engine, "Ines"),
    await signIn(engine, "Maximiliane"),
  ];
  const socket = await jonas.socket("firmware");
  socket.send({ type: "message", content: "@solder install 4.2.2" });
  const { approvalId } = await socket.next("approval_pending");
  // Called twice below: refused while a person has control, accepted after the hand-back.
  const approve = () => boss.approve(approvalId);
  const { trace_id: id } = (await boss.get(`/api/admin/approvals/${approvalId}`)).body.approval;
  const path = `/api/user/runs/${id}/control`;

  // Reading and steering are separate rights. This person gets the control state of the run, yet
  // taking it is answered as if there were no such run.
  expect((await ines.get(path)).body.control.can_control).toBe(false);
  expect((await ines.post(`${path}/take`)).status).toBe(404);
  const { control } = (await jonas.post(`${path}/take`)).body;
  expect(control).toMatchObject({ status: "human_control", held_by_caller: true });
  // Being an administrator does not override a holder. The first take raised the epoch to 1, and
  // the conflict shows it.
  expect((await boss.post(`${path}/take`)).body).toMatchObject({ code: "control_conflict", control: { epoch: 1 } });
  expect((await approve()).body.code).toBe("run_paused");
  // The epoch must be the current one: 0 is from before the take, so a release that carries it is
  // refused and control stays where it is.
  expect((await jonas.post(`${path}/release`, { epoch: 0 })).body.code).toBe("invalid_epoch");
  // Releasing does not set the agent going at once. The run rests in "handback_pending" until the
  // approval below, and that makes it "agent_active" again.
  expect((await jonas.post(`${path}/release`, control)).body.control.status).toBe("handback_pending");
  expect((await approve()).status).toBe(200);
  expect((await jonas.get(path)).body.control.status).toBe("agent_active");
  await watch(jonas, id);
  expect((await jonas.post(`${path}/take`)).body.code).toBe("run_not_active");
  // Frames report the refusal as a `state` in the body, not as an error code. The check for an
  // ended run comes first there, before the one for a browser step.
  expect((await jonas.post(`/api/user/runs/${id}/frames`)).body.state).toBe("run_not_active");
});

test("who was taken out of a private channel learns and steers nothing more of what they began there", async () => {
  const engine = await openEngine({ isEmpty: false });
  const [ada, cy] = [await signIn(engine, "Ada"), await signIn(engine, "Cy")];
  const { agents } = (await ada.get("/api/user/agents")).body;
  const porter = agents.find(({ slug }: { slug: string }) => slug === "porter");
  // The agent has to be in the private channel before it can be mentioned and answer there.
  await ada.post("/api/channels/vault/members", { memberId: porter.id, memberType: "agent" });
  const [others, own] = [await ada.socket("vault"), await cy.socket("vault")];
  own.send({ type: "message", content: "@porter order 40 probes" });
  const { requestId } = await others.next("ask_user");
  const [{ id }] = (await ada.get("/api/admin/executions?limit=1")).body.executions;
  // Opened while the person may still read the channel, so that the removal has to cut off a
  // stream that is already running.
  const live = watch(cy, id);
  // Control is taken before the removal on purpose: if it stayed with somebody who is gone, the
  // agent would never reach the approval awaited below.
  await cy.post(`/api/user/runs/${id}/control/take`);

  const { user } = (await cy.get("/api/auth/me")).body;
  await ada.send("DELETE", `/api/channels/vault/members/${user.id}`);
  // Sent only after the removal. The value is a marker that must not turn up in the events of the
  // old stream.
  others.send({ type: "ask_user_response", requestId, value: "Brennecke Feinblech" });
  // The agent would stand still for the person who is gone.
  const { approvalId } = await others.next("approval_pending");
  const { events } = await live;
  // The stream is closed with a heartbeat and not with "execution_complete", for the run itself
  // goes on.
  expect(events.at(-1)).toMatchObject({ type: "heartbeat", reconnect: true });
  expect(JSON.stringify(events)).not.toContain("Brennecke");
  // Having started the run does not help: for a run in a channel, `mayRead` also asks whether the
  // person still sees that channel.
  for (const path of [`/api/user/runs/${id}`, `/api/executions/${id}/stream`, `/api/user/runs/${id}/control`])
    expect((await cy.get(path)).status).toBe(404);
  expect((await cy.post("/api/me/saved-items", { kind: "approval", ref: { approvalId } })).status).toBe(404);
  expect((await cy.get("/api/user/agents/porter/duty-report")).body.report.items).toEqual([]);
});

test("control goes back to an agent whose holder has not looked at it for hours", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const isAsking = ({ type }: Frame) => type === "tool-output-available";
  await jonas.chat("porter", "order 40 probes", { until: isAsking });
  const [{ id }] = (await jonas.get("/api/admin/executions?limit=1")).body.executions;
  const path = `/api/user/runs/${id}/control`;
  await jonas.post(`${path}/take`);
  const hour = 60 * 60_000;
  // Each look at the control starts the waiting anew. After both rounds 3 hours have passed since
  // the take, more than the 2.5 hours that end it below, yet control holds because no gap was
  // longer than 1.5.
  for (const passed of [1.5 * hour, 1.5 * hour]) {
    await engine.passTime(passed);
    expect((await jonas.get(path)).body.control.status).toBe("human_control");
  }
  await engine.passTime(2.5 * hour);
  expect((await jonas.get(path)).body.control.status).toBe("handback_pending");
});

test("a stopped run says later how its pending call ended", async () => {
  const engine = await openSample({ agentSpeed: 5 });
  const jonas = await signIn(engine, "Jonas");
  const isCall = ({ type }: Frame) => type === "tool-input-available";
  // Reading stops as soon as the call is announced, so the stop below meets a call that has no
  // result yet.
  await jonas.chat("almanac", { id: "page", messages: [userMessage("slow", "take your time")] }, { until: isCall });
  await jonas.post("/api/chat/almanac/stop", { messageId: "slow" });
  const effects = async () => {
    const [{ id }] = (await jonas.get("/api/admin/executions?limit=1")).body.executions;
    return (await jonas.get(`/api/user/runs/${id}`)).body.run.effects;
  };
  // The stop leaves open whether the call took effect. Its real outcome arrives later as a
  // settlement, hence the polling for both.
  await expect.poll(async () => (await effects()).state).toBe("outcome_unknown");
  await expect.poll(async () => (await effects()).settlements).toMatchObject([{ outcome: "success" }]);
});

test("how much of one run can be under way, and how many streams tell one person of it, has a limit", async () => {
  const outcomes: unknown[] = [];
  const text = { message: "Frost tonight.", recipients: ["all growers"] };
  const mind: AgentMind = {
    async answer(_, stage) {
      // One call more than may be under way in a run: 100 stay pending and the last is turned away
      // with a text as its result.
      const calls = Array.from({ length: 101 }, () => stage.callTool("send_sms", text));
      // Only results that arrive are collected. Calls that the later stop rejects are swallowed,
      // so they do not surface as unhandled rejections.
      for (const call of calls) void call.then(({ result }) => outcomes.push(result)).catch(() => {});
      // Keeps the answer going until every call is settled, so the run is still under way while
      // the streams are counted.
      await Promise.allSettled(calls);
    },
  };
  const engine = await openSample({ mind });
  const jonas = await signIn(engine, "Jonas");
  void jonas.chat("dispatch", { id: "page", messages: [userMessage("many", "Tell everybody")] }).catch(() => {});
  await expect.poll(() => outcomes).toEqual(["That was a lot at once. Try again in a moment."]);

  const [{ id }] = (await jonas.get("/api/admin/executions?limit=1")).body.executions;
  const streams = Array.from({ length: 10 }, () => watch(jonas, id));
  // Polled because the ten streams may not all be open yet. An attempt that gets in too early
  // closes at its first event and so does not keep a place.
  await expect.poll(async () => (await watch(jonas, id, () => true)).status).toBe(429);
  await jonas.post("/api/chat/dispatch/stop", { messageId: "many" });
  for (const { events } of await Promise.all(streams)) expect(events.at(-1)?.type).toBe("execution_complete");
  // The ended streams have given their places back, so the same person can watch again.
  expect((await watch(jonas, id)).status).toBe(200);
});
