/*
 * Drives the admin routes of workflows through a signed-in test client: saving, validating,
 * dry-running, activating and deleting. Each test opens a sample engine of its own, creates an
 * empty workflow with openFlow and then replaces its content by PUT, so no test depends on
 * another. Two kinds of checks answer: validation looks at the drawing alone, the dry run also at
 * the channels, tools and people of the engine.
 */
import { expect, test } from "vitest";
import { openSample, signIn, type TestClient } from "../test-client";

const node = (id: string, type: string, data: object = {}) => ({ id, type, position: { x: 0, y: 0 }, data });
const edge = (source: string, target: string, label?: string) => ({ id: `${source}-${target}`, source, target, label });

async function openFlow(boss: TestClient, agent = "almanac") {
  const { flow } = (await boss.post(`/api/admin/agents/${agent}/flows`, { name: "Frost" })).body;
  return `/api/admin/flows/${flow.id}`;
}

test("a workflow is checked before it is active, and a change makes it a draft again", async () => {
  const engine = await openSample();
  const [boss, ines] = [await signIn(engine, "Maximiliane"), await signIn(engine, "Ines")];
  const path = await openFlow(boss);
  expect((await ines.get(path)).status).toBe(403);
  const draft = {
    name: "Frost",
    description: "For the nights",
    nodes: [node("s", "start"), node("p", "post_message", { label: "Tell", channel_id: "gone", own: [1] })],
    edges: [edge("s", "p")],
    entry_node_id: "s",
    execution_mode: "dag",
  };
  await boss.put(path, draft);
  // Activating validates before it tries a dry run, so the missing text is reported and the
  // missing channel is not yet.
  const refused = await boss.post(`${path}/activate`);
  expect(refused).toMatchObject({ status: 422, body: { validation: { errors: ["“Tell” needs a text."] } } });
  draft.nodes[1] = node("p", "post_message", { label: "Tell", channel_id: "gone", post_content: "Brr", own: [1] });
  await boss.put(path, draft);
  // The channel is still gone, but that is no fault of the drawing: validation passes and the dry
  // run finds it.
  expect((await boss.post(`${path}/validate`)).status).toBe(200);
  const { errors } = (await boss.post(`${path}/dry-run`)).body.dryRun;
  expect(errors).toEqual(["The channel of “Tell” is archived or gone."]);
  const { channels } = (await boss.get("/api/admin/channels")).body;
  // This changes the step inside of draft itself, so the comparison of nodes after activation
  // expects the real channel.
  Object.assign(draft.nodes[1]?.data ?? {}, { channel_id: channels[0].id });
  await boss.put(path, draft);
  expect((await boss.post(`${path}/activate`)).status).toBe(200);

  const active = (await boss.get(path)).body.flow;
  expect(active).toMatchObject({ status: "active", nodes: draft.nodes, spec_hash: expect.any(String) });
  await boss.put(path, draft);
  expect((await boss.get(path)).body.flow.status).toBe("active");
  // An undefined description drops out of the JSON that is sent and ends up as null. That counts
  // as a change and makes a draft, while spec_hash stays that of the last activation.
  await boss.put(path, { ...draft, description: undefined });
  const changed = (await boss.get(path)).body.flow;
  expect(changed).toMatchObject({ status: "draft", description: null, spec_hash: active.spec_hash });
  const { flows } = (await boss.get("/api/admin/agents/almanac/flows")).body;
  expect(JSON.parse(flows.at(-1).nodes)).toHaveLength(2);
  await boss.send("DELETE", path);
  expect((await boss.get(path)).status).toBe(404);
});

test("who has changed an older version hears of the later one, and whoever sends the same again does not", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const path = await openFlow(boss);
  const save = async (id: string, baseVersion?: number) =>
    (await boss.put(path, { name: "Frost", nodes: [node(id, "start")], edges: [], baseVersion })).status;
  expect((await boss.get(path)).body.flow.version).toBe(0);
  // The first save makes version 1. The second sends equal content, which passes before versions
  // are compared. “b” on base 0 meets version 1 and gets 409; on base 1 it is saved as version 2.
  expect([await save("a", 0), await save("a", 0), await save("b", 0), await save("b", 1)]).toEqual([
    200, 200, 409, 200,
  ]);
  await boss.post(`${path}/activate`);
  expect((await boss.get(path)).body.flow).toMatchObject({ status: "active", version: 2 });
  expect(await save("c")).toBe(200);
});

// Both names exist on Object.prototype, so a lookup in a plain object would find something that
// nobody has put there. The first row has the bad id, the second the bad type.
test.each([
  ["constructor", "end"],
  ["a", "toString"],
])("a step is not called %s, of the kind %s: it would never run", async (id, type) => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const path = await openFlow(boss);
  expect((await boss.put(path, { name: "Frost", nodes: [node(id, type)], edges: [] })).status).toBe(400);
});

test("a workflow that holds everybody up is refused, and one with thousands of faults names some", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const path = await openFlow(boss);
  const save = (data: object) =>
    boss.put(path, { name: "Frost", nodes: [node("p", "parallel", data)], edges: [edge("p", "p")] });
  expect((await save({ label: "a".repeat(500_000) })).status).toBe(413);
  // 400,000 letters and 30,000 times “{},” with its three characters make about 490,000, just
  // under the limit of 500,000.
  expect((await save({ label: "a".repeat(400_000), branches: Array(30_000).fill({}) })).status).toBe(200);
  const { errors } = (await boss.post(`${path}/validate`)).body.validation;
  // The list is cut at 100 faults, and the long label must not stand in them at full length.
  expect([errors.length, JSON.stringify(errors).length < 50_000]).toEqual([100, true]);
});

test("says before the first night what a workflow would never do", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const path = await openFlow(boss);
  const nodes = [
    node("if", "expression_branch", { label: "Cold?", expression: "1" }),
    node("sms", "tool_call", { label: "Text them", tool_name: "Send SMS", tool_args: { text: "{{wether}}" } }),
    node("t", "create_task", { label: "Look", channel_id: "ch_frost-alerts", title: "Go", assign_to: "Nobody" }),
    node("get", "http_request", { url: "https://weather.example", headers: { Authorization: "Bearer {{token}}" } }),
  ];
  await boss.put(path, { name: "Frost", nodes, edges: [edge("if", "sms", "wake"), edge("sms", "get")] });
  const { validation } = (await boss.post(`${path}/validate`)).body;
  // The unknown tool and the unknown person are not named here, as it takes the engine to notice
  // them.
  expect(validation.errors).toEqual([
    "“Cold?” never takes its branch “wake”. It has to be called yes or no.",
    "“Look” is never reached: no step leads to it.",
  ]);
  const { dryRun } = (await boss.post(`${path}/dry-run`)).body;
  expect(dryRun.errors[0]).toMatch(/no tool Send SMS, which “Text them” calls.*send_sms/);
  expect(dryRun.errors.slice(1)).toEqual([
    "“Text them” uses {{wether}}, which nothing fills in.",
    "Nobody, who is to do “Go”, is not in the channel of “Look”.",
  ]);
});
