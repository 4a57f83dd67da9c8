/*
 * Drives the app routes from outside, over the sample workspace: screens and search, registering
 * and removing, submitting to the catalogue, and clashes between agents' names. One person acts as
 * the administrator, and the others show what is refused to ordinary members or to a second
 * submitter. Each test opens an engine of its own, but within a test the steps build on one
 * another and must keep their order.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { openSample, signIn } from "../test-client";

test("an app's screen comes with its hash, as long as the app is enabled; its agent searches", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { installs } = (await jonas.get("/api/user/apps/enabled")).body;
  const { apps } = (await jonas.get("/api/user/apps/catalog")).body;
  const diary = installs.find(({ appId }: { appId: string }) => appId === "frost-diary");
  // The install keeps the hash of the manifest that it came from, so the sample's two records have
  // to agree.
  expect(apps.map(({ manifestHash }: { manifestHash: string }) => manifestHash)).toContain(diary.manifestHash);

  const { resource } = (await jonas.get("/api/user/apps/knowledge/ui-resource")).body;
  expect(resource).toMatchObject({ appId: "knowledge", resourceUri: "ui://knowledge/results" });
  // Hashed here with Node's own function, so that a mistake in the app's helper would show.
  expect(createHash("sha256").update(resource.html).digest("hex")).toBe(resource.sha256);
  // It is there, but switched off.
  expect((await jonas.get("/api/user/apps/barrel-book/ui-resource")).status).toBe(404);

  const reply = await jonas.chat("app-knowledge-librarian", "how do I read a station by hand?");
  const found = reply.events.find(({ type }) => type === "tool-output-available");
  // The output is text between marks, not an object, hence the search for a title inside it.
  expect(found?.output).toContain("How to read a station by hand");
});

test("an administrator adds an app as it was read, and takes it away; its agent keeps its name and its talk", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const registry = "/api/admin/registry";
  const { apps } = (await jonas.get("/api/user/apps/catalog")).body;
  const { manifestHash } = apps.find(({ id }: { id: string }) => id === "barrel-book");
  // Returns the whole response, since the refusals below are told by status and the successes by
  // body.
  const prepare = (person: typeof jonas, hash: string) =>
    person.post(`${registry}/app-installs/barrel-book/prepare`, { manifestHash: hash });
  const statusOf = async (app: string) =>
    (await ines.get("/api/user/apps/enabled")).body.installs.find(({ appId }: { appId: string }) => appId === app)
      ?.status;
  // The member is refused for who she is, the administrator for a hash that doesn't fit the
  // manifest.
  expect([(await prepare(ines, manifestHash)).status, (await prepare(jonas, "another")).status]).toEqual([403, 409]);

  const [entry] = (await prepare(jonas, manifestHash)).body.entryIds;
  // Preparing again gives the same entry, as the register looks for the source and external id
  // before it adds one.
  expect((await prepare(jonas, manifestHash)).body.entryIds).toEqual([entry]);
  // Registering alone enables nothing; the install changes once the entry is materialised.
  expect(await statusOf("barrel-book")).toBe("disabled");
  await jonas.post(`${registry}/${entry}/materialize`, { mcpSecrets: {} });
  expect(await statusOf("barrel-book")).toBe("enabled");

  // The "app:" in front ties an entry to its app; without it, materialising is refused.
  const source = "app:dev.tamberlyn.loomcart";
  const keeper = { source, external_id: "assistant", name: "Loomcart" };
  const isThere = async () => JSON.stringify((await jonas.get("/api/user/agents")).body).includes("loomcart-assistant");
  // Looked up anew for each removal, because an entry that is added again gets a new id.
  const entryOf = async () => (await jonas.get(`${registry}?source=${source}`)).body.entries[0].id;
  const remove = async (intent: string) => {
    const id = await entryOf();
    // This must come before the entry is deleted: it needs the entry to find the agent, and it
    // sets the reconnect mark that the deletion then reads.
    await jonas.send("DELETE", `${registry}/${id}/materialize${intent}`);
    await jonas.send("DELETE", `${registry}/${id}`);
    return [await statusOf("dev.tamberlyn.loomcart"), await isThere()];
  };
  // With the mark set, deleting the entry leaves both the app and its agent as they were.
  expect(await remove("?intent=reconnect")).toEqual(["enabled", true]);
  await jonas.post(`${registry}/manual`, keeper);
  // The entry added anew carries no mark, so the agent is archived and the app, left without
  // entries, is disabled.
  expect(await remove("")).toEqual(["disabled", false]);
  const { id } = (await jonas.post(`${registry}/manual`, keeper)).body;
  await jonas.post(`${registry}/${id}/materialize`, { mcpSecrets: {} });
  // The slug is the same as before, so the archived agent is made active again instead of a second
  // one being made.
  expect(await isThere()).toBe(true);
});

test("an app gets into the catalogue by an administrator's word, and under nobody else's name", async () => {
  const engine = await openSample();
  const [jonas, ines, leila] = [
    await signIn(engine, "Jonas"),
    await signIn(engine, "Ines"),
    await signIn(engine, "Leila"),
  ];
  // Claims a verified publisher on purpose: the catalogue must not take that over, as the end of
  // the test checks.
  const manifest = {
    ...{ id: "grower.notes", name: "Grower notes", version: "1.0.0" },
    ...{ publisher: { id: "kellerwart", verified: true } },
    agentCapabilities: { agents: [{ externalId: "scribe", name: "Note keeper" }] },
  };
  const submit = async (person: typeof jonas, changes = {}) => {
    const { status, body } = await person.post("/api/apps/submit", { manifest: { ...manifest, ...changes } });
    return status === 200 ? body : [status, body.details ?? body.error];
  };
  // Both faults come in one answer, so whoever submits can mend them together.
  expect(await submit(ines, { id: "dev.tamberlyn.wiki", version: "1" })).toEqual([
    400,
    ["id: belongs to an app that comes with the client", "version: is no version such as 1.0.0"],
  ]);
  expect(await submit(ines, { id: "frost-diary" })).toEqual([409, "An app of somebody else has this id."]);
  const wrong = await submit(ines, { name: "Grower nots" });
  const { submissionId } = await submit(ines);
  // The same manifest from the same person gives back the waiting submission, not a second one.
  expect(await submit(ines)).toMatchObject({ submissionId, deduped: true });
  // A new version doesn't help: the id is held by the first submitter even before approval.
  expect(await submit(leila, { version: "1.0.1" })).toEqual([409, "An app of somebody else has this id."]);

  const approve = (person: typeof jonas, id = submissionId) => person.post(`/api/admin/app-submissions/${id}/approve`);
  // Approved after it, what was corrected would take its place.
  expect((await approve(jonas, wrong.submissionId)).status).toBe(404);
  // The calls run from left to right, so the last one meets a submission that is already approved.
  expect([(await approve(ines)).status, (await approve(jonas)).status, (await approve(jonas)).status]).toEqual([
    403, 200, 409,
  ]);
  const { apps } = (await ines.get("/api/user/apps/catalog")).body;
  expect(apps.find(({ id }: { id: string }) => id === manifest.id)).toMatchObject({
    name: "Grower notes",
    publisher: { id: expect.stringMatching(/^community\.ines/), verified: false },
    agents: [{ externalId: "scribe", name: "Note keeper" }],
  });
});

// Slugs turn whatever isn't a letter or digit into single hyphens and drop those at the ends.
// "knowledge-librarian" with "-" therefore gives "app-knowledge-librarian", the agent that the
// first test talks to.
test("an app takes over no agent whose name reads like that of its own", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const add = async (id: string, externalId: string) => {
    const manifest = { id, name: id, version: "1.0.0", agentCapabilities: { agents: [{ externalId }] } };
    const { submissionId } = (await ines.post("/api/apps/submit", { manifest })).body;
    await jonas.post(`/api/admin/app-submissions/${submissionId}/approve`);
    const { apps } = (await jonas.get("/api/user/apps/catalog")).body;
    const { manifestHash } = apps.find((app: { id: string }) => app.id === id);
    const { status, body } = await jonas.post(`/api/admin/registry/app-installs/${id}/prepare`, { manifestHash });
    // A refused preparation brings no ids, and then nothing is materialised.
    for (const entry of body.entryIds ?? [])
      await jonas.post(`/api/admin/registry/${entry}/materialize`, { mcpSecrets: {} });
    return status;
  };
  // One of the client's own, one that runs outside, and one of somebody else's app.
  expect(await add("knowledge-librarian", "-")).toBe(409);
  // This name reads like the slug "app-frost-scribe", which the app "frost" would need for its
  // "scribe".
  const outside = { name: "App Frost Scribe", provider: "Somebody", endpointUrl: "https://agent.example/" };
  expect((await jonas.post("/api/external-agents/bots", { ...outside, availability: "open" })).status).toBe(201);
  expect(await add("frost", "scribe")).toBe(409);
  // Both ids give "app-grower-notes-scribe", so the one that was added first keeps it.
  expect([await add("grower.notes", "scribe"), await add("Grower-notes", "scribe")]).toEqual([200, 409]);
});
