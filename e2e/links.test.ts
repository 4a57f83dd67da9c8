import { once } from "node:events";
import { request as httpRequest } from "node:http";
import { request as httpsRequest } from "node:https";
import { afterAll, expect, test } from "vitest";
import { askHost, seesText, signOut } from "./client";
import { Stage } from "./stage";
import { systemBrowser } from "./system-browser";
import { openChannel, write } from "./together-window";

const browser = systemBrowser();
const stage = new Stage({ agentSpeed: 1000 }, { env: browser.env });
afterAll(browser.forget);

/** Fills in the page that the system's browser was sent to, and gives the address to which that leads back. */
async function submit(address: string, fields: Record<string, string>): Promise<string> {
  const url = new URL(address);
  const isSecure = url.protocol === "https:";
  const headers = { "Content-Type": "application/x-www-form-urlencoded" };
  const options = { method: "POST", headers, ...(isSecure && { ca: stage.engine.certificate }) };
  const request = (isSecure ? httpsRequest : httpRequest)(url, options);
  // `state` goes back unchanged beside the fields, since it ties the answer to the request that
  // was begun.
  request.end(String(new URLSearchParams({ state: url.searchParams.get("state") ?? "", ...fields })));
  const [reply] = await once(request, "response");
  // Nobody reads the body, but it has to be drained for the connection to be released.
  reply.resume();
  return reply.headers.location;
}

/**
 * Without a channel on screen this gives "", so a poll goes on instead of failing.
 */
const channelOnScreen = () =>
  stage.page.$eval(".channel-view .head-title", (title) => title.textContent ?? "").catch(() => "");

test("a person signs in with Slack", async () => {
  await stage.page.locator("button::-p-text(Sign in with Slack)").click();
  const jonas = stage.engine.people.find(({ role }) => role === "admin");
  if (!jonas) throw new Error("the sample workspace has no administrator");
  const { email, password, name } = jonas;
  const back = await submit(await browser.next(), { email, password });
  expect(await stage.client.launchAgain(back)).toBe(0);
  await seesText(stage.page, name);
});

test("a person connects an account that an agent needs", async () => {
  await openChannel(stage.page, "office");
  await write(stage.page, "@almanac connect your archive");
  await stage.page.locator("button::-p-text(Connect Weather Archive)").click();
  const back = await submit(await browser.next(), { account: "halmwetter" });
  expect(await stage.client.launchAgain(back)).toBe(0);
  await seesText(stage.page, "Connected.");
});

test("a link opens its place: in the running program, and in one that it starts", async () => {
  expect(await stage.client.launchAgain("qor://channel/suppliers")).toBe(0);
  await expect.poll(channelOnScreen).toContain("suppliers");

  await stage.client.stop();
  await stage.startAgain({ args: ["qor://channel/orders"] });
  await expect.poll(channelOnScreen).toContain("orders");
  // The link that started the program was already handed over, so nothing is left to drain.
  expect(await askHost(stage.page, "deepLinkReady")).toEqual({ ok: true, drained: false });

  await stage.client.stop();
  await stage.startAgain({ args: ["qor://run/abcdef123456"] });
  await seesText(stage.page, "or it no longer exists");
});

test("of two starts at once one opens the program, and the link of either arrives", async () => {
  await stage.client.stop();
  await stage.startAgain({ twin: ["qor://channel/hiring-field-engineer"] });
  await expect.poll(channelOnScreen).toContain("hiring");
  // Just one of the two may give way. Without any such line `match` gives null, and the check
  // fails as well.
  expect(stage.client.log().match(/Another instance is running/g)).toHaveLength(1);
  await signOut(stage.page);
});
