/*
 * Drives one signed-in page through a task's inspector and through a board that the page connects
 * to itself, while other sessions change the same task over the engine's interface. Both tests
 * share the stage and run in order: the second does not sign the page in, but goes on with what
 * the first left there.
 */
import { expect, test } from "vitest";
import { signIn as signInToEngine } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

/**
 * Made at the top level because its constructor registers the hooks that start and stop
 * everything; engine and page exist only inside the tests.
 */
const stage = new Stage({ agentSpeed: 20 });
/**
 * Matches name and role together, which keeps the tab "Approvals" apart from the button "Approve".
 */
const press = (name: string, role = "button") =>
  stage.page.locator(`::-p-aria([name="${name}"][role="${role}"])`).click();

test("a task that a message names is talked about with an agent, and its plan decided; others see it at once", async () => {
  const { page, engine } = stage;
  const jonas = engine.people.find(({ name }) => name.startsWith("Jonas"));
  if (!jonas) throw new Error("The sample has no Jonas");
  const ines = await signInToEngine(engine, "Ines");
  // The interface looks the task up by its key here, but the later calls need its id.
  const { id } = (await ines.get("/api/crewline/tasks/key/TASK-214")).body.data;
  const socket = await ines.socket("frost-alerts");
  socket.send({ type: "message", content: "How far is TASK-214 by now?" });
  await socket.next("message");

  await signIn(page, jonas.email, jonas.password);
  await seesText(page, "Message");
  await page.locator(".sidebar .row ::-p-text(frost-alerts)").click();
  await page.locator(".object-chip ::-p-text(TASK-214)").click();
  await seesText(page, "take station 14 first.");
  await page.locator('::-p-aria([name="Add a comment"])').click();
  await page.keyboard.type("Look at this, @alm");
  await page.keyboard.press("Enter");
  await page.keyboard.type("please.");
  await page.keyboard.down("Control");
  await page.keyboard.press("Enter");
  await page.keyboard.up("Control");
  await seesText(page, "picked this up");

  await press("Approvals", "tab");
  await seesText(page, "Three stations at a time");
  await press("Approve");
  // The click returns before the decision has reached the engine, so the plan is asked for again
  // until the expectation holds.
  await eventually(async () => {
    const { data } = (await ines.get(`/api/crewline/plans/task/${id}`)).body;
    expect(data).toContainEqual(expect.objectContaining({ status: "approved", reviewedBy: jonas.name }));
  });
  await ines.put(`/api/crewline/tasks/${id}`, { status: "blocked" });
  await seesText(page, "Blocked", 3000);

  // The editor has to be open before the description changes underneath it: a second session of
  // the same user saves another text, and the page must warn before it replaces that.
  await press("Edit description");
  await (await signInToEngine(engine, "Jonas")).put(`/api/crewline/tasks/${id}`, { description: "Only four" });
  await seesText(page, "Saving replaces what they wrote");
  // A threshold of 1 asks for the buttons to be wholly in view. If they are absent, the value is
  // undefined and the expectation fails too.
  const answers = await page.$(".task-about > .acts");
  expect(await answers?.isIntersectingViewport({ threshold: 1 })).toBe(true);
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.waitForFunction(() => !document.querySelector(".task-inspector"));
});

test("a service that the user names is reached by the page itself, with a token that the page never holds", async () => {
  const { page, engine } = stage;
  const { token } = await signInToEngine(engine, "Ines");
  // Written before the reload, so that the page finds the setting when it starts.
  await page.evaluate(() => localStorage.setItem("qor.crewline.useProxy", "0"));
  await page.reload();
  await page.locator('.rail [aria-label^="Crewline"]').click();
  await page.locator(".board-connect input[type=url]").fill(`${stage.wire.url}/api/crewline`);
  await page.locator(".board-connect input[type=password]").click();
  await page.keyboard.sendCharacter(token ?? "");
  await press("Connect");
  await page.locator("::-p-text(Night alert in three languages)").click();
  await seesText(page, "No comments yet.");
  // Keys and values are searched as one string, so the token would be found wherever in the
  // storage it stood.
  expect(await page.evaluate(() => JSON.stringify(Object.entries(localStorage)))).not.toContain(token);
});
