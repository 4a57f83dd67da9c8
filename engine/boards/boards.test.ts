/*
 * Tests the task boards through requests, as signed-in people and the pages send them. A test
 * opens a sample engine of its own, signs people in and sends requests through `boards`, then
 * looks at the status, the `data` or the `error` of the answers. Agents work on after the request
 * that called them has been answered, so tests poll until the awaited comment, plan or state of a
 * run is there. The sample brings records of its own, which is why many tests first take a count
 * or a list and compare with that later. Steps within a test build on what earlier requests have
 * stored, so their order matters.
 */
import { expect, test, vi } from "vitest";
import type { AgentMind } from "../agents/agent-mind";
import { openSample, signIn, type TestClient, temporaryFolder } from "../test-client";

/**
 * Puts `/api/crewline` before the path. Requests outside the boards, such as those to channels or
 * accounts, go through the client itself.
 */
const boards = (client: TestClient, method: string, path: string, body?: unknown) =>
  client.send(method, `/api/crewline${path}`, body);

test("every answer names the same workspace, and a refusal has its code and its words", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const made = await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" });
  const answers = [
    await boards(jonas, "GET", "/boards"),
    await boards(ines, "GET", "/notifications?unread=true&limit=50"),
    await boards(jonas, "POST", `/tasks/${made.body.data.id}/watchers`, {}),
  ];
  // The answers come from two people and from both reading and writing, and one entry in the set
  // means that they agree.
  expect(new Set(answers.map(({ headers }) => headers.get("x-crewline-workspace-id"))).size).toBe(1);
  // The POST belongs here too: `boardRoutes` answers with an empty object as `data` when a handler
  // returns nothing, so the key is there in any case.
  for (const { status, headers, body } of answers)
    expect([status, headers.get("x-crewline-principal-kind"), "data" in body]).toEqual([
      200,
      "impersonated_user",
      true,
    ]);
  // Without an `ownerId` the engine refuses an agent as the one who does the task. The words stand
  // under `error.message`, where `BoardRefusal` puts them.
  const unowned = await boards(jonas, "POST", "/tasks", { title: "Alone", assignedAgentId: "agt_solder" });
  expect([unowned.status, unowned.body.error.message]).toEqual([400, "A task that an AI agent does needs an owner."]);
  expect((await boards(jonas, "GET", "/tasks/key/TASK-99999")).status).toBe(404);
});

test("a text that somebody has changed since it was seen is not replaced by a late change", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges", description: "All." })).body.data;
  // Gives back the status alone, since this test asks whether a change is taken and not what comes
  // of it.
  const change = async (by: TestClient, fields: object) => (await boards(by, "PUT", `/tasks/${id}`, fields)).status;
  expect(await change(jonas, { description: "All four." })).toBe(200);
  const before = { title: "Oil the hinges", description: "All." };
  // Ines still saw "All.", but the text has become "All four." by now. Taking her change would
  // wipe out what Jonas wrote.
  expect(await change(ines, { description: "All of them.", before })).toBe(409);
  // The same change, whose answer was lost, and one of something else.
  expect(await change(jonas, { description: "All four.", before })).toBe(200);
  // The description in `before` is out of date here as well, but the change touches the title
  // alone, and that is still as Ines saw it.
  expect(await change(ines, { title: "Oil the doors", before })).toBe(200);
  // The change that was refused above goes through once `before` holds the text that really stands
  // there.
  expect(await change(ines, { description: "All of them.", before: { description: "All four." } })).toBe(200);
});

test("a list carries the beginning of a long description and says so, the task itself all of it", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  // Four characters 20,000 times make 80,000, far above the 5,000 below which the listed beginning
  // has to stay.
  const description = "Oil ".repeat(20_000);
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges", description })).body.data;
  const listed = (await boards(jonas, "GET", "/tasks")).body.data;
  // The list begins with the newest task, so the one just made is its first entry.
  const [task] = listed;
  expect(task.id).toBe(id);
  expect(task.isDescriptionCut).toBe(true);
  expect(description.startsWith(task.description) && task.description.length < 5000).toBe(true);
  // The mark belongs to cut texts alone: the sample's own tasks are in this list too and must not
  // carry it.
  expect(listed.filter(({ isDescriptionCut }: { isDescriptionCut?: boolean }) => isDescriptionCut)).toHaveLength(1);
  const whole = (await boards(jonas, "GET", `/tasks/${id}`)).body.data;
  // Comparing the long texts to a boolean keeps 80,000 characters out of the output when the test
  // fails.
  expect([whole.description === description, whole.isDescriptionCut]).toEqual([true, undefined]);
  // What somebody else changes leaves the description as it was, and a shorter one leaves nothing of it behind.
  const moved = (await boards(jonas, "PUT", `/tasks/${id}`, { status: "done" })).body.data;
  expect(moved.description === description).toBe(true);
  await boards(jonas, "PUT", `/tasks/${id}`, { description: "Done." });
  // Read by its key this time, so that the other way to a single task is shown to give the new
  // text as well.
  expect((await boards(jonas, "GET", `/tasks/key/${moved.taskKey}`)).body.data.description).toBe("Done.");
});

test("a board lists all open tasks and each column's newest closed ones, and says how many older ones there are", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const path = "/boards/board_field_season/tasks";
  // A single cancelled task, of which `older` below must not speak.
  const gone = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  await boards(jonas, "PUT", `/tasks/${gone.id}`, { status: "cancelled" });
  type Row = { id: string; status: string; columnId: string | null; updatedAt: string };
  // Asked without `closed`, this answer is the measure for the shorter one.
  const all: Row[] = (await boards(jonas, "GET", path)).body.data;
  const done = all.filter(({ status }) => status === "done").map(({ updatedAt }) => updatedAt);
  // Sorted and reversed, the newest time comes first, so `last` is the older of the two that
  // `closed=2` keeps. With the times 1, 2, 3 and 4, `last` is 3, the tasks of 3 and 4 stay, and
  // `count` is 4 - 2 = 2.
  const [, last = ""] = done.sort().reverse();
  const { data, meta } = (await boards(jonas, "GET", `${path}?closed=2`)).body;
  expect(data).toEqual(all.filter(({ status, updatedAt }) => status !== "done" || updatedAt >= last));
  expect(meta).toEqual({ older: [{ columnId: "col_done", status: "done", count: done.length - 2 }] });
  // With two done tasks or fewer nothing would be left out, and the comparisons above would show
  // little.
  expect(done.length).toBeGreaterThan(2);
});

test("the note to a reviewer stands in the task and not in the lists, until the review is done", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  // The reviewer is Jonas himself: despite its name, the field takes the id of a person too.
  const reviewerAgentId = (await jonas.get("/api/auth/me")).body.user.id;
  await boards(jonas, "POST", `/tasks/${id}/review-request`, { reviewerAgentId, note: "Look at the lower one." });
  await boards(jonas, "PUT", `/tasks/${id}`, { status: "review" });
  // Gives the request as the list has it first, then as the task itself has it.
  const requests = async () => {
    const [listed] = (await boards(jonas, "GET", "/tasks")).body.data;
    return [listed, (await boards(jonas, "GET", `/tasks/${id}`)).body.data].map(
      (task) => task.provenance?.reviewRequest,
    );
  };
  const asked = { reviewerAgentId, requestedBy: expect.any(String), requestedAt: expect.any(String) };
  // `toEqual` fails on an additional field, so a note that slipped into the list would be noticed.
  expect(await requests()).toEqual([asked, { ...asked, note: "Look at the lower one." }]);
  await boards(jonas, "POST", `/tasks/${id}/review-resolve`, { resolution: "approved" });
  expect(await requests()).toEqual([undefined, undefined]);
});

test("long texts keep nobody waiting who looks at all tasks: of descriptions, and of agents that wait there", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  // Four characters 25,000 times: each of the five descriptions has 100,000.
  const description = "Oil ".repeat(25_000);
  for (let number = 0; number < 5; number++) await boards(jonas, "POST", "/tasks", { title: "Oil", description });
  const newest = async () => (await boards(jonas, "GET", "/tasks")).body.data[0];
  await boards(jonas, "POST", `/comments/task/${(await newest()).id}`, {
    content: "@[agent:agt_solder|Solder] ask me",
  });
  // The agent has to be waiting before the spy is set, as the test is about tasks with such a run,
  // and what the agent does until then should not mix with the calls that are counted.
  await expect
    .poll(async () => (await newest()).activeRun)
    .toMatchObject({ agentName: "Solder", status: "awaiting_input" });
  // The engine runs in the same process as the test, so the spy also sees the records that it
  // parses while it answers.
  const read = vi.spyOn(JSON, "parse");
  await newest();
  await boards(jonas, "GET", "/me/work");
  // Stored records begin with their id, which tells them from answers, whose text begins with
  // `data`.
  const records = read.mock.calls.map(([text]) => text).filter((text) => text.startsWith('{"id":'));
  read.mockRestore();
  // Needed for the next line to mean anything: the maximum of no numbers is -Infinity, which is
  // below any limit.
  expect(records.length).toBeGreaterThan(5);
  // One description parsed whole would be 100,000 characters long, ten times what is allowed here.
  expect(Math.max(...records.map(({ length }) => length))).toBeLessThan(10_000);
});

test("nobody fills the workspace with boards, or keeps others from making theirs", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const make = async (person: TestClient) => (await boards(person, "POST", "/boards", { name: "Hinges" })).status;
  const made: number[] = [];
  // Ends at the first refusal, or after 1,000 boards if none comes, so a missing limit fails the
  // test instead of keeping it running.
  while (made.length < 1000 && made.at(-1) !== 413) made.push(await make(jonas));
  // Ines can still make a board after Jonas has been refused, so the room is counted by person.
  expect([made.at(-1), await make(ines)]).toEqual([413, 200]);
  // `made` also counts the refusal. If Jonas got 10 boards, its length is 11, and the 13 expected
  // are his 10, the one of Ines and two from the sample.
  expect((await boards(jonas, "GET", "/boards")).body.data).toHaveLength(made.length + 2);
});

test("people's comments on a task have an end, and agents can still answer there", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  const say = (content: string) => boards(jonas, "POST", `/comments/task/${id}`, { content });
  // Fifty comments of 49,900 characters come to 2,495,000. They are sent together, so the limit
  // has to hold for requests that overlap, and both statuses must occur: some fit, others do not.
  const long = await Promise.all(Array.from({ length: 50 }, () => say("a".repeat(49_900))));
  expect(new Set(long.map(({ status }) => status))).toEqual(new Set([200, 413]));
  const short = (await say("@[agent:agt_solder|Solder] what can you do?")).body.data;
  const comments = async () => (await boards(jonas, "GET", `/comments/task/${id}`)).body.data;
  // The agent's answer comes although people have used up nearly all of their room.
  await expect.poll(async () => (await comments()).at(-1).authorType).toBe("agent");
  // An edit is measured too. Otherwise a short comment that still fitted could grow to 50,000
  // characters afterwards and pass the limit.
  const edited = await boards(jonas, "PUT", `/comments/${short.id}`, { content: "a".repeat(50_000) });
  expect([edited.status, JSON.stringify(await comments()).length < 3_000_000]).toEqual([413, true]);
});

test("an agent that a comment names several times hears it once, and nobody calls agents without an end", async () => {
  // Answers at once with a fixed text, so the number of comments depends on how often agents are
  // called and not on what they do.
  const mind: AgentMind = { answer: async (_, stage) => stage.write("Done.") };
  const jonas = await signIn(await openSample({ mind }), "Jonas");
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  const agents = (await jonas.get("/api/admin/agents")).body.agents as { id: string; name: string }[];
  const everybody = agents.map((agent) => `@[agent:${agent.id}|${agent.name}]`).join("");
  const say = (content: string) => boards(jonas, "POST", `/comments/task/${id}`, { content });
  const comments = async () => (await boards(jonas, "GET", `/comments/task/${id}`)).body.data as { content: string }[];
  // Both mentions mean the same agent, once with the prefix of its id and once without.
  await say("@[agent:agt_solder|Solder] @[agent:solder|Solder] go on");
  // The three are the comment of Jonas, the system's note that Solder picked it up and Solder's
  // answer. A second call would bring further ones.
  await expect.poll(async () => (await comments()).length).toBe(3);
  // Without an end to it, the comments would grow by the number of agents with every round. If
  // there were twelve, 100 rounds would make 1,200 calls, and with a note and an answer to each
  // that is 2,400 comments besides those of Jonas.
  for (let count = 0; count < 100; count++) await say(everybody);
  const said = (await comments()).map(({ content }) => content);
  // The end is told in the task itself, so that whoever mentions agents there can see why they no
  // longer answer.
  expect(said.join("\n")).toContain("That was a lot at once.");
  expect(said.length).toBeLessThan(2500);
});

test("people can comment on a task however much agents have written there", async () => {
  const mind: AgentMind = { answer: async (_, stage) => stage.write("a".repeat(50_000)) };
  const jonas = await signIn(await openSample({ mind }), "Jonas");
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  const say = (content: string) => boards(jonas, "POST", `/comments/task/${id}`, { content });
  for (let count = 0; count < 45; count++) await say("@[agent:agt_solder|Solder] go on");
  const size = async () => JSON.stringify((await boards(jonas, "GET", `/comments/task/${id}`)).body).length;
  // The 45 answers of 50,000 characters make 2,250,000, a size that the short comments do not come
  // near, so passing it means that the answers are there. That takes longer than the second for
  // which `poll` waits by default.
  await expect.poll(size, { timeout: 10_000 }).toBeGreaterThan(45 * 50_000);
  // What agents write does not use up people's room: the task now holds about as much text as the
  // limit for people let through, and 5,000 characters more are still taken.
  expect((await say("a".repeat(5000))).status).toBe(200);
});

test("status and column move together, a closed task opens only when asked, and who acted is not told", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  // The key is written in small letters on purpose: looking it up does not depend on case.
  const task = (await boards(jonas, "GET", "/tasks/key/task-207")).body.data;
  // A refusal has `error` in place of `data`, so a change that is not taken gives undefined here.
  const change = async (fields: object) => (await boards(ines, "PUT", `/tasks/${task.id}`, fields)).body.data;
  // Counts unread notifications about this one task, as the sample has others.
  const news = async (client: TestClient) =>
    (await boards(client, "GET", "/notifications?unread=true&limit=50")).body.data.filter(
      ({ taskId }: { taskId: string }) => taskId === task.id,
    ).length;
  const before = await news(jonas);

  expect(await change({ columnId: "col_done" })).toMatchObject({ status: "done", columnId: "col_done" });
  // Refused, because the task is closed and `reopen` is not set.
  expect(await change({ status: "todo" })).toBeUndefined();
  // The status alone is given, and the column follows: an open task cannot stay in `col_done`.
  expect(await change({ status: "todo", reopen: true })).toMatchObject({ columnId: "col_next" });
  // A null clears the due date, while a field that is left out, such as the title, stays as it
  // was.
  expect(await change({ dueDate: null, priority: "low" })).toMatchObject({ dueDate: null, title: task.title });
  // Three changes took effect. Two of them are news for Jonas, and none is for Ines, who made
  // them.
  expect([await news(jonas), await news(ines)]).toEqual([before + 2, 0]);
  await boards(jonas, "POST", "/notifications/read-all", {});
  expect(await news(jonas)).toBe(0);
});

test("a person whose account is disabled stays the one who has their tasks, but gets no others", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  // Both accounts are disabled in the same way, so the difference below comes from the tasks that
  // they have.
  for (const id of ["usr_ines", "usr_dagny"])
    expect((await jonas.send("PUT", `/api/admin/users/${id}`, { status: "disabled" })).status).toBe(200);
  // People stand in this list beside the agents, told apart by `agentType`.
  const members: { id: string }[] = (await boards(jonas, "GET", "/agents")).body.data;
  const disabled = { agentType: "human", assignable: false, nonAssignableReason: "disabled" };
  // Ines still has tasks, and the pages need her entry to show whose they are, but nothing new can
  // be given to her.
  expect(members.find(({ id }) => id === "usr_ines")).toMatchObject(disabled);
  // Nothing refers to Dagny any more, so she drops out of the list.
  expect(members.find(({ id }) => id === "usr_dagny")).toBeUndefined();
});

test("a mentioned agent works on the task, and its run closes a task room as verified", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const message = (await jonas.get("/api/channels/field-support/messages?limit=1")).body.messages[0];
  const room = (await jonas.post(`/api/channels/field-support/messages/${message.id}/task-room`)).body.room;
  const task = (await boards(jonas, "POST", "/tasks", { title: "Read station 3" })).body.data;
  const close = async () =>
    (await jonas.post(`/api/task-rooms/${room.slug}/close`, { outcome: "verified", summary: "It reads well." })).body;
  const bind = (link: object) => jonas.put(`/api/task-rooms/${room.slug}/bind`, link);
  await bind({ cwlTaskId: task.id });
  // The room is bound to a task, but not yet to a run, and a task alone does not prove anything
  // verified.
  expect((await close()).code).toBe("verification_requires_run");

  // The mention in the comment is what sets the agent to work; no run is started by a request of
  // its own.
  await boards(jonas, "POST", `/comments/task/${task.id}`, { content: "@[agent:agt_almanac|Almanac] please look" });
  const comments = async () =>
    (await boards(jonas, "GET", `/comments/task/${task.id}`)).body.data.map(
      ({ authorType, content }: { authorType: string; content: string }) => [authorType, content],
    );
  // Waits for the last comment to be the agent's. The system's note comes before it, so after this
  // both can be checked.
  await expect.poll(async () => (await comments()).at(-1)[0]).toBe("agent");
  expect(await comments()).toContainEqual(["system", "**@Almanac** picked this up."]);
  expect((await comments()).at(-1)[1]).toContain("Station 3 reads 3.4 °C");

  const runs = (await boards(jonas, "GET", `/runs?taskId=${task.id}`)).body.data;
  expect(runs).toMatchObject([{ agentId: "agt_almanac", status: "completed", taskKey: task.taskKey }]);
  // Numbers of steps begin at 1, so `afterSeq=0` gives them from the first.
  expect((await boards(jonas, "GET", `/runs/${runs[0].id}/steps?afterSeq=0&limit=500`)).body.data).toMatchObject([
    { seq: 1, toolName: "read_station", status: "success" },
  ]);
  // With the completed run bound as well, the same request that was refused above closes the room.
  await bind({ cwlRunId: runs[0].id });
  expect((await close()).room).toMatchObject({ state: "closed", outcome: "verified" });
});

test("a restart of the engine leaves no task with an agent that only seems to work on it", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir, agentSpeed: 10 });
  const ask = async (client: TestClient, words: string) => {
    const { id } = (await boards(client, "POST", "/tasks", { title: words })).body.data;
    await boards(client, "POST", `/comments/task/${id}`, { content: `@[agent:agt_solder|Solder] ${words}` });
    return id;
  };
  const pending = async (client: TestClient) => (await client.pendingApprovals()).map(({ id }: { id: string }) => id);
  const first = await signIn(before, "Jonas");
  // The sample has approvals waiting already. Their ids are kept so that the new one can be told
  // from them, also after the restart.
  const known = await pending(first);
  const waiting = await ask(first, "install 4.2.2");
  await expect.poll(async () => (await pending(first)).length).toBe(known.length + 1);
  // This task is still being worked on when the engine closes on the next line, while the other
  // one waits for an approval. The two are treated differently afterwards.
  const interrupted = await ask(first, "take your time");
  await before.close();

  // The second engine opens the same folder and so finds what the first one stored. Jonas signs in
  // again, as his first client belongs to the closed engine.
  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  const last = async (id: string) => (await boards(jonas, "GET", `/comments/task/${id}`)).body.data.at(-1).content;
  // Work that was under way is not taken up again. The task says so, instead of showing an agent
  // that does nothing.
  expect(await last(interrupted)).toContain("Nothing is running on this task.");
  // The approval has outlived the restart: it is the one that was not there before the first task
  // asked for it.
  const approval = (await pending(jonas)).find((id: string) => !known.includes(id));
  await jonas.approve(approval);
  // The approved call is carried out by the new engine, although the old one had asked for it.
  await expect.poll(() => last(waiting)).toContain("`deploy_firmware` is done");
  // The run has ended, so the task must no longer name it as active.
  expect((await boards(jonas, "GET", `/tasks/${waiting}`)).body.data.activeRun).toBeUndefined();
  const [run] = (await boards(jonas, "GET", `/runs?taskId=${waiting}`)).body.data;
  // Open steps are held back from the pages.
  expect((await boards(jonas, "GET", `/runs/${run.id}/steps`)).body.data.at(-1)).toMatchObject({ status: "success" });
});

test("a person's own work is cut at their midnight", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const work = async (tzOffsetMinutes: number) =>
    (await boards(jonas, "GET", `/me/work?tzOffsetMinutes=${tzOffsetMinutes}`)).body.data;
  const today = await work(0);
  expect(today.buckets.overdue.items).toMatchObject([{ taskKey: "TASK-193", relation: "assigned to you" }]);
  expect(today.openTotal).toBeGreaterThan(10);
  const { data: tasks } = (await boards(jonas, "GET", "/tasks")).body;
  // Jonas now watches the tasks that the list gives him, those of other people included.
  for (const { id } of tasks) await boards(jonas, "POST", `/tasks/${id}/watchers`, {});
  // Watching makes no task a person's own work, so the total must not move.
  expect((await work(0)).openTotal).toBe(today.openTotal);
  const done = async (east: number) => (await work(east)).buckets.done_today.total;
  const [item] = today.buckets.overdue.items;
  await boards(jonas, "PUT", `/tasks/${item.id}`, { status: "done" });
  // Minutes east of UTC: none, ten hours to the west, and 24 × 60 = 1,440, a whole day to the
  // east. The task was closed just now, and the present moves along with midnight, so it counts as
  // done today in all three.
  expect([await done(0), await done(-600), await done(1440)]).toEqual(
    Array(3).fill(today.buckets.done_today.total + 1),
  );
  // A day further east, what is due today here is late.
  expect((await work(1440)).buckets.overdue.total).toBeGreaterThan(today.buckets.overdue.total);
});

test("an agent's plan and its question wait on the task, and each is decided once", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { id } = (await boards(jonas, "GET", "/tasks/key/TASK-214")).body.data;
  const list = async (kind: string) => (await boards(jonas, "GET", `/${kind}/task/${id}`)).body.data;
  const open = (await list("plans")).find(({ status }: { status: string }) => status === "pending");
  // The name in the request is ignored: the answer names whoever is signed in.
  const approved = await boards(jonas, "POST", `/plans/${open.id}/approve`, { reviewedBy: "Somebody else" });
  expect(approved.body.data).toMatchObject({ status: "approved", reviewedBy: "Jonas Ekdahl" });
  // The plan has been approved, so a later decision against it is refused, even from somebody
  // else.
  expect((await boards(ines, "POST", `/plans/${open.id}/reject`, { rejectionReason: "No" })).status).toBe(409);
  const comments = async () => (await boards(jonas, "GET", `/comments/task/${id}`)).body.data;
  // The agent goes on once its plan is approved, and its comment arrives some time after the
  // answer to that request.
  await expect.poll(async () => (await comments()).at(-1).content).toContain("Three stations at a time");

  const question = (await list("questions")).find(({ status }: { status: string }) => status === "pending");
  // An answer without any content is refused and leaves the question open, so the next request can
  // still answer it.
  expect((await boards(ines, "POST", `/questions/${question.id}/answer`, {})).status).toBe(400);
  await boards(ines, "POST", `/questions/${question.id}/answer`, { selectedOptions: [question.options[0]] });
  expect(await list("questions")).toContainEqual(expect.objectContaining({ answeredBy: "Ines Haverkamp" }));

  const [checkpoint] = await list("checkpoints");
  const vote = (client: TestClient) =>
    boards(client, "POST", `/checkpoints/${checkpoint.id}/approvals`, { status: "approved" });
  // Tomasz may not decide on this checkpoint. His attempt comes first, so the approval below is
  // due to the vote of Jonas alone.
  expect((await vote(await signIn(engine, "Tomasz"))).status).toBe(403);
  await vote(jonas);
  expect(await list("checkpoints")).toMatchObject([{ status: "approved" }]);
});

test("a call that needs leave is decided on its task, by whoever started the agent", async () => {
  const engine = await openSample();
  const [ines, tomasz] = [await signIn(engine, "Ines"), await signIn(engine, "Tomasz")];
  const task = (await boards(ines, "POST", "/tasks", { title: "Tell the growers" })).body.data;
  await boards(ines, "POST", `/comments/task/${task.id}`, { content: "@[agent:agt_solder|Solder] run the tests" });
  const questions = async () => (await boards(ines, "GET", `/questions/task/${task.id}`)).body.data;
  // The call that needs leave appears among the task's questions, with two fixed options in place
  // of the agent's own.
  await expect.poll(questions).toMatchObject([{ status: "pending", options: ["Approve", "Reject"] }]);
  const [{ id }] = await questions();
  const approve = (client: TestClient) =>
    boards(client, "POST", `/questions/${id}/answer`, { selectedOptions: ["Approve"] });
  // Tomasz did not start the agent. His refused attempt must leave the question pending, or Ines
  // could not answer it next.
  expect((await approve(tomasz)).status).toBe(403);
  expect((await approve(ines)).body.data).toMatchObject({ status: "answered", answeredBy: "Ines Haverkamp" });
  // Even the same answer from the same person is refused the second time, so the call cannot be
  // let through twice.
  expect((await approve(ines)).status).toBe(409);
  const runs = async () => (await boards(ines, "GET", `/runs?taskId=${task.id}`)).body.data;
  // The run waited for the answer and completes after it.
  await expect.poll(runs).toMatchObject([{ status: "completed" }]);
});

test("a list of requests carries the beginnings of long descriptions, the task that one becomes all of it", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  // Fourteen characters 1,000 times: 14,000 in all, of which the list shows the first 2,000.
  const description = "Oil the hinges".repeat(1000);
  const { id } = (await boards(jonas, "POST", "/triage", { title: "Hinges", description })).body.data;
  const [item] = (await boards(jonas, "GET", "/triage")).body.data;
  expect(item).toMatchObject({ id, description: description.slice(0, 2000) });
  const { convertedTaskId } = (await boards(jonas, "POST", `/triage/${id}/process`, { action: "accept" })).body.data;
  // The task has to be made from the stored request, not from the shortened text that the list
  // shows.
  expect((await boards(jonas, "GET", `/tasks/${convertedTaskId}`)).body.data.description === description).toBe(true);
});

test("requests are decided once, a form makes a task, and sprints tell how far they are", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  // The sample also has requests that were decided before, and those would be refused below.
  const [item] = (await boards(jonas, "GET", "/triage")).body.data.filter(
    ({ status }: { status: string }) => status === "pending",
  );
  const process = (action: object) => boards(jonas, "POST", `/triage/${item.id}/process`, action);
  const { convertedTaskId } = (await process({ action: "accept", additionalLabels: ["new"] })).body.data;
  expect((await boards(jonas, "GET", `/tasks/${convertedTaskId}`)).body.data.labels).toContain("new");
  // The request has become a task already; declining it now would contradict that.
  expect((await process({ action: "decline" })).status).toBe(409);

  const [form] = (await boards(jonas, "GET", "/forms")).body.data;
  // A change that names one field leaves the others, here the questions and `createsTask`, as they
  // were.
  const renamed = await boards(jonas, "PUT", `/forms/${form.id}`, { name: "Trouble" });
  expect(renamed.body.data).toMatchObject({ name: "Trouble", createsTask: true, fields: form.fields });
  const sent = await boards(jonas, "POST", `/forms/${form.id}/submissions`, { data: { station: "9" } });
  // The title is made of the form's new name and the answer that was given.
  expect((await boards(jonas, "GET", `/tasks/${sent.body.data.taskId}`)).body.data.title).toBe("Trouble: 9");
  const fields = ["a", "b"].map((id) => ({ id, label: id, type: "paragraph" }));
  const long = (await boards(jonas, "POST", "/forms", { ...form, name: "Long", fields })).body.data;
  // Together the two answers have 180,000 characters, more than the 100,000 that the description
  // ends up with. It is cut there, and the submission is still taken.
  const data = { a: "a".repeat(90_000), b: "b".repeat(90_000) };
  const { taskId } = (await boards(jonas, "POST", `/forms/${long.id}/submissions`, { data })).body.data;
  expect((await boards(jonas, "GET", `/tasks/${taskId}`)).body.data.description).toHaveLength(100_000);

  const active = (await boards(jonas, "GET", "/sprints")).body.data.at(-1);
  const metrics = (await boards(jonas, "GET", `/sprints/${active.id}/metrics`)).body.data;
  expect(metrics.completedPoints + metrics.remainingPoints).toBe(metrics.totalPoints);
  expect(metrics.dailyBurndown).toHaveLength(7);
  expect((await boards(jonas, "GET", "/sprints/velocity")).body.data.sampleCount).toBe(3);
  const load = (await boards(jonas, "GET", "/workload/overview?agentSearch=sold")).body.data;
  // Part of a name is enough for the search, and case does not matter: "sold" finds Solder.
  expect(load.agents).toMatchObject([{ name: "Solder", runtime: "claude-code-repo" }]);
});

test("a task that was done before it was due counts for the days until then", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  // Moves the present by whole days, 86,400,000 milliseconds each, and keeps the date in UTC, the
  // first ten characters of the ISO text.
  const day = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);
  const ownerId = (await jonas.get("/api/auth/me")).body.user.id;
  // `ownerId` is needed because the task goes to an agent; without an owner the engine would
  // refuse it.
  const task = { title: "Oil the hinges", assignedAgentId: "agt_solder", ownerId, status: "done" };
  for (const dueDate of [day(10), day(2), null])
    expect((await boards(jonas, "POST", "/tasks", { ...task, dueDate })).status).toBe(200);
  // The window opens in five days. All three tasks were done today, but the one due in ten days
  // reaches into it; the one due in two days ends before it, and the one without a date has
  // nothing that reaches further.
  const { tasks } = (await boards(jonas, "GET", `/workload/overview?taskStatus=done&startDate=${day(5)}`)).body.data;
  // Leaves out the sample's own tasks, which may fall into the same days.
  const dueDates = tasks.flatMap(({ title, dueDate }: typeof task & { dueDate: string }) =>
    title === task.title ? dueDate : [],
  );
  expect(dueDates).toEqual([day(10)]);
});

test("a board's news stand in one thread of the channel that it is linked to", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const connector = (
    await jonas.post("/api/channels/field-support/connectors", {
      name: "Crewline: Field season",
      type: "inbound_webhook",
      config: { authorName: "Task Alerts" },
    })
  ).body;
  // The address carries no port: the link is read from the part that begins with
  // `/api/channels/webhook/`, and the token at its end is checked against the connector.
  const link = (token: string) =>
    boards(jonas, "PUT", "/qor-channel-links/board_field_season", {
      webhook_url: `http://127.0.0.1${connector.webhookUrl}?token=${token}`,
      notify_on: { create: true, status: true },
    });
  expect((await link("wrong")).status).toBe(400);
  await link(connector.token);
  // The task names no board, and its news still arrive through the link of `board_field_season`.
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  await boards(jonas, "PUT", `/tasks/${id}`, { status: "done" });
  const { messages } = (await jonas.get("/api/channels/field-support/messages?limit=3")).body;
  // Two events, one message: the creation stands in the channel with its header, and the change to
  // done is the one reply under it.
  expect(messages.at(-1)).toMatchObject({
    ...{ author_name: "Task Alerts", reply_count: 1 },
    metadata: { blocks: [{ type: "header", url: expect.stringContaining(`?task=${id}`) }, { type: "context" }] },
  });

  const [tomasz, ines] = [await signIn(engine, "Tomasz"), await signIn(engine, "Ines")];
  const end = (person: TestClient) => boards(person, "DELETE", "/qor-channel-links/board_field_season");
  // Tomasz is tried first, since once Ines has ended the link there would be nothing left to
  // refuse him.
  expect([(await end(tomasz)).status, (await end(ines)).status]).toEqual([403, 200]);
});

test("a channel hears of a task once, also when its first message is gone or the board is linked twice", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const connectors = "/api/channels/payroll/connectors";
  // Makes a connector for each link, so the two links below share the channel but not the
  // connector.
  const link = async (board: string, config = { authorName: "Task Alerts" }) => {
    const { id, webhookUrl, token } = (await jonas.post(connectors, { name: board, type: "inbound_webhook", config }))
      .body;
    // The webhook address from the answer has no host and no token yet. The token comes with the
    // answer that creates the connector.
    const webhook_url = `${engine.url}${webhookUrl}?token=${token}`;
    await boards(jonas, "PUT", `/qor-channel-links/${board}`, { webhook_url, notify_on: { create: true } });
    return id;
  };
  const one = await link("board_field_season");
  await link("00000000-0000-0000-0000-000000000000");
  const socket = await jonas.socket("payroll");
  const task = { title: "Oil the hinges", boardId: "board_field_season" };
  const { id } = (await boards(jonas, "POST", "/tasks", task)).body.data;
  socket.send({ type: "message_delete", messageId: (await socket.next("message")).id });
  // Waits until the message is really gone. A change of status before that would still become a
  // reply to it.
  await socket.next("message_deleted");
  await boards(jonas, "PUT", `/tasks/${id}`, { status: "done" });
  // A null parent shows that the task got a new message of its own. The link asks for `create`
  // only, but `status` is true by default, so this change is told as well.
  expect(await socket.next("message")).toMatchObject({ parentId: null, content: expect.stringContaining("→ done") });
  // One message for the creation and one for the change. If both links had told the channel, there
  // would be four.
  expect(socket.frames.filter(({ type }) => type === "message")).toHaveLength(2);

  const linkOf = async (person: TestClient) =>
    (await boards(person, "GET", "/qor-channel-links")).body.data.find(
      (entry: { board_id: string }) => entry.board_id === "board_field_season",
    );
  const tomasz = await signIn(engine, "Tomasz");
  // Tomasz may see that the board has a link, but not which channel it leads to, as he cannot read
  // that one.
  expect([(await linkOf(jonas)).qor_channel, (await linkOf(tomasz)).qor_channel]).toEqual(["payroll", null]);
  await jonas.send("DELETE", `${connectors}/${one}`);
  // The link's connector is gone, and such links are filtered out of the list.
  expect(await linkOf(jonas)).toBeUndefined();
});

test("an agent lays its plan before people, and does it step by step once they agree", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Frost is likely" })).body.data;
  const list = async (kind: string) => (await boards(jonas, "GET", `/${kind}/task/${id}`)).body.data;
  await boards(jonas, "POST", `/comments/task/${id}`, { content: "@[agent:agt_almanac|Almanac] keep a night watch" });
  await expect.poll(() => list("plans")).toMatchObject([{ status: "pending", submittedBy: "Almanac" }]);
  const run = async () => (await boards(jonas, "GET", `/runs?taskId=${id}`)).body.data[0];
  // The run stays open while people look at the plan, and goes on after their approval.
  expect(await run()).toMatchObject({ status: "awaiting_input" });
  const [plan] = await list("plans");
  await boards(jonas, "POST", `/plans/${plan.id}/approve`, {});
  await expect.poll(async () => (await run()).status).toBe("completed");
  const steps = (await list("todos")).map(({ status }: { status: string }) => status);
  // A set that holds "completed" alone also rules out an empty list: without any steps the set
  // would be empty and the test would fail.
  expect(new Set(steps)).toEqual(new Set(["completed"]));
});

test("who follows a task reads its comments as they are now, and of a deleted one only the replies", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  await boards(ines, "POST", `/tasks/${id}/watchers`, {});
  const comment = (await boards(jonas, "POST", `/comments/task/${id}`, { content: "Otto is ill" })).body.data;
  const told = async () => (await boards(ines, "GET", "/notifications?unread=true")).body.data[0].message;
  // The message is put together from the person's name and the comment's text.
  expect(await told()).toBe("Jonas Ekdahl: Otto is ill");
  await boards(jonas, "PUT", `/comments/${comment.id}`, { content: "Otto is away" });
  // The same notification shows the new words, so the text is looked up when the list is read and
  // not fixed when the notification is made.
  expect(await told()).toBe("Jonas Ekdahl: Otto is away");
  const reply = { content: "Who takes over?", parentId: comment.id };
  // Ines writes this one herself and is not told of it, so the first notification in her list is
  // still that about the comment of Jonas.
  await boards(ines, "POST", `/comments/task/${id}`, reply);
  await boards(jonas, "DELETE", `/comments/${comment.id}`);
  // Her notification stays, but the words of the deleted comment can no longer be read in it.
  expect(await told()).toBe("Jonas Ekdahl wrote a comment.");
  const left = (await boards(jonas, "GET", `/comments/task/${id}`)).body.data;
  // The reply moves to the top level, as the comment under which it stood is gone.
  expect(left).toMatchObject([{ ...reply, parentId: null }]);
});

test("a notification is never dated before the last one: pages would take it for old", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const { id } = (await boards(jonas, "POST", "/tasks", { title: "Oil the hinges" })).body.data;
  await boards(ines, "POST", `/tasks/${id}/watchers`, {});
  // Puts the clock an hour ahead, 3,600,000 milliseconds. Only `Date` is replaced: with timers
  // faked too, requests could hang.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
  await boards(jonas, "POST", `/comments/task/${id}`, { content: "While the clock was ahead" });
  vi.useRealTimers();
  // By the clock this comment is almost an hour older than the one before it, though it was
  // written later.
  await boards(jonas, "POST", `/comments/task/${id}`, { content: "Set right again" });
  const feed = (await boards(ines, "GET", "/notifications?limit=50")).body.data;
  const told = feed.filter(({ taskId }: { taskId: string }) => taskId === id).slice(0, 2);
  expect(told.map(({ message }: { message: string }) => message)).toEqual([
    "Jonas Ekdahl: Set right again",
    "Jonas Ekdahl: While the clock was ahead",
  ]);
  // Strictly later: the engine may not take the clock's time as it is here, but has to date the
  // notification after the last one.
  expect(told[0].createdAt > told[1].createdAt).toBe(true);
});

test("whoever fills the room for their forms leaves that of the others, and everybody sees all", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const shown = async () => (await boards(ines, "GET", "/forms")).body.data.length;
  const before = await shown();
  // Each question carries 5,000 characters, so a form of 200 holds 1,000,000 in its descriptions
  // alone, and few of them fill a person's room.
  const questions = (count: number) =>
    Array.from({ length: count }, (_, id) => ({
      id: `${id}`,
      type: "text",
      label: "a",
      description: "a".repeat(5000),
    }));
  const add = async (person: TestClient, count: number) =>
    (await boards(person, "POST", "/forms", { name: "Beds", fields: questions(count) })).status;
  const statuses: number[] = [];
  // Stops at the first refusal, or after 20 forms if there is none.
  while (statuses.length < 20 && !statuses.includes(413)) statuses.push(await add(jonas, 200));
  expect(statuses).toContain(413);
  // Half the size of the forms of Jonas, and sent after he was refused: the room that he filled is
  // his own.
  expect(await add(ines, 100)).toBe(200);
  // The refusal is counted in `statuses`, and the form of Ines makes up for it. With three forms
  // made and one refused its length is 4, and the new forms are 3 + 1.
  expect((await shown()) - before).toBe(statuses.length);
});
