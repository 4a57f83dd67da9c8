/*
 * Drives missions from outside: the tests sign people in to a sample engine that runs in the same
 * process, post wishes over its HTTP API and poll until the agents have brought a mission to the
 * expected status. `begin` starts a mission and hands back functions bound to it, so the tests
 * read it afresh instead of trusting an earlier answer. Changes carry the revision last read, and
 * repeated requests are told apart by the keys that the client sends. Some tests close the engine,
 * let time pass or replace a method of the store or of `JSON`, so the order of their steps
 * matters.
 */
import { randomUUID } from "node:crypto";
import { expect, test, vi } from "vitest";
import type { AgentMind } from "../agents/agent-mind";
import { Store } from "../core/store";
import { openSample, signIn, type TestClient, temporaryFolder, wordsOf } from "../test-client";

/**
 * The wording of a criterion decides which way the agents go. This one leads to an approval,
 * `order` to a question and then to an approval, and `study` to proof without asking anybody.
 */
const sms = "The 14 growers were told";
const order = "Order forty probes";
const study = "Know which stations read too warm";

/**
 * Posts a mission into the person's own home conversation and returns what the tests need to
 * follow it. It doesn't check that this worked, so a test that expects a refusal can look at
 * `status` and `body` itself. `more` is spread last and can replace the goal or the criteria.
 */
async function begin(client: TestClient, criteria: string[], more: object = {}) {
  const { home } = (await client.post("/api/user/agents/ossen-orchestrator/home-conversation")).body;
  // No title is sent, so the mission takes the first sentence of its goal, which here is the whole
  // goal. The test of repeating missions finds its missions by that.
  const wish = {
    conversation_id: home.conversation_id,
    goal: "Have a quiet week",
    success_criteria: criteria,
    ...more,
  };
  // The key is put in after the body, so one wish can be sent again under the same key, as a
  // replay, or under another, as a new mission.
  const send = (key: string, body: object = wish) =>
    client.post("/api/user/missions", { ...body, client_request_id: key });
  const { status, body } = await send("new-1");
  // A refused wish has no `delegation`. The optional chaining lets `begin` still return the status
  // then, with a path that leads nowhere.
  const path = `/api/user/missions/${body.delegation?.cwl_mission_id}`;
  const read = async () => (await client.get(path)).body.mission;
  /** Reads until it stands so. */
  const until = async (status: string) => {
    // A failed expectation makes `waitFor` try again. The mission is read once more afterwards, so
    // what is returned may already be a step further than what matched.
    await vi.waitFor(async () => expect((await read()).status).toBe(status), { timeout: 20_000, interval: 20 });
    return read();
  };
  return { status, body, path, wish, send, read, until };
}

test("agents plan a mission, do its tasks and leave proof; its person completes it once", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { status, body, send, wish, until, path } = await begin(jonas, [study, "Write a letter about it"]);
  expect([status, body.mission.status]).toEqual([201, "planning"]);
  // The same key with the same wish answers 200 instead of 201 and names the first mission. The
  // same key with another goal is refused, rather than answered with a mission that was not asked
  // for.
  const again = await send("new-1");
  expect([again.status, again.body.delegation]).toEqual([200, { ...body.delegation, replay: true }]);
  expect((await send("new-1", { ...wish, goal: "Another" })).body.code).toBe("idempotency_key_reused");

  const ready = await until("ready");
  expect(ready.criteria.map(({ coverage }: { coverage: string }) => coverage)).toEqual(["met", "met"]);
  // The array must have exactly two entries, one task for each criterion, while the objects in it
  // are compared only in the fields given here.
  expect(ready.children).toMatchObject([
    { title: study, status: "done", latest_run_status: "completed", artifact_count: 1 },
    { status: "done" },
  ]);
  expect(ready.artifacts.items).toHaveLength(2);
  expect(ready.controls).toContain("complete");

  const end = { expected_revision: ready.revision, summary: "All is well.", client_event_id: "end-1" };
  // A mission begins at revision 1 and only counts up, so 0 is stale at any time. The refusal
  // carries the mission as it stands, which is where the current revision is read from.
  const stale = await jonas.post(`${path}/complete`, { ...end, expected_revision: 0, client_event_id: "end-0" });
  expect([stale.status, stale.body.code, stale.body.mission.revision]).toEqual([409, "stale_revision", ready.revision]);
  // The second request repeats the event id of the first and gets the same answer, although
  // `complete` by itself refuses a mission that has ended.
  const done = [await jonas.post(`${path}/complete`, end), await jonas.post(`${path}/complete`, end)];
  expect(done.map((answer) => [answer.status, answer.body.mission.status])).toEqual([
    [200, "completed"],
    [200, "completed"],
  ]);
  const late = await jonas.post(`${path}/constraints`, { text: "Be quick", client_event_id: "late" });
  expect(late.body.code).toBe("mission_terminal");
});

test("a decision counts once, whoever takes it and wherever; without leave nothing is proved", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { until, path } = await begin(jonas, [sms]);
  const [wait] = (await until("awaiting_approval")).pending_approvals;
  const resolve = (approve: boolean, card_id: string, action_ref = wait.action_ref) =>
    jonas.post(`${path}/waits/${wait.approval_id}/resolve`, { action_ref, card_id, approve });

  // An answer that names another action is refused without using up the wait: the two decisions
  // below still find it open.
  expect((await resolve(true, "old", "another")).body.code).toBe("action_ref_mismatch");
  // Opposite decisions from two cards are sent at once. One gets 200, the other 409 with the
  // moment of the decision that won.
  const both = await Promise.all([resolve(false, "chat"), resolve(true, "page")]);
  expect(both.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect(both.find(({ status }) => status === 409)?.body).toMatchObject({
    code: "already_resolved",
    winning_resolution: { at: expect.any(String) },
  });
  // `Promise.all` keeps the order of its calls, so the first entry belongs to the rejection
  // whichever answer came first. Pressing the winning card again must count as a duplicate, not as
  // a conflict.
  const isRejected = both[0]?.status === 200;
  expect((await (isRejected ? resolve(false, "chat") : resolve(true, "page"))).body.duplicate).toBe(true);
  // The checks above would hold for either winner. From here on the rejection must have won,
  // because the rest of the test needs a task that ended without proof.
  expect(isRejected).toBe(true);

  const ready = await until("ready");
  expect(ready.criteria[0].coverage).toBe("evidence_missing");
  const end = { expected_revision: ready.revision, summary: "Told by phone", client_event_id: "end" };
  // Missing proof is the one gap that a person can fill: `complete` drops it from the unmet
  // criteria as soon as `evidence` is not empty. So the same summary fails without evidence and
  // passes with a single sentence of it.
  const refused = await jonas.post(`${path}/complete`, end);
  expect(refused.body).toMatchObject({ code: "done_check_failed", unmet: [{ code: "VERIFICATION_EVIDENCE_MISSING" }] });
  const proved = await jonas.post(`${path}/complete`, {
    ...end,
    client_event_id: "end-2",
    evidence: ["I called them."],
  });
  expect(proved.body.mission).toMatchObject({ status: "completed", verification: { evidence_count: 1 } });
});

test("a question stands on the mission and on its task, and is answered in either by whom it is for", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { until, path } = await begin(ines, [order]);
  const mission = await until("awaiting_input");
  const [wait] = mission.pending_inputs;
  // The boards know the question by the id of the mission's wait, so both places show one question
  // and not two copies.
  const onTask = async () =>
    (await ines.get(`/api/crewline/questions/task/${mission.children[0].task_id}`)).body.data.find(
      ({ id }: { id: string }) => id === wait.wait_id,
    );
  expect(await onTask()).toMatchObject({ status: "pending", question: wait.question });
  // The boards take the label of an option, while the mission's own route takes its id.
  const answer = { answer: "", selectedOptions: [wait.options[0].label] };
  const onBoards = (client: TestClient) => client.post(`/api/crewline/questions/${wait.wait_id}/answer`, answer);
  const tomasz = await signIn(engine, "Tomasz");
  expect((await onBoards(tomasz)).status).toBe(403);
  // Its agent does what it says in the name of whoever began the mission.
  const change = async (client: TestClient, fields: object) =>
    (await client.put(`/api/crewline/tasks/${mission.children[0].task_id}`, fields)).status;
  // The calls run one after another, as each is awaited within the array. Somebody else may change
  // the priority, but not the words that the agent works from; the person who began the mission
  // may change those.
  expect([
    await change(tomasz, { title: "Tell all that we are closed" }),
    await change(tomasz, { description: "For good" }),
    await change(tomasz, { priority: "high" }),
    await change(ines, { description: "Today" }),
  ]).toEqual([403, 403, 200, 200]);
  expect((await onBoards(ines)).status).toBe(200);
  await until("awaiting_approval");
  // The wait has left `waits` by now, and `endWait` has kept its id in `answered`. A late choice
  // of the other option is told that it was resolved, and the first answer stands.
  const late = { action_ref: null, card_id: "late", option_id: wait.options[1].id };
  expect((await ines.post(`${path}/waits/${wait.wait_id}/resolve`, late)).body.code).toBe("already_resolved");

  // The same the other way round: once answered on the mission, the question is closed on the
  // boards, too.
  const other = await begin(jonas, [order]);
  const [asked] = (await other.until("awaiting_input")).pending_inputs;
  const given = { action_ref: null, card_id: "page", option_id: asked.options[0].id };
  expect((await jonas.post(`${other.path}/waits/${asked.wait_id}/resolve`, given)).status).toBe(200);
  expect((await jonas.post(`/api/crewline/questions/${asked.wait_id}/answer`, answer)).status).toBe(409);
});

test("an engine that is stopped in the middle goes on where it was, and does nothing twice", async () => {
  // Three engines use this folder one after another. Each is closed before the next opens it,
  // first while a question waits and then while an approval does.
  const dataDir = temporaryFolder();
  const evening = await openSample({ dataDir });
  const { until, path } = await begin(await signIn(evening, "Jonas"), [order]);
  const [question] = (await until("awaiting_input")).pending_inputs;
  await evening.close();

  const morning = await openSample({ dataDir });
  const jonas = await signIn(morning, "Jonas");
  const waiting = (await jonas.get(path)).body.mission;
  // The whole wait is compared, its id included, so a question that was asked anew after the
  // restart would fail here.
  expect(waiting.pending_inputs).toEqual([question]);
  const notices = (await jonas.get("/api/crewline/notifications?unread=true&limit=50")).body.data;
  const isTold = ({ message }: { message: string }) => message.includes(`waits for an answer: ${question.question}`);
  // A second notice would mean that the restarted engine had told its person again.
  expect(notices.filter(isTold)).toHaveLength(1);
  // A fresh card id for each answer keeps it from being taken for a repeated press.
  const answer = (wait: string, fields: object) =>
    jonas.post(`${path}/waits/${wait}/resolve`, { action_ref: null, card_id: randomUUID(), ...fields });
  expect((await answer(question.wait_id, { option_id: question.options[0].id })).status).toBe(200);
  const next = () => jonas.get(path).then(({ body }) => body.mission);
  await vi.waitFor(async () => expect((await next()).status).toBe("awaiting_approval"));
  await morning.close();

  const noon = await openSample({ dataDir });
  const again = await signIn(noon, "Jonas");
  const [approval] = (await again.get(path)).body.mission.pending_approvals;
  await again.post(`${path}/waits/${approval.approval_id}/resolve`, {
    ...{ action_ref: approval.action_ref, card_id: "noon", approve: true },
  });
  await vi.waitFor(async () => expect((await again.get(path)).body.mission.status).toBe("ready"));
  const { runs, artifacts } = (await again.get(path)).body.mission;
  // Work that was interrupted twice is still one run with one file: the engines continued it
  // instead of starting another attempt.
  expect([runs.length, artifacts.items.length]).toEqual([1, 1]);
  const { run } = (await again.get(`/api/user/runs/${runs[0].run_id}`)).body;
  const tools = run.steps.map(({ tool_name }: { tool_name?: string }) => tool_name).filter(Boolean);
  // Steps that call no tool have no name and were filtered out. One `find_prices` in the run shows
  // that going on did not repeat the call.
  expect(tools.filter((tool: string) => tool === "find_prices")).toHaveLength(1);
  expect(run.status).toBe("completed");
});

test("a mission that is planned on a full disk goes on as soon as there is room", async () => {
  const { until } = await begin(await signIn(await openSample({ agentSpeed: 20 }), "Jonas"), [study]);
  // Replacing the method on the prototype reaches the store of the engine that is already open.
  // Since `change` and `keep` write through it, no step of the mission can be kept meanwhile.
  const full = vi.spyOn(Store.prototype, "write").mockImplementation(() => {
    throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
  });
  // Room may return only after a write has failed. Without this wait the mock could be gone before
  // the engine had noticed anything.
  await vi.waitFor(() => expect(full).toHaveBeenCalled());
  full.mockRestore();
  // One criterion gives one task, so the failed attempt has left no second one behind.
  expect((await until("ready")).children).toHaveLength(1);
});

test("a paused mission begins nothing new, and what was cancelled asks nobody any more", async () => {
  const engine = await openSample({ agentSpeed: 5 });
  const jonas = await signIn(engine, "Jonas");
  const { until, path, read, send, body } = await begin(jonas, [sms]);
  // Reads the revision just before it is sent, so a refusal here is about the move and not about a
  // stale revision. The body holds the mission if it worked and a code if not.
  const move = async (to: string) =>
    (await jonas.post(`${path}/transition`, { to, expected_revision: (await read()).revision })).body;
  expect((await move("pause")).mission).toMatchObject({
    status: "paused",
    controls: ["resume", "cancel", "add_constraint"],
  });
  expect((await move("pause")).code).toBe("invalid_transition");
  // That nothing happens can't be polled for, so the test gives the agents a fixed time in which
  // they could have planned.
  await new Promise((done) => setTimeout(done, 800));
  expect((await read()).children).toEqual([]);
  // With no tasks yet, resuming leads back to planning instead of to work.
  await move("resume");
  const [{ action_ref }] = (await until("awaiting_approval")).pending_approvals;
  expect((await move("cancel")).mission).toMatchObject({ status: "cancelled", pending_approvals: [], controls: [] });
  // Cancelling empties the mission's own waits at once. The approval behind them is a record of
  // its own and must be withdrawn, too, or somebody could still be asked to decide it.
  await vi.waitFor(async () =>
    expect((await jonas.get(`/api/admin/approvals/${action_ref}`)).body.approval.status).toBe("cancelled"),
  );
  // Whoever wants the same again gets another one, also when they never heard of the first.
  const again = (await send("new-1")).body;
  expect([again.delegation.replay, again.mission.status]).toEqual([false, "planning"]);
  expect(again.delegation.cwl_mission_id).not.toBe(body.delegation.cwl_mission_id);
});

test("an agent that is at work on a mission stops when that is cancelled", async () => {
  const engine = await openSample({ agentSpeed: 5 });
  const jonas = await signIn(engine, "Jonas");
  // Counts the pending approvals of the whole sample, hence the comparison with the number from
  // before the mission.
  const waiting = async () => (await jonas.get("/api/admin/approvals?status=pending")).body.approvals.length;
  const before = await waiting();
  const { until, path } = await begin(jonas, [sms]);
  // Cancels while the agent works and before it asks for approval, then leaves it time in which it
  // would have asked.
  const { revision } = await until("running");
  await jonas.post(`${path}/transition`, { to: "cancel", expected_revision: revision });
  await new Promise((done) => setTimeout(done, 1500));
  expect(await waiting()).toBe(before);
});

test("Ossen tells how a mission stands, to its person alone", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { until } = await begin(jonas, [sms]);
  const { cwl_mission_id: id } = await until("awaiting_approval");
  const ask = async (client: TestClient) =>
    wordsOf(await client.chat("ossen-orchestrator", `Where does it stand?\n\`\`\`text\nMission id: ${id}\n\`\`\``));
  expect(await ask(jonas)).toMatch(/It waits for you:\n- Text 14 growers/);
  // Somebody else hears the same as for an id that doesn't exist, so the answer doesn't give away
  // that there is such a mission.
  expect(await ask(ines)).toBe("There is no such mission.");
});

test("a mission is its person's alone", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { path, wish } = await begin(jonas, [study]);
  // Answers 404 and not 403, for the same reason. Nor can a mission be begun in a conversation
  // that belongs to another person.
  expect((await ines.get(path)).status).toBe(404);
  expect((await ines.post(`${path}/transition`, { to: "cancel", expected_revision: 1 })).status).toBe(404);
  const stolen = await ines.post("/api/user/missions", { ...wish, client_request_id: "x" });
  expect(stolen.body.code).toBe("conversation_not_found");
});

test("a repeating mission begins at its hour, once for what was missed, and rests while it is paused", async () => {
  // Two weeks of night watches pass, too.
  const engine = await openSample({ agentSpeed: 100_000 });
  const jonas = await signIn(engine, "Jonas");
  const { wish } = await begin(jonas, [study]);
  const isOurs = ({ title }: { title: string }) => title === wish.goal;
  const count = async () => (await jonas.get("/api/user/missions")).body.missions.filter(isOurs).length;
  const base = "/api/user/mission-schedules";
  const daily = { ...wish, schedule_kind: "daily", schedule_value: "09:00", timezone: "Europe/Berlin" };
  const add = (key: string, more: object = {}) => jonas.post(base, { ...daily, ...more, client_request_id: key });

  const added = await add("a", { weekdays: [1, 2, 3, 4, 5], task_capability: "writing" });
  expect(added.body).toMatchObject({ replay: false, schedule: { weekdays: "1,2,3,4,5", task_capability: "writing" } });
  expect((await add("a", { weekdays: [1, 2, 3, 4, 5], task_capability: "writing" })).body.replay).toBe(true);
  expect((await add("b", { timezone: "Mars/Olympus" })).body.code).toBe("schedule_invalid");
  // The mission from `begin` has the same title and is counted as well, so the test compares with
  // this start and not with zero.
  const start = await count();
  const week = 7 * 24 * 3_600_000;
  await engine.passTime(week);
  // Seven days hold each weekday once, and the repeat names five of them: five new missions. The
  // paused week that follows adds none.
  expect((await count()) - start).toBe(5);

  const { id } = added.body.schedule;
  expect((await jonas.post(`${base}/${id}/pause`)).body.schedule.disabled_reason).toBe("paused_by_user");
  await engine.passTime(week);
  expect((await count()) - start).toBe(5);
  // The paused repeat takes no place, so twelve more tries meet a cap of ten that are enabled: at
  // least two are refused. Resuming the paused one would be one too many as well.
  const more = Array.from({ length: 12 }, (_, at) => `more-${at}`);
  const statuses = [];
  for (const key of more) statuses.push((await add(key)).status);
  expect(statuses.filter((status) => status === 409).length).toBeGreaterThanOrEqual(2);
  expect((await jonas.post(`${base}/${id}/resume`)).body.code).toBe("schedule_cap");
  expect((await jonas.send("DELETE", `${base}/${id}`)).status).toBe(200);
  const { schedules } = (await jonas.get(base)).body;
  expect(schedules.filter(({ enabled }: { enabled: boolean }) => enabled)).toHaveLength(10);
});

test("what waits in the sample goes on when it is answered, also when it is pressed twice", async () => {
  const engine = await openSample({ agentSpeed: 20 });
  const jonas = await signIn(engine, "Jonas");
  const { missions } = (await jonas.get("/api/user/missions")).body;
  const statuses = missions.map(({ status }: { status: string }) => status);
  for (const status of ["queued", "running", "blocked", "paused", "ready", "completed", "failed", "cancelled"])
    expect(statuses).toContain(status);
  // `statuses` runs parallel to `missions`, so the position of the first match leads to its
  // mission.
  const pathOf = (status: string) => `/api/user/missions/${missions[statuses.indexOf(status)].cwl_mission_id}`;
  const readFrom = async (path: string) => (await jonas.get(path)).body.mission;

  const install = pathOf("awaiting_approval");
  const [{ approval_id, action_ref }] = (await readFrom(install)).pending_approvals;
  // Both presses come from one card with one decision, so the second is a duplicate with 200 and
  // not a conflict with 409.
  const approve = () =>
    jonas.post(`${install}/waits/${approval_id}/resolve`, { action_ref, card_id: "card", approve: true });
  const presses = await Promise.all([approve(), approve()]);
  expect(presses.map(({ status, body }) => [status, body.duplicate === true]).sort()).toEqual([
    [200, false],
    [200, true],
  ]);
  await vi.waitFor(async () => expect((await readFrom(install)).criteria[2].coverage).toBe("met"));

  const order = pathOf("awaiting_input");
  const [{ wait_id }] = (await readFrom(order)).pending_inputs;
  await jonas.post(`${order}/waits/${wait_id}/resolve`, { card_id: "card", answer: "Whoever is nearer" });
  // Until the agent has gone on there is no approval, and the missing question fails the
  // expectation and is tried again. The free text must turn up in what the agent asks next.
  await vi.waitFor(async () =>
    expect((await readFrom(order)).pending_approvals[0]?.question).toContain("from Whoever is nearer"),
  );
});

test("an agent proposes; once its person agrees, all that has to hold is planned, and what failed can be tried again", async () => {
  // Read by the mind at each turn, so the test can mend the archive between the first attempt and
  // the second.
  let isBroken = true;
  const mind: AgentMind = {
    async answer(turn, stage) {
      if (turn.occasion.kind !== "task") {
        // The proposal plans a task for "One" alone. `addTasks` plans the rest itself when a
        // mission has no tasks yet, which is how "Two" gets one.
        const tasks = [{ title: "First", acceptance_criteria: ["One"], capability: "research", criterion: "One" }];
        await stage.callTool("delegate_mission", { goal: "Both", success_criteria: ["One", "Two"], tasks });
      } else if (turn.occasion.title === "Two" && isBroken) throw new Error("The archive is closed.");
      else stage.saveFile({ title: "proof.md", kind: "markdown", content: turn.occasion.title });
    },
  };
  const engine = await openSample({ mind });
  const jonas = await signIn(engine, "Jonas");
  const { events } = await jonas.chat("porter", "Please do both");
  // `Object` turns an event without output into an empty object, so taking `proposal_id` from it
  // doesn't throw.
  const proposal = events.map(({ output }) => Object(output)).find(({ proposal_id }) => proposal_id);
  const accept = () => jonas.post("/api/user/missions", { proposal_id: proposal.proposal_id });
  const [first, second] = [await accept(), await accept()];
  // Agreeing twice creates one mission, and after that the proposal can't be rejected any more.
  expect([first.status, second.status]).toEqual([201, 200]);
  const late = await jonas.post(`/api/user/mission-proposals/${proposal.proposal_id}/reject`);
  expect(late.body).toMatchObject({ code: "proposal_decided", proposal_status: "created" });

  const path = `/api/user/missions/${first.body.delegation.cwl_mission_id}`;
  const read = async () => (await jonas.get(path)).body.mission;
  await vi.waitFor(async () => expect((await read()).status).toBe("blocked"));
  const { blockers, revision, children } = await read();
  expect(children.map(({ title }: { title: string }) => title)).toEqual(["First", "Two"]);
  expect(blockers).toMatchObject([{ code: "run_failed", reason: "The archive is closed." }]);
  isBroken = false;
  await jonas.post(`${path}/transition`, { to: "resume", expected_revision: revision });
  await vi.waitFor(async () => expect((await read()).status).toBe("ready"));
  // The runs are the one of "First", the failed one of "Two" and its second attempt. What was done
  // already is not run again.
  expect((await read()).runs.map(({ attempt }: { attempt: number }) => attempt)).toEqual([1, 1, 2]);
});

test("one person can't have agents work on any number of missions", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { send, status, wish } = await begin(jonas, [order]);
  expect(status).toBe(201);
  const others = [];
  // Missions that wait for an answer are not done and count towards the limit of 50. With the one
  // from `begin`, at most 49 of these fit; open missions that the sample already holds make it
  // fewer, so the test asks for no exact number.
  for (let index = 0; index < 60; index++) others.push((await send(`other-${index}`)).status);
  expect(others.indexOf(400)).toBeGreaterThan(40);
  expect(others.at(-1)).toBe(400);
  // A replay creates nothing, so it is answered even at the limit.
  expect((await send("new-1")).status).toBe(200);

  const base = "/api/user/mission-schedules";
  const daily = { ...wish, schedule_kind: "daily", schedule_value: "09:00", timezone: "Europe/Berlin" };
  const { schedule } = (await jonas.post(base, { ...daily, client_request_id: "daily" })).body;
  await engine.passTime(24 * 3_600_000);
  const { schedules } = (await jonas.get(base)).body;
  // A repeat that meets the limit stays enabled and keeps the text of the refusal, so it can begin
  // again on another day.
  expect(schedules.find(({ id }: { id: string }) => id === schedule.id)).toMatchObject({
    enabled: true,
    last_error: expect.stringContaining("50 missions are under way"),
  });
});

test("a decision reads no other mission, and the tasks that nobody may do any more are given up in one go", async () => {
  const engine = await openSample();
  const [boss, jonas] = await Promise.all([signIn(engine, "Maximiliane"), signIn(engine, "Jonas")]);
  const other = await begin(jonas, [sms]);
  await other.until("awaiting_approval");
  const told = Array.from({ length: 20 }, (_, at) => `Grower ${at} was told`);
  const { body } = await other.send("many", { ...other.wish, goal: "Tell all", success_criteria: told });
  const path = `/api/user/missions/${body.delegation.cwl_mission_id}`;
  const many = async () => (await jonas.get(path)).body.mission;
  // Of the twenty tasks three have come to ask for approval, which leaves seventeen that can be
  // given up below.
  await vi.waitFor(async () => expect((await many()).pending_approvals).toHaveLength(3));
  const before = await many();

  const account = `/api/admin/users/${(await jonas.get("/api/auth/me")).body.user.id}`;
  await boss.put(account, { status: "disabled" });
  // Records are kept as JSON, so the texts parsed during the rejection show which ones were read.
  // The spy must be gone before the next requests, which may well read the other mission.
  const read = vi.spyOn(JSON, "parse");
  await boss.post(`/api/admin/approvals/${before.pending_approvals[0].action_ref}/reject`);
  const parsed = read.mock.calls.map(([text]) => text);
  read.mockRestore();
  // The short records of open missions hold ids and waits but no goals. `waitingFor` finds the
  // right mission by them and loads that one alone.
  expect(parsed.filter((text) => text.includes(other.wish.goal))).toEqual([]);
  await vi.waitFor(async () => {
    const { data } = (await boss.get("/api/crewline/tasks")).body;
    expect(
      data.filter((task: { title: string; status: string }) => task.status === "blocked" && told.includes(task.title)),
    ).toHaveLength(17);
  });
  // The account is enabled again before `many` reads as its person.
  await boss.put(account, { status: "active" });
  // Each `change` adds one to the event number. Giving up seventeen tasks one by one would add at
  // least 17, so fewer than 10 shows that they went together.
  expect((await many()).last_seen_event_seq - before.last_seen_event_seq).toBeLessThan(10);
});
