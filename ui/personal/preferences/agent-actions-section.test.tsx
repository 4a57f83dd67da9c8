/*
 * Runs the agent actions section against a fake engine, from the request to the text on screen.
 * `show` sets the engine's answers and renders; the tests then act as a user and check both what
 * is displayed and what was sent. All tests share the one engine, so each sets its answers anew
 * through `show`.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address has to be set before the section and its imports are evaluated. A static import
// would be hoisted above this line, hence the dynamic one below.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { AgentActionsSection } = await import("./agent-actions-section");
afterAll(engine.stop);

const CONFIG = {
  mode: "custom",
  tiers: { read: "auto", write: "approve", destructive: "deny" },
  new_actions: "approve",
};
const FLOOR = { unverified_servers: [], write_auto_allowed: true };
/**
 * Replaces whole top-level keys, so a test that changes one tier must spread `CONFIG` and its
 * tiers itself.
 */
const viewOf = (changes: object) => ({ flag: "shadow", configured: true, config: CONFIG, floor: FLOOR, ...changes });

/**
 * GET returns the same view every time, also on a reload; any other method gets `saving`. A saved
 * change is therefore not remembered.
 */
function show(view: object, saving: EngineAnswer = {}) {
  engine.answer(({ method }) => (method === "GET" ? { json: viewOf(view) } : saving));
  render(<AgentActionsSection />);
  return userEvent.setup();
}
/**
 * Waits for the button, which appears once the first read has finished.
 */
const save = async (user: ReturnType<typeof userEvent.setup>) => user.click(await screen.findByTestId("ac-save"));

it("a setting that would let agents destroy unasked is none", async () => {
  show({ config: { ...CONFIG, tiers: { ...CONFIG.tiers, destructive: "auto" } } });
  expect(await screen.findByText("Agent action settings are unavailable right now.")).toBeTruthy();
});

it("names the servers for which writes cannot run by themselves", async () => {
  const servers = ["one", "two", "three", "four"].map((name) => ({ name }));
  // The "?" is no record and is dropped, which leaves four servers: three are named and the fourth
  // becomes "and more".
  show({ floor: { unverified_servers: ["?", ...servers], write_auto_allowed: false } });
  expect(await screen.findByText(/\(one, two, three and more\)/)).toBeTruthy();
});

it("sends a setting that was never saved as it stands, with the tiers that another mode hides", async () => {
  const user = show({ configured: false }, { status: 500 });
  await save(user);
  expect(await screen.findByText("Could not save. Try again.")).toBeTruthy();
  // The view carries no revision, so the parser's fallback of 0 is what goes back.
  expect(JSON.parse(engine.requests.at(-1)?.body ?? "")).toEqual({ ...CONFIG, revision: 0 });
  // This edit also clears the failure note, so the next wait for that text can only be met by the
  // second save.
  await user.click(screen.getByTestId("ac-mode-all"));
  expect(screen.queryByTestId("ac-tiers")).toBeNull();
  await save(user);
  await screen.findByText("Could not save. Try again.");
  expect(JSON.parse(engine.requests.at(-1)?.body ?? "")).toEqual({ ...CONFIG, mode: "all", revision: 0 });
});

it("shows each refusal where it can be seen", async () => {
  const errors = [
    { field: "tiers.write", message: "Writes must be approved." },
    { field: "elsewhere", message: "Something else." },
  ];
  const user = show({ configured: false }, { status: 422, json: { errors } });
  await save(user);
  expect((await screen.findByTestId("ac-err-write")).textContent).toBe("Writes must be approved.");
  expect(screen.getByTestId("ac-err-form").textContent).toBe("Something else.");
  // Without its row the first one would be said to nobody.
  await user.click(screen.getByTestId("ac-mode-all"));
  expect(within(screen.getByTestId("ac-err-form")).getByText("Writes must be approved.")).toBeTruthy();
});

it("after a change by somebody else it reloads, and keeps nothing of its own", async () => {
  // The empty body makes the parser supply its own conflict message, which is the text expected
  // below.
  const user = show({}, { status: 409, json: {} });
  await user.click(await screen.findByTestId("ac-mode-read_only"));
  await save(user);
  expect(await screen.findByText("The setting changed since it was loaded.")).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Reload" }));
  expect((await screen.findByTestId("agent-actions-pane")).dataset["mode"]).toBe("custom");
});
