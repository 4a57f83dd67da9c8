/*
 * Runs the new message dialog against a fake engine, from searching to the selected conversation.
 * One test goes through a failure without words, a refusal with words, a success and a request
 * that never ends, by changing what the engine answers between the steps.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported here and not at the top, because static imports are evaluated before the engine's
 * address is set.
 */
const { NewDirectMessageDialog } = await import(".");
afterAll(engine.stop);

const people = {
  users: [
    { id: "u1", name: "Ines Haverkamp", email: "ines@test.example" },
    { id: "u2", name: "Tomasz", email: "tw@test.example" },
  ],
};
const dm = { id: "d1", slug: "dm-1", name: "Ines Haverkamp" };

it("finds people by name and address, and opens one conversation at a time", async () => {
  // Read anew at each POST, so assigning it changes the answer to the next click.
  let start: EngineAnswer | "hang" = { status: 500, json: {} };
  engine.answer(({ method }) => (method === "GET" ? { json: people } : start));
  const onSelected = vi.fn();
  const user = userEvent.setup();
  render(<NewDirectMessageDialog onClose={() => undefined} onSelected={onSelected} />);
  expect(document.activeElement).toBe(screen.getByRole("searchbox"));

  await user.keyboard("TW@");
  await user.click(await screen.findByRole("button", { name: /Tomasz/ }));
  expect((await screen.findByRole("alert")).textContent).toBe("Couldn’t start conversation");
  start = { status: 403, json: { error: "Tomasz has left" } };
  await user.click(screen.getByRole("button", { name: /Tomasz/ }));
  await waitFor(() => expect(screen.getByRole("alert").textContent).toBe("Tomasz has left"));

  start = { json: { dm } };
  await user.clear(screen.getByRole("searchbox"));
  await user.type(screen.getByRole("searchbox"), "ines{Enter}");
  await waitFor(() => expect(onSelected).toHaveBeenCalledExactlyOnceWith(dm));

  // The write stays running from here on, which is what disables the other people's buttons.
  start = "hang";
  await user.clear(screen.getByRole("searchbox"));
  await user.click(screen.getByRole("button", { name: /Ines/ }));
  await user.type(screen.getByRole("searchbox"), "to");
  expect(await screen.findByRole("button", { name: /Tomasz/ })).toHaveProperty("disabled", true);
  // Adds to what is typed already: "tonobody" matches nobody.
  await user.keyboard("nobody");
  expect(await screen.findByText("Try a different name or email.")).toBeTruthy();
});
