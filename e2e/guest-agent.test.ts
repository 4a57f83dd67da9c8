/*
 * Plays an outside agent against the real client: a person invites it, mentions it, gets an answer
 * and then revokes it. The agent starts before the stage, because the stage needs its address to
 * let it through. The secret travels as in life, from the dialog that shows it into the agent's
 * configuration.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { readCertificate } from "../engine/core/certificate";
import { startGuestAgent } from "../engine/outside/guest-agent";
import { fill, seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";
import { messageWith, openChannel, write } from "./together-window";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const folder = mkdtempSync(join(tmpdir(), "tamberlyn-guest-"));
/** What its owner has put into its configuration. */
let secret = "";
const guest = await startGuestAgent({
  port: 0,
  certificate: readCertificate(folder),
  // A function and not a value, so that the agent can get the secret that is assigned long after
  // its start.
  secretOf: () => secret,
  reply: ({ message }) => (message.text.includes("later") ? null : "It rains from five on."),
});
afterAll(async () => {
  await guest.close();
  rmSync(folder, { recursive: true, force: true });
});

const stage = new Stage({
  isEmpty: true,
  letThrough: [new URL(guest.url).origin],
  extra: { people: [ada], channels: [{ name: "greenhouse" }] },
});

/**
 * Matches the accessible name together with the role, so plain text with the same words is not
 * pressed.
 */
const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

test("an agent from outside is invited, mentioned and answers; revoked, it is refused", async () => {
  const { page } = stage;
  await signIn(page, ada.email, ada.password);
  await openChannel(page, "greenhouse");
  await page.locator('[aria-label^="Members"]').click();
  await press("Add member");
  await page.locator('[role="tab"]::-p-text(External agent)').click();
  await fill(page, '[placeholder="e.g. Release helper"]', "Weather frog");
  await fill(page, '[placeholder="e.g. Acme Agents"]', "Pond Labs");
  await press("Next");
  await fill(page, ".invite input", guest.url);
  await press("Next");
  await page.locator(".invite-consent input").click();
  await press("Next");
  await press("Create and test");
  // The secret is not in its configuration yet, and it trusts nobody without.
  await seesText(page, "Needs authentication (HTTP 401)");
  await press("Next");
  // Read before the dialog closes; from here on the agent can recognise who calls it.
  secret = await page.$eval('[data-testid="external-agent-secret"]', (code) => code.textContent ?? "");
  await press("Close");

  await write(page, "@weather-frog will it rain?");
  await messageWith(page, "1 reply");
  await eventually(() => expect(guest.heard).toEqual(["mention: @weather-frog will it rain?"]));
  await write(page, "@weather-frog tell me later");
  const waiting = await eventually(() => {
    // The first mention was the question about rain, so the second is the one left without a
    // reply.
    const [, mention] = guest.mentions;
    if (!mention) throw new Error("it was not mentioned");
    return mention;
  });

  // Revoked while that mention is still open, which makes the late answer below a real attempt.
  await page.locator('[data-testid="revoke-open"]').click();
  await page.locator('[data-testid="revoke-confirm-yes"]').click();
  await seesText(page, "Disabled");
  // The refusal has to show on both sides: a 409 for the agent, and no trace of its text on the
  // page.
  expect(await guest.answer(waiting, "Now I know")).toMatchObject({ status: 409, body: { code: "binding_revoked" } });
  expect(await page.evaluate(() => document.body.innerText)).not.toContain("Now I know");
});
