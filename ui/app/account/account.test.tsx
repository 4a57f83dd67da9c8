/*
 * Drives the two account dialogs as a user would, against a fake engine, and checks both what they
 * show and what they send. The engine has to run, and its address has to stand in the global,
 * before the dialogs are loaded. The answers read variables that a test changes midway, so one
 * dialog can meet a refusal first and a success afterwards.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported here and not at the top, since static imports are evaluated before the line that sets
 * the address.
 */
const { ClaudeCodeAccessDialog, SetPasswordDialog } = await import(".");
afterAll(engine.stop);

const sent = (method: string) => engine.requests.filter((request) => request.method === method);
const alert = async () => (await screen.findByRole("alert")).textContent;

it("checks a new password before it sends it, with the current one where there is one", async () => {
  let change: EngineAnswer = { status: 403, json: { error: "Wrong password" } };
  engine.answer(({ method }) => (method === "GET" ? { json: { user: { has_password: true } } } : change));
  const user = userEvent.setup();
  render(<SetPasswordDialog onClose={() => undefined} />);
  const submit = await screen.findByRole("button", { name: "Change password" });
  await user.type(screen.getByLabelText("Current password"), "old secret");
  await user.type(screen.getByLabelText(/^New/), "1234567");
  await user.click(submit);
  expect(await alert()).toBe("Password must be at least 8 characters.");
  // The eighth character meets the minimum, so the next complaint is about the confirmation, which
  // is still empty.
  await user.type(screen.getByLabelText(/^New/), "8");
  await user.click(submit);
  // The alert of the attempt before may still be on screen, so the text is polled instead of read
  // once.
  await waitFor(async () => expect(await alert()).toBe("Passwords do not match."));
  expect(sent("PUT")).toEqual([]);

  await user.type(screen.getByLabelText(/^Confirm/), "12345678{Enter}");
  await waitFor(async () => expect(await alert()).toBe("Wrong password"));
  change = {};
  await user.click(submit);
  await user.click(await screen.findByRole("button", { name: "Done" }));
  // The first PUT was refused with 403, so the last one is examined. It holds currentPassword
  // because the account said that it has a password.
  expect(sent("PUT").at(-1)?.body).toBe('{"password":"12345678","currentPassword":"old secret"}');
});

it("asks nothing of an account that has not answered", () => {
  // Without an answer hasPassword stays undefined, which gives the button its "Set password" text
  // and keeps it disabled.
  engine.answer(() => "hang");
  render(<SetPasswordDialog onClose={() => undefined} />);
  expect(screen.getByRole("button", { name: "Set password" })).toHaveProperty("disabled", true);
});

it("shows a key once, and keeps one that could not be revoked", async () => {
  let revoking: EngineAnswer = { status: 500 };
  const keys = [
    { id: "k1", name: "laptop", status: "active", key_prefix: "tmb_1", scopes: ["workspace:write"] },
    { id: "k2", name: "old one", status: "revoked", key_prefix: "tmb_2", scopes: [] },
  ];
  engine.answer(({ method }) => {
    if (method === "GET") return { json: { keys } };
    return method === "POST" ? { json: { key: "tmb_secret" } } : revoking;
  });
  const user = userEvent.setup();
  render(<ClaudeCodeAccessDialog onClose={() => undefined} />);
  const create = await screen.findByRole("button", { name: "Create key" });
  await user.click(create);
  expect(await alert()).toContain("Give the key a name");
  expect(sent("POST")).toEqual([]);

  await user.type(screen.getByRole("textbox"), " desk {Enter}");
  expect(await screen.findByText("tmb_secret")).toBeTruthy();
  // The name " desk " is sent trimmed, and write is false because the box was never ticked.
  expect(sent("POST")[0]?.body).toBe('{"name":"desk","write":false}');
  await user.click(screen.getByRole("button", { name: "Dismiss (key is copied)" }));
  expect(screen.queryByText(/tmb_secret/)).toBeNull();

  // The row and the question both have a button "Revoke key", so the second is looked up within
  // the question. The revoked key k2 has no button, which leaves one match for the first lookup.
  const revoke = async () => {
    await user.click(await screen.findByRole("button", { name: "Revoke key" }));
    const question = await screen.findByRole("dialog", { name: /^Revoke this key/ });
    await user.click(within(question).getByRole("button", { name: "Revoke key" }));
  };
  await revoke();
  expect(await alert()).toBe("HTTP 500");
  expect(screen.getByText("laptop")).toBeTruthy();
  revoking = {};
  await revoke();
  // The fake engine would still list k1 as active, so the row goes by the change to the loaded
  // list, not by a new answer.
  await waitFor(() => expect(screen.queryByText("laptop")).toBeNull());
  expect(screen.getByText("(revoked)")).toBeTruthy();
});
