import { expect, test } from "vitest";
import { openSample, signIn, type TestClient, temporaryFolder } from "../test-client";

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
  expect(new Set(answers.map(({ headers }) => headers.get("x-crewline-workspace-id"))).size).toBe(1);
  for (const { status, headers, body } of answers)
    expect([status, headers.get("x-crewline-principal-kind"), "data" in body]).toEqual([
      200,
      "impersonated_user",
      true,
    ]);
  const unowned = await boards(jonas, "POST", "/tasks", { title: "Alone", assignedAgentId: "agt_solder" });
  expect([unowned.status, unowned.body.error.message]).toEqual([400, "A task that an AI agent does needs an owner."]);
  expect((await boards(jonas, "GET", "/tasks/key/TASK-99999")).status).toBe(404);
});

test("status and column move together, a closed task opens only when asked, and who acted is not told", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const task = (await boards(jonas, "GET", "/tasks/key/task-207")).body.data;
  const change = async (fields: object) => (await boards(ines, "PUT", `/tasks/${task.id}`, fields)).body.data;
  const news = async (client: TestClient) =>
    (await boards(client, "GET", "/notifications?unread=true&limit=50")).body.data.filter(
      ({ taskId }: { taskId: string }) => taskId === task.id,
    ).length;
  const before = await news(jonas);

  expect(await change({ columnId: "col_done" })).toMatchObject({ status: "done", columnId: "col_done" });
  expect(await change({ status: "todo" })).toBeUndefined();
  expect(await change({ status: "todo", reopen: true })).toMatchObject({ columnId: "col_next" });
  expect(await change({ dueDate: null, priority: "low" })).toMatchObject({ dueDate: null, title: task.title });
  expect([await news(jonas), await news(ines)]).toEqual([before + 2, 0]);
  await boards(jonas, "POST", "/notifications/read-all", {});
  expect(await news(jonas)).toBe(0);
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
  expect((await close()).code).toBe("verification_requires_run");

  await boards(jonas, "POST", `/comments/task/${task.id}`, { content: "@[agent:agt_almanac|Almanac] please look" });
  const comments = async () =>
    (await boards(jonas, "GET", `/comments/task/${task.id}`)).body.data.map(
      ({ authorType, content }: { authorType: string; content: string }) => [authorType, content],
    );
  await expect.poll(async () => (await comments()).at(-1)[0]).toBe("agent");
  expect(await comments()).toContainEqual(["system", "**@Almanac** picked this up."]);
  expect((await comments()).at(-1)[1]).toContain("Station 3 reads 3.4 °C");

  const runs = (await boards(jonas, "GET", `/runs?taskId=${task.id}`)).body.data;
  expect(runs).toMatchObject([{ agentId: "agt_almanac", status: "completed", taskKey: task.taskKey }]);
  expect((await boards(jonas, "GET", `/runs/${runs[0].id}/steps?afterSeq=0&limit=500`)).body.data).toMatchObject([
    { seq: 1, toolName: "read_station", status: "success" },
  ]);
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
  const pending = async (client: TestClient) =>
    (await client.get("/api/admin/approvals?status=pending")).body.approvals.map(({ id }: { id: string }) => id);
  const first = await signIn(before, "Jonas");
  const known = await pending(first);
  const waiting = await ask(first, "install 4.2.2");
  await expect.poll(async () => (await pending(first)).length).toBe(known.length + 1);
  const interrupted = await ask(first, "take your time");
  await before.close();

  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  const last = async (id: string) => (await boards(jonas, "GET", `/comments/task/${id}`)).body.data.at(-1).content;
  expect(await last(interrupted)).toContain("Nothing is running on this task.");
  const approval = (await pending(jonas)).find((id: string) => !known.includes(id));
  await jonas.post(`/api/admin/approvals/${approval}/approve`);
  await expect.poll(() => last(waiting)).toContain("`deploy_firmware` is done");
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
  // A day further east, what is due today here is late.
  expect((await work(1440)).buckets.overdue.total).toBeGreaterThan(today.buckets.overdue.total);
});
