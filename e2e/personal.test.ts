/*
 * Follows one user through a single page while a second user acts on the engine directly, without
 * a window. The steps form a chain: the message that is sent first gives the mention, the mention
 * is saved and leads to the channel, and the saved entry is then found and marked as done. The
 * last part finds a channel that the user does not belong to, asks about it and joins it.
 */
import { expect, test } from "vitest";
import { signIn as signInToEngine } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { Stage } from "./stage";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const ben = { name: "Ben Oduya", email: "ben@test.example", password: "correct horse" };
const stage = new Stage({
  isEmpty: true,
  extra: {
    people: [ada, ben],
    channels: [
      { name: "greenhouse", members: [ada.email, ben.email] },
      { name: "harvest", members: [ben.email] },
    ],
  },
});

/** Presses the control that a user would look for by its name. */
const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"])`).click();
/**
 * Compares the end of the title, so anything drawn before the name does not matter. While the
 * element is missing the result is undefined and the wait goes on.
 */
const seesTitle = (title: string) =>
  stage.page.waitForFunction(
    (wanted: string) => document.querySelector(".head-title")?.textContent?.endsWith(wanted),
    {},
    title,
  );

test("a mention leads to its message, what is saved waits under Later, and a channel is found, asked about and joined", async () => {
  const { page, engine } = stage;
  const bens = await signInToEngine(engine, "Ben Oduya");
  const socket = await bens.socket("greenhouse");
  socket.send({ type: "message", content: "@ada-lind the third row needs water" });
  // Waits for a message event on the socket before Ada signs in, so that the mention does not race
  // with her sign-in.
  await socket.next("message");
  await signIn(page, ada.email, ada.password);
  await seesText(page, ada.name);

  await page.locator('.rail [aria-label^="Activity"]').click();
  await seesText(page, "mentioned you");
  await press("Save for later");
  await seesText(page, "Saved for later");
  await press("Jump to message");
  await seesTitle("greenhouse");
  await seesText(page, "the third row needs water");

  await page.evaluate(() => {
    window.location.hash = "/later";
  });
  await seesTitle("Later");
  await seesText(page, "the third row needs water");
  await press("Mark done");
  await seesText(page, "Nothing saved for later");
  await press("Back to chat");

  await press("Browse channels");
  await seesTitle("Channel directory");
  await press("Ask agent about harvest");
  // What a textarea holds is a property and not text of the document, so the value of each one is
  // read.
  await page.waitForFunction(() =>
    [...document.querySelectorAll("textarea")].some(({ value }) =>
      value.startsWith("What is the #harvest channel for"),
    ),
  );
  await press("Browse channels");
  await press("Join harvest");
  await seesTitle("harvest");
  // Ben was the one member of harvest at the start, so Ada's joining makes 2. The engine is asked,
  // not the page.
  const members = (await bens.get("/api/channels/harvest")).body.members;
  expect(members).toHaveLength(2);
});
