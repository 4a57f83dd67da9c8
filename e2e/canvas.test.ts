/*
 * Checks that an unsaved canvas draft survives the killing of the client and is merged with
 * another person's edit on saving. One person works through the client's page, the other through
 * the engine's HTTP API while that client is down. The order matters: the draft must be based on
 * the text saved first, and the other change must come between the crash and the restart.
 */
import { expect, test } from "vitest";
import { signIn as signInToEngine } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const ben = { name: "Ben Oduya", email: "ben@test.example", password: "correct horse" };
const stage = new Stage({
  isEmpty: true,
  extra: { people: [ada, ben], channels: [{ name: "greenhouse", members: [ada.email, ben.email] }] },
});

const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"])`).click();
const openCanvases = async () => {
  await stage.page.locator("::-p-text(greenhouse)").click();
  await press("Canvas");
};
/**
 * Control and Home put the caret before the existing text, so new lines land at the top, away from
 * the line that the other person appends.
 */
const writeFirst = async (text: string) => {
  await stage.page.locator(".canvas-halves textarea").click();
  await stage.page.keyboard.down("Control");
  await stage.page.keyboard.press("Home");
  await stage.page.keyboard.up("Control");
  await stage.page.keyboard.type(text);
};

test("what was typed in a canvas outlives a crash, and is saved together with what somebody else changed", async () => {
  await signIn(stage.page, ada.email, ada.password);
  await openCanvases();
  await press("Create your first canvas");
  await stage.page.keyboard.type("Watering");
  await stage.page.keyboard.press("Enter");
  await press("Edit");
  await writeFirst("Monday: Ada");
  await press("Save");
  await seesText(stage.page, "Monday: Ada");

  await press("Edit");
  await writeFirst("Before: read the meter\n");
  await eventually(async () => expect(await stage.page.$(".canvas-facts .tone-attention")).toBeTruthy());
  await stage.client.crash();
  const bens = await signInToEngine(stage.engine, "Ben Oduya");
  const path = "/api/channels/greenhouse/canvases";
  const [{ id }] = (await bens.get(path)).body.canvases;
  const canvas = async () => (await bens.get(`${path}/${id}`)).body.canvas;
  const { title, content } = await canvas();
  await bens.put(`${path}/${id}`, { title, content: `${content}\nTuesday: Ben` });

  await stage.startAgain();
  await openCanvases();
  await stage.page.locator(".shelf-item").click();
  await seesText(stage.page, "unsaved draft");
  await press("Edit");
  await press("Save");
  // The common base is "Monday: Ada"; the draft adds a line above it, the other edit one below,
  // and the saved text has to hold all three.
  await eventually(async () =>
    expect((await canvas()).content).toBe("Before: read the meter\nMonday: Ada\nTuesday: Ben"),
  );
});
