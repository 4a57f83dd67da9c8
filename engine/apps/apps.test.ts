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
