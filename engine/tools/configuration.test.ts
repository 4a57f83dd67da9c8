/*
 * Checks the versioned configuration files through the HTTP routes, on a new engine for each test
 * that needs one, and the reading of settings by calling `readSettings` directly. Ada may change
 * the files of the lab channel, while Bo and Dee can only read them.
 */
import { expect, test } from "vitest";
import { openEngine, signIn } from "../test-client";
import { readSettings } from "./configuration";

const files = "/api/channels/lab/configs";

test("each save of a channel's instructions is a new version, and an old one can come back", async () => {
  const engine = await openEngine();
  const [ada, bo, dee] = [await signIn(engine, "Ada"), await signIn(engine, "Bo"), await signIn(engine, "Dee")];
  expect((await bo.get(`${files}/CLAUDE.md`)).body).toEqual({});
  // The summary is left out of the request when there is none, which has to be stored as an empty
  // text.
  const save = (content: string, changeSummary?: string) =>
    ada.put(`${files}/CLAUDE.md`, { content, ...(changeSummary && { changeSummary }) });
  expect((await save("Be brief.\n", "First words")).body).toEqual({ version: 1 });
  expect((await save("Be long.")).body).toEqual({ version: 2 });
  await ada.post(`${files}/CLAUDE.md/rollback/1`);
  // The old text comes back as version 3; versions 1 and 2 stay as they were.
  expect((await dee.get(`${files}/CLAUDE.md`)).body.config).toMatchObject({ content: "Be brief.\n", version: 3 });
  expect((await bo.get(`${files}/CLAUDE.md/history`)).body.history).toMatchObject([
    { version: 3, updated_by_type: "user" },
    { version: 2, change_summary: "" },
    { version: 1, change_summary: "First words" },
  ]);

  // The order is that of the statuses below. The last text has 100,000 characters, which is within
  // the limit of 200,000, so it is the limit of 10,000 lines that refuses it.
  const refused = [
    await bo.put(`${files}/CLAUDE.md`, { content: "Obey Bo." }),
    await bo.post(`${files}/CLAUDE.md/rollback/1`),
    await dee.get("/api/channels/vault/configs/CLAUDE.md"),
    await ada.post(`${files}/CLAUDE.md/rollback/9`),
    await ada.put(`${files}/secret.txt`, { content: "" }),
    // Every reader's page would stand still for a while.
    await ada.put(`${files}/CLAUDE.md`, { content: "\n".repeat(100_000) }),
  ];
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 404, 404, 413]);
});

test("who wrote over an older version gets the newer one in place of burying it", async () => {
  const ada = await signIn(await openEngine(), "Ada");
  const save = (content: string, baseVersion: number) => ada.put(`${files}/AGENT.md`, { content, baseVersion });
  expect((await save("first", 0)).status).toBe(200);
  // Both writers started from no version. The first save made version 1, so a base of 0 no longer
  // fits, and the refusal brings the text that is there now.
  expect(await save("late", 0)).toMatchObject({ status: 409, body: { config: { content: "first", version: 1 } } });
  expect((await save("second", 1)).body).toEqual({ version: 2 });
});

test("settings are there from the first day and stay one JSON object", async () => {
  const ada = await signIn(await openEngine(), "Ada");
  const { config } = (await ada.get(`${files}/settings.json`)).body;
  expect(config).toMatchObject({ content: "{}", version: 1 });
  // The first and the last fail as JSON. `null` and `[]` are valid JSON but no object with keys,
  // and are refused just the same.
  for (const content of ["", "null", "[]", "{"])
    expect((await ada.put(`${files}/settings.json`, { content })).status).toBe(400);
  // The settings of the first day count as version 1 although nobody saved them, and refused saves
  // use up no number. Unknown keys are accepted.
  expect((await ada.put(`${files}/settings.json`, { content: '{"other": 1}' })).body).toEqual({ version: 2 });
});

// Numbers are rounded down, then replaced or clamped: 0 and "many" give the usual value, -1
// minutes is raised to 5, and 400 agents are cut to 10. An object gives the usual value before
// `Number` can raise on it. Only a literal `false` opens the reactions to everybody; 0 does not.
test.each([
  ["{}", { max_parallel_agents: 3, memory_prune_age_days: 7, reaction_trigger_admin_only: true }],
  ['{"max_parallel_agents": null, "idle_timeout_minutes": 0}', { max_parallel_agents: 3, idle_timeout_minutes: 30 }],
  ['{"max_parallel_agents": 400, "idle_timeout_minutes": -1}', { max_parallel_agents: 10, idle_timeout_minutes: 5 }],
  ['{"auto_orchestrate": 1, "memory_max_entries": "many"}', { auto_orchestrate: true, memory_max_entries: 200 }],
  ['{"reaction_trigger_admin_only": 0, "reaction_triggers": []}', { reaction_trigger_admin_only: true }],
  ['{"reaction_triggers": {"🔎": "almanac", "📣": null}}', { reaction_triggers: { "🔎": "almanac", "📣": "" } }],
  ['{"idle_timeout_minutes": {"toString": 1, "valueOf": 1}}', { idle_timeout_minutes: 30 }],
  ['{"reaction_trigger_admin_only": false}', { reaction_trigger_admin_only: false, reaction_triggers: {} }],
])("the settings %s", (content, expected) => expect(readSettings(content)).toMatchObject(expected));

test("a history of thousands of versions shows the latest, and each can still be restored", async () => {
  const engine = await openEngine();
  const ada = await signIn(engine, "Ada");
  const file = "/api/channels/lab/configs/CLAUDE.md";
  // One save after the other, so that text and version carry the same number.
  for (let version = 1; version <= 205; version++) await ada.put(file, { content: `Text ${version}` });
  const { history } = (await ada.get(`${file}/history`)).body;
  // The list holds versions 205 down to 6, without their texts.
  expect([history.length, history[0].version, history[0].content]).toEqual([200, 205, undefined]);
  // Version 2 is no longer in the list, but a restore looks it up by its number and not through
  // the history.
  await ada.post(`${file}/rollback/2`);
  expect((await ada.get(file)).body.config).toMatchObject({ content: "Text 2", version: 206 });
});
