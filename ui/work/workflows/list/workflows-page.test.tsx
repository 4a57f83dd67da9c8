/*
 * Checks the workflows page in a rendered DOM against a fake engine that speaks HTTP. Each test
 * sets the engine's answers by method and path, renders the page or its host, acts through
 * accessible roles and names, and then looks at the screen and at the requests that arrived. The
 * table of answers is built anew before each test and is read at request time, so a test may
 * change it while the page is open. Modules of the application are imported only after the
 * engine's address has been put in place.
 */
import type { UserData } from "@shared/bridge";
import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * These imports are dynamic because static ones would be evaluated before the address is stubbed
 * above, and code that reads the address while it loads would miss it.
 */
const { clearUserAuth, localStore, setUserData } = await import("@core");
const { WorkflowsPage } = await import("./workflows-page");
const { WorkflowsHost } = await import("../workflows-host");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * The slash in the id shows whether paths are escaped: requests must go to `f%2F1`, while `onOpen`
 * gets the plain `f/1`. The nodes are JSON text, as in lists, and count as 2.
 */
const frost = { id: "f/1", name: "Frost night", status: "draft", nodes: '[{"id":"a"},{"id":"b"}]' };
/**
 * "oops" is no JSON, so the count of nodes falls back to 0 and the row still appears.
 */
const sleepy = { id: "f2", name: "Sleepy", status: "active", nodes: "oops" };

let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData(admin);
  answers = {
    "GET /api/admin/agents": {
      json: {
        agents: [
          { id: "al", name: "almanac" },
          { id: "so", name: "solder" },
        ],
      },
    },
    "GET /api/admin/agents/al/flows": { json: { flows: [frost, sleepy] } },
    "GET /api/admin/agents/so/flows": { status: 500, json: {} },
  };
  // A request without an entry succeeds with an empty object. Deleting an entry therefore turns a
  // refusal into a success.
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { json: {} });
});
/**
 * Leaves out the reads, so that a test can compare exactly what was asked to change, in the order
 * of arrival.
 */
const sent = () =>
  engine.requests.filter(({ method }) => method !== "GET").map(({ method, path, body }) => [method, path, body]);
const show = (onOpen = vi.fn()) => {
  render(
    <MemoryRouter>
      <WorkflowsPage skin="new" onOpen={onOpen} />
    </MemoryRouter>,
  );
  return onOpen;
};
/**
 * Finds the row anew on each call and waits for it, since the list may still be loading or may
 * have been replaced after an action.
 */
const row = async (name: string) => within(await screen.findByRole("listitem", { name }));
const press = async (name: string, button: string) =>
  userEvent.click((await row(name)).getByRole("button", { name: button }));

it("shows the flows of the chosen agent, and none of another's in place of a refused list", async () => {
  // A remembered id that no agent has must not leave the page empty: the flows of the first agent,
  // almanac, are expected.
  localStore.set("qor.workflows.filterAgent", "gone");
  const onOpen = show();
  await press("Frost night", "Edit");
  expect(onOpen).toHaveBeenCalledWith("f/1");
  expect((await row("Frost night")).getByText("2 nodes")).toBeTruthy();
  expect((await row("Sleepy")).getByText("0 nodes")).toBeTruthy();

  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Agent" }), "solder");
  expect((await screen.findByRole("alert")).textContent).toContain("HTTP 500");
  // The rows of almanac must be gone here; left standing, they would pass for solder's.
  expect(screen.queryByRole("listitem")).toBeNull();
  expect(localStore.get("qor.workflows.filterAgent")).toBe("so");
});

it("comes back to the flow that is edited, until its editor is left", async () => {
  answers["GET /api/admin/flows/f%2F1"] = { json: { flow: frost } };
  const shell = () =>
    render(
      <MemoryRouter>
        <WorkflowsHost skin="new" />
      </MemoryRouter>,
    );
  shell();
  await press("Frost night", "Edit");
  await screen.findByRole("button", { name: "Edit Flow" });
  // Unmounting drops the state of the components, so the second shell can reopen the editor only
  // from what is kept outside them.
  cleanup();
  shell();
  await userEvent.click(await screen.findByRole("button", { name: "Edit Flow" }));
  await row("Frost night");
  cleanup();
  // The third start proves that leaving the editor is remembered too, not just opening it.
  shell();
  await row("Frost night");
});

it("doesn't take refused agents for a workspace without workflows", async () => {
  answers["GET /api/admin/agents"] = { status: 403, json: { error: "Only administrators may do this." } };
  show();
  expect((await screen.findByRole("alert")).textContent).toContain("Only administrators may do this.");
  expect(screen.queryByText("No workflows")).toBeNull();
});

it("activates in three steps and says what the engine has found", async () => {
  const refusal = { error: "It would fail", dryRun: { errors: ["no tool", "no channel"] } };
  // Holds back the answer to the dry run, so that the page can be looked at in the middle of an
  // activation.
  const tried = held();
  answers["POST /api/admin/flows/f%2F1/dry-run"] = { status: 422, json: refusal, after: tried.until };
  show();
  await press("Frost night", "Activate");
  // While one flow is changing, the switch of every other row is disabled.
  expect((await row("Sleepy")).getByRole("button", { name: "Deactivate" })).toHaveProperty("disabled", true);
  tried.release();
  // Joined from the flow's name, the engine's sentence and the two findings under `dryRun.errors`.
  expect((await screen.findByRole("alert")).textContent).toBe("Frost night: It would fail: no tool; no channel");
  expect((await row("Frost night")).getByText("draft")).toBeTruthy();

  delete answers["POST /api/admin/flows/f%2F1/dry-run"];
  await press("Frost night", "Activate");
  expect(await (await row("Frost night")).findByText("active")).toBeTruthy();
  expect(screen.queryByRole("alert")).toBeNull();
  // The refused attempt ends at its second step and the next one begins again at the first: 2 + 3
  // = 5 requests, with no "activate" from the first attempt.
  expect(sent().map(([, path]) => path?.split("/").at(-1))).toEqual([
    "validate",
    "dry-run",
    "validate",
    "dry-run",
    "activate",
  ]);
});

// Neither body holds a sentence, so the text of the step and the status stand in for it; findings
// are still appended.
it.each<[string, EngineAnswer, string]>([
  ["without words", { status: 422, text: "?" }, "Frost night: Validation failed (HTTP 422)"],
  [
    "with findings alone",
    { status: 422, json: { details: ["a", "b"] } },
    "Frost night: Validation failed (HTTP 422): a; b",
  ],
])("says that a step was refused %s", async (_name, answer, text) => {
  answers["POST /api/admin/flows/f%2F1/validate"] = answer;
  show();
  await press("Frost night", "Activate");
  expect((await screen.findByRole("alert")).textContent).toBe(text);
});

it("keeps a running flow running when the engine doesn't switch it off", async () => {
  answers["PUT /api/admin/flows/f2"] = { status: 500, json: {} };
  show();
  await press("Sleepy", "Deactivate");
  expect((await screen.findByRole("alert")).textContent).toBe("Sleepy: Deactivation failed (HTTP 500)");
  expect((await row("Sleepy")).getByText("active")).toBeTruthy();
  // Only the status is sent, so switching off can't overwrite the content of the flow.
  expect(sent()).toEqual([["PUT", "/api/admin/flows/f2", '{"status":"draft"}']]);
});

it("creates once, with a name, and keeps what was typed until it has worked", async () => {
  answers["POST /api/admin/agents/al/flows"] = { status: 500, json: {} };
  show();
  await row("Sleepy");
  await userEvent.click(screen.getByRole("button", { name: "New Flow" }));
  // A name of spaces alone sends nothing, but the two spaces stay in the field and come before
  // "Thaw" in the bodies expected below.
  await userEvent.type(screen.getByLabelText("Name"), "  {Enter}");
  expect(sent()).toEqual([]);
  await userEvent.type(screen.getByLabelText("Name"), "Thaw{Enter}");
  expect((await screen.findByRole("alert")).textContent).toContain("Failed to create flow");
  cleanup();
  show();
  await row("Sleepy");
  await userEvent.click(screen.getByRole("button", { name: "New Flow" }));

  const created = held();
  answers["POST /api/admin/agents/al/flows"] = {
    json: { flow: { id: "f3", name: "Thaw", status: "draft", nodes: "[]" } },
    after: created.until,
  };
  // The answer is held, so the second click falls into the running request and must not send
  // another.
  await userEvent.dblClick(screen.getByRole("button", { name: "Create" }));
  created.release();
  expect((await row("Thaw")).getByText("0 nodes")).toBeTruthy();
  // One body comes from the refused attempt and one from the double click. The second also shows
  // that the text outlived the unmounting.
  expect(sent().map(([, , body]) => body)).toEqual(['{"name":"  Thaw"}', '{"name":"  Thaw"}']);
  expect(screen.queryByLabelText("Name")).toBeNull();
});

it("runs with the words of the user and shows the beginning of the answer", async () => {
  answers["POST /api/admin/flows/f2/execute"] = { json: { text: "x".repeat(300) } };
  show();
  await press("Sleepy", "Run");
  await userEvent.type(await screen.findByRole("textbox"), "now{Enter}");
  const told = await screen.findByText(/^Flow executed: /);
  // `{"text":"` has 9 characters and 191 more follow: the answer is cut after 200.
  expect(told.textContent).toBe(`Flow executed: {"text":"${"x".repeat(191)}`);
  expect(sent()).toEqual([["POST", "/api/admin/flows/f2/execute", '{"message":"now"}']]);
});

it("takes a flow from the list only when the engine has deleted it", async () => {
  answers["DELETE /api/admin/flows/f2"] = { status: 409, json: { error: "It runs." } };
  show();
  await press("Sleepy", "Delete");
  const question = within(await screen.findByRole("dialog"));
  await userEvent.click(question.getByRole("button", { name: "Delete" }));
  // The refusal appears inside the dialog, which stays open, so the same button can be pressed
  // again.
  expect(await question.findByText("It runs.")).toBeTruthy();
  delete answers["DELETE /api/admin/flows/f2"];
  await userEvent.click(question.getByRole("button", { name: "Delete" }));
  await waitFor(() => expect(screen.queryByRole("listitem", { name: "Sleepy" })).toBeNull());
});
