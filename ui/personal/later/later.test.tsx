/*
 * Runs the Later page against a fake engine and checks what a user sees after a refused move, an
 * emptied page and an edited note. The page tests set the engine's answers and render through one
 * helper, while a table checks the age texts against a fixed time. The tests share one engine,
 * which is stopped at the end.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, expect, it } from "vitest";
import { type Answering, startFakeEngine } from "../../core/session/testing/fake-engine";
import { holdRequests } from "../frame/testing/hold-requests";

const engine = await startFakeEngine();
// Set before the page is imported, so that modules find the address while they load; a static
// import would run first.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { LaterPage } = await import("./later-page");
const { relativeSavedTime } = await import("./later-texts");
afterAll(engine.stop);

/**
 * The length of the id becomes the second of savedAt: "a" gives 10:00:01 and "bb" 10:00:02.
 */
const item = (id: string, status = "in_progress") => ({
  id,
  kind: "message",
  ref: { channelSlug: "lab", messageId: id },
  savedAt: `2026-01-05T10:00:0${id.length}Z`,
  status,
  source: { label: `#${id}` },
});

/**
 * Passed as now, so that the texts do not depend on the day the test runs.
 */
const NOW = Date.parse("2026-03-01T00:00:00Z");
it.each([
  ["no time", ""],
  ["2026-03-01T00:01:00Z", "just now"],
  ["2026-02-28T23:01:00Z", "59m ago"],
  ["2026-02-15T00:00:00Z", "2w ago"],
  ["2026-01-10T12:00:00Z", "Jan 10"],
])("%s was saved %s", (time, text) => expect(relativeSavedTime(time, NOW)).toBe(text));

function open(answering: Answering) {
  engine.answer(answering);
  render(
    <MemoryRouter>
      <LaterPage />
    </MemoryRouter>,
  );
  return userEvent.setup();
}

it("a refused move is told, and brings the entry back only to its own tab", async () => {
  const user = open(({ method, path }) => {
    if (method === "PATCH") return { status: 409, json: { error: "It moved." } };
    return { json: { items: path.includes("in_progress") ? [item("a")] : [item("bb", "done")] } };
  });
  // Holds the refusal back until the other tab is on screen; without it the answer could arrive
  // before the switch.
  const refuse = holdRequests("PATCH");
  await user.click(await screen.findByRole("button", { name: /^#a/ }));
  await user.click(screen.getByRole("button", { name: "Archive" }));
  await user.click(screen.getByRole("tab", { name: "Done" }));
  await screen.findByText("#bb");
  refuse();
  expect((await screen.findByRole("alert")).textContent).toBe("Could not move the item: It moved.");
  // The entry belongs to In progress, so the failure must not put it into Done.
  expect(screen.queryByText("#a")).toBeNull();
  await user.click(screen.getByRole("tab", { name: "In progress" }));
  expect(await screen.findByText("#a")).toBeTruthy();
});

it("goes on to the next page when the last entry of this one is gone", async () => {
  const user = open(({ method, path }) => {
    if (method === "DELETE") return { json: {} };
    if (path.includes("cursor=two")) return { json: { items: [item("bb")] } };
    // After the removal no item is left but a cursor is, so the page has to fetch the next one by
    // itself.
    return { json: { items: [item("a")], nextCursor: "two" } };
  });
  await user.click(await screen.findByRole("button", { name: /^#a/ }));
  await user.click(screen.getByRole("button", { name: "Remove" }));
  expect(await screen.findByText("#bb")).toBeTruthy();
  expect(screen.queryByText("Nothing saved for later")).toBeNull();
});

it("keeps a note that is too long in the field, and sends one that fits", async () => {
  const user = open(({ method, body }) =>
    method === "PATCH" ? { json: { item: { ...item("a"), ...JSON.parse(body) } } } : { json: { items: [item("a")] } },
  );
  await user.click(await screen.findByRole("button", { name: /^#a/ }));
  const field = screen.getByLabelText("Note");
  await user.click(field);
  // One over the limit of 1000 but under the 1200 the field accepts, so nothing is cut.
  await user.paste("x".repeat(1001));
  expect(screen.getByText("-1 characters left")).toBeTruthy();
  expect(screen.getByRole("button", { name: "Save note" })).toHaveProperty("disabled", true);
  await user.clear(field);
  await user.type(field, " call back {Control>}{Enter}{/Control}");
  await waitFor(() => expect(engine.requests.map(({ body }) => body)).toContain('{"note":"call back"}'));
  await user.click(screen.getByRole("button", { name: "Back to Later" }));
  expect(await screen.findByText("Note: call back")).toBeTruthy();
});
