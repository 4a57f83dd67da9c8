/*
 * Links a channel to the outside in both directions: a device posts through a connector's address,
 * and a chat room exchanges messages with the channel. The page creates the connector and the
 * account link, while `post` plays the outside senders and `/state` of the stage's chat service
 * shows what reached the room. Messages of a linked and an unlinked author show how each is named
 * in the channel.
 */
import { expect, test } from "vitest";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";
import { messageWith, openChannel, write } from "./together-window";

const stage = new Stage({ agentSpeed: 100, tools: { telegram: 0 } });
const press = (name: string, role = "button") =>
  stage.page.locator(`::-p-aria([name="${name}"][role="${role}"])`).click();
const post = (url: string, body: object) =>
  fetch(url, { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) });

test("a rain gauge and somebody on the hill write into a channel, and hear from it", async () => {
  const { page, engine } = stage;
  const ines = engine.people.find(({ name }) => name.startsWith("Ines"));
  await signIn(page, ines?.email ?? "", ines?.password ?? "");
  await openChannel(page, "frost-alerts");
  await press("Connectors", "tab");
  await press("New Connector");
  await page.locator('[aria-label="Connector name"]').fill("Rain gauge");
  await press("Create");
  await seesText(page, "its token is shown only once");
  // The address has to be read now, while it is still on screen. The token in it is all that the
  // sender presents, as `post` adds no other credentials.
  const address =
    /http\S+\?token=[\w-]{43}/.exec(await page.$eval(".joins", (tab) => tab.textContent ?? ""))?.[0] ?? "";
  expect((await post(address, { message: "4 mm since midnight" })).status).toBe(200);

  await press("Link my Telegram account");
  const instruction = await page.waitForSelector("[data-testid=telegram-link-instruction]");
  const code = await instruction?.evaluate(({ textContent }) => /\/link \S+/.exec(textContent)?.[0]);
  const room = "-1002218840017";
  const say = (text = "", author = "IH") => post(`${engine.tools.telegram}/write`, { room, author, text });
  const hears = (text: string) =>
    eventually(async () => expect(await (await fetch(`${engine.tools.telegram}/state`)).text()).toContain(text));
  // This author stays unlinked, so the channel shows the name as a prefix in the text. `say(code)`
  // ties the default author `IH` to the page's user, under whose name the later message appears.
  await say("The nets are closed", "Marta");
  await say(code);
  await hears("posted as Ines Haverkamp");
  await press("I have sent it");
  await page.waitForSelector("[data-testid=telegram-linked]");

  await press("Messages", "tab");
  await messageWith(page, "4 mm since midnight");
  await messageWith(page, "Marta: The nets are closed");
  await say("The lower gate is icy");
  const row = await messageWith(page, "The lower gate is icy");
  expect(await row.evaluate(({ textContent }) => textContent)).toContain("Ines Haverkamp");
  await write(page, "Does anybody have salt?");
  await hears("Ines Haverkamp: Does anybody have salt?");
});
