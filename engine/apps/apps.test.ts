import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { openSample, signIn } from "../test-client";

test("an app's screen comes with its hash, as long as the app is enabled; its agent searches", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { installs } = (await jonas.get("/api/user/apps/enabled")).body;
  const { apps } = (await jonas.get("/api/user/apps/catalog")).body;
  const diary = installs.find(({ appId }: { appId: string }) => appId === "frost-diary");
  expect(apps.map(({ manifestHash }: { manifestHash: string }) => manifestHash)).toContain(diary.manifestHash);

  const { resource } = (await jonas.get("/api/user/apps/knowledge/ui-resource")).body;
  expect(resource).toMatchObject({ appId: "knowledge", resourceUri: "ui://knowledge/results" });
  expect(createHash("sha256").update(resource.html).digest("hex")).toBe(resource.sha256);
  // It is there, but switched off.
  expect((await jonas.get("/api/user/apps/barrel-book/ui-resource")).status).toBe(404);

  const reply = await jonas.chat("app-knowledge-librarian", "how do I read a station by hand?");
  const found = reply.events.find(({ type }) => type === "tool-output-available");
  expect(found?.output).toContain("How to read a station by hand");
});

test("an administrator adds an app as it was read, and takes it away; its agent keeps its name and its talk", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const registry = "/api/admin/registry";
  const { apps } = (await jonas.get("/api/user/apps/catalog")).body;
  const { manifestHash } = apps.find(({ id }: { id: string }) => id === "barrel-book");
  const prepare = (person: typeof jonas, hash: string) =>
    person.post(`${registry}/app-installs/barrel-book/prepare`, { manifestHash: hash });
  const statusOf = async (app: string) =>
    (await ines.get("/api/user/apps/enabled")).body.installs.find(({ appId }: { appId: string }) => appId === app)
      ?.status;
  expect([(await prepare(ines, manifestHash)).status, (await prepare(jonas, "another")).status]).toEqual([403, 409]);

  const [entry] = (await prepare(jonas, manifestHash)).body.entryIds;
  expect((await prepare(jonas, manifestHash)).body.entryIds).toEqual([entry]);
  expect(await statusOf("barrel-book")).toBe("disabled");
  await jonas.post(`${registry}/${entry}/materialize`, { mcpSecrets: {} });
  expect(await statusOf("barrel-book")).toBe("enabled");

  const source = "app:dev.tamberlyn.loomcart";
  const keeper = { source, external_id: "assistant", name: "Loomcart" };
  const isThere = async () => JSON.stringify((await jonas.get("/api/user/agents")).body).includes("loomcart-assistant");
  const entryOf = async () => (await jonas.get(`${registry}?source=${source}`)).body.entries[0].id;
  const remove = async (intent: string) => {
    const id = await entryOf();
    await jonas.send("DELETE", `${registry}/${id}/materialize${intent}`);
    await jonas.send("DELETE", `${registry}/${id}`);
    return [await statusOf("dev.tamberlyn.loomcart"), await isThere()];
  };
  expect(await remove("?intent=reconnect")).toEqual(["enabled", true]);
  await jonas.post(`${registry}/manual`, keeper);
  expect(await remove("")).toEqual(["disabled", false]);
  const { id } = (await jonas.post(`${registry}/manual`, keeper)).body;
  await jonas.post(`${registry}/${id}/materialize`, { mcpSecrets: {} });
  expect(await isThere()).toBe(true);
});
