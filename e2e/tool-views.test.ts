/*
 * Four tools are mounted through the host's own calls, not through the menus, and their views are
 * laid out in a grid of two by two. The test then follows the focus between a view and the search,
 * looks for a secret in the files on disk, and signs out to see views and stored partitions
 * disappear. State messages are gathered in a global array inside the page, which later steps read
 * back.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { askHost, freePort, seesText, signIn, signOut } from "./client";
import { eventually, Stage } from "./stage";

const people = [{ email: "ada@example.com", password: "long enough", name: "Ada Lind" }];
const [skarvelPort, n8nPort] = [await freePort(), await freePort()];
const stage = new Stage(
  { isEmpty: true, extra: { people }, tools: { skarvel: skarvelPort, n8n: n8nPort, loomcart: 0, wiki: 0 } },
  { env: { SKARVEL_BASE_URL: `http://127.0.0.1:${skarvelPort}`, N8N_BASE_URL: `http://127.0.0.1:${n8nPort}` } },
);

const hasFocus = () => stage.page.evaluate(() => document.activeElement?.localName);

test("tools open beside each other, signed in, below the search, and the next person finds none of it", async () => {
  const { page, client } = stage;
  await signIn(page, "ada@example.com", "long enough");
  await seesText(page, "Welcome, Ossen");
  await page.evaluate(() => {
    // Listening starts before anything is mounted, so no early state is missed. The prefix tells
    // the shop apart: toContain compares whole entries, so "shop ready" does not count as "ready".
    const seen: string[] = [];
    Reflect.set(globalThis, "seen", seen);
    const host = Reflect.get(globalThis, "qor");
    host.onSkarvelViewState(({ status }: { status: string }) => seen.push(status));
    host.onLoomcartViewState(({ status }: { status: string }) => seen.push(`shop ${status}`));
  });
  // With 440 by 300 pixels, the view at 300, 90 ends at 740, 390, just short of its neighbours at
  // 750 and 400. The click at 400, 250 below therefore lands in the first one.
  const at = (x: number, y: number) => ({ x, y, width: 440, height: 300 });
  const { skarvel = "", n8n = "", loomcart = "", wiki = "" } = stage.engine.tools;
  const signedIn = { ok: true, sso: true, reason: "ok" };
  expect(await askHost(page, "skarvelViewMount", { base: skarvel, rect: at(300, 90) })).toEqual(signedIn);
  expect(await askHost(page, "n8nViewMount", { base: n8n, rect: at(750, 90) })).toEqual(signedIn);
  await askHost(page, "loomcartSetLogin", { id: "shop", password: "wrong" });
  const secret = "only-for-the-shop";
  expect(await askHost(page, "loomcartViewMount", { base: loomcart, rect: at(300, 400), secret })).toEqual({
    ok: true,
  });
  expect(await askHost(page, "wikiViewMount", { base: wiki, rect: at(750, 400) })).toEqual(signedIn);
  await eventually(async () => expect(await page.evaluate(() => Reflect.get(globalThis, "seen"))).toContain("ready"));

  await page.mouse.click(400, 250);
  expect(await hasFocus()).toBe("tamberlyn-view");
  // The shortcut is pressed while a view holds the focus, and must still reach the search of the
  // main window. Escape has to give the focus back to the view.
  await page.keyboard.down("Control");
  await page.keyboard.press("k");
  await page.keyboard.up("Control");
  await eventually(async () => expect(await hasFocus()).toBe("input"));
  await page.keyboard.press("Escape");
  await eventually(async () => expect(await hasFocus()).toBe("tamberlyn-view"));

  await eventually(async () =>
    expect(await page.evaluate(() => Reflect.get(globalThis, "seen"))).toContain("shop ready"),
  );
  // The browser's list of open pages goes when it ends.
  const cached = readdirSync(join(client.dataFolder, "partitions"), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.parentPath.endsWith("Sessions"))
    .map(({ parentPath, name }) => join(parentPath, name));
  expect(cached.filter((path) => readFileSync(path).includes(secret))).toEqual([]);

  const stored = () => readdirSync(join(client.dataFolder, "partitions")).length;
  // Four tools were mounted, and as many folders are expected before the sign-out.
  expect(stored()).toBe(4);
  await signOut(page);
  expect(await page.evaluate(() => document.querySelectorAll("tamberlyn-view").length)).toBe(0);
  expect(stored()).toBe(0);
});
