/*
 * Turns a channel message into an automation through the dialog, then has a second person set it
 * off. The trigger is sent over that person's own socket, while the question and the reply to it
 * go through the window. The resulting task is read from the engine, not from the page.
 */
import { expect, test } from "vitest";
import { signIn as signInToEngine } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";
import { choose, messageWith, openChannel, pressOn, THREAD_BOX, type } from "./together-window";

const stage = new Stage({ agentSpeed: 50 });
const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

test("a message becomes an automation; the next one like it asks in the channel, and a yes makes its task", async () => {
  const { page, engine } = stage;
  const jonas = engine.people.find(({ name }) => name.startsWith("Jonas"));
  await signIn(page, jonas?.email ?? "", jonas?.password ?? "");
  await seesText(page, "Jonas Ekdahl");
  await openChannel(page, "frost-alerts");
  await pressOn(await messageWith(page, "Three growers on the north slope"), "More actions");
  await choose(page, "Automate this event...");
  await seesText(page, "Run a flow every time");
  // The flows may arrive after the dialog does, and a choice that is not there yet can't be
  // selected.
  await page.waitForSelector('option[value="flow_frost_night"]');
  await page.select(".automate-dialog select", "flow_frost_night");
  await seesText(page, "Calls tool send_sms");
  await page.locator('::-p-aria([name="Only when the message contains"])').fill("north slope");
  await page.locator(".consent-card input").click();
  await press("Create automation");
  await seesText(page, "Automation created for new messages in #frost-alerts.");
  await press("Done");

  const ines = await signInToEngine(engine, "Ines");
  const socket = await ines.socket("frost-alerts");
  // Written in capitals although the condition is "north slope", so the match must not depend on
  // case.
  socket.send({ type: "message", content: "Frost on the NORTH SLOPE" });
  await pressOn(await messageWith(page, "Shall I text the growers?"), "Reply in thread");
  await type(page, "Yes, all of them", THREAD_BOX);
  await page.keyboard.press("Enter");
  // The task is made some time after the reply is sent, so the list is asked for repeatedly.
  await eventually(async () => {
    const { tasks } = (await ines.get("/api/channels/frost-alerts/tasks")).body;
    expect(tasks[0]).toMatchObject({ title: "Frost on the NORTH SLOPE", status: "pending" });
  });
});
