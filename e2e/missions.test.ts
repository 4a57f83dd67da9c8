/*
 * Follows one goal from being set to being completed, across a stop and a new start of the client.
 * Jonas creates the mission in the window, the client is stopped, and the engine's API shows that
 * the work goes on without it. After the restart he approves what waits and completes the mission,
 * and the API confirms the stored result.
 */
import { expect, test } from "vitest";
import { signIn as signInToEngine } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const stage = new Stage({ agentSpeed: 4 });

const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const write = async (field: string, text: string) => {
  await stage.page.locator(`::-p-aria([name="${field}"][role="textbox"])`).click();
  await stage.page.keyboard.type(text);
};
const go = (hash: string) =>
  stage.page.evaluate((to) => {
    location.hash = to;
  }, hash);

test("a goal that is handed over in the evening is found done in the morning, with its proof and what waits", async () => {
  const jonas = stage.engine.people.find(({ name }) => name.startsWith("Jonas"));
  if (!jonas) throw new Error("The sample has no Jonas");
  await signIn(stage.page, jonas.email, jonas.password);
  await seesText(stage.page, "Message");
  await go("#/missions");
  await press("New mission");
  await write("Goal", "A quiet week for the growers");
  await write("Success criteria (optional, one per line)", "Know which stations read too warm\nThe growers were told");
  await press("Create mission");
  const id = await eventually(async () => {
    // The hash ends in the 36-character id only once the mission exists. Until then nothing
    // matches, `found` is undefined and the attempt is repeated.
    const [, found] = /missions\/([\w-]{36})$/.exec(await stage.page.evaluate(() => location.hash)) ?? [];
    expect(found).toBeTruthy();
    return found;
  });
  await stage.client.stop();

  const client = await signInToEngine(stage.engine, "Jonas");
  // The client is stopped, so the pending approval and the artifact have to come from the engine
  // alone.
  await eventually(async () => {
    const { mission } = (await client.get(`/api/user/missions/${id}`)).body;
    expect(mission).toMatchObject({ pending_approvals_total: 1, artifacts: { child_artifact_count: 1 } });
  });

  await stage.startAgain();
  await seesText(stage.page, "Message");
  await go("#/missions");
  await seesText(stage.page, "1 waiting on you");
  await stage.page.locator("::-p-text(A quiet week for the growers)").click();
  // One criterion is met before the approval and the other after it: 1 of 2, then 2 of 2.
  await seesText(stage.page, "1 of 2 met");
  await seesText(stage.page, "Approval requested");
  await press("Approve");
  await seesText(stage.page, "Nothing waiting now");
  await seesText(stage.page, "2 of 2 met");
  await press("Complete mission");
  await write("Summary", "Everybody knows.");
  await stage.page.locator('form[aria-label="Complete mission"] [type="submit"]').click();
  await seesText(stage.page, "Verified");
  const { mission } = (await client.get(`/api/user/missions/${id}`)).body;
  expect(mission).toMatchObject({ status: "completed", operator_summary: "Everybody knows." });
});
