/*
 * Runs the whole editor page against a fake engine and checks both what the page shows and what it
 * sends. The engine answers from stored, the flow as it holds it, unless answers has a reply for
 * that very call. A test opens a flow, works the page as a user would, and reads the requests back
 * through writes and lastSaved. To play another administrator, or a save that landed unseen, it
 * changes stored behind the page's back. Taking the page down and opening it again stands for
 * leaving the editor and returning.
 */
import type { UserData } from "@shared/bridge";
import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, held, startFakeEngine } from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
// The drawing measures itself, and this page has no layout.
vi.stubGlobal(
  "ResizeObserver",
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
);
afterAll(engine.stop);
/**
 * Loaded by call, since static imports are hoisted and would run before the engine's address and
 * the ResizeObserver are in place.
 */
const { clearUserAuth, setUserData } = await import("@core");
const { FlowEditorPage } = await import("./page/flow-editor-page");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * The label is the id, so tests can pick a node by it, as in choose("From", "c").
 */
const node = (id: string, type = "message") => ({
  id,
  type,
  position: { x: 5, y: 5 },
  data: { label: id, prompt: "p" },
});
const edge = (source: string, target: string) => ({ id: `${source}${target}`, source, target });
/** Two ways that meet again: no list of steps can say that. */
const diamond = {
  id: "f",
  name: "Frost night",
  status: "draft",
  execution_mode: "dag",
  entry_node_id: "s",
  nodes: [node("s", "start"), node("a"), node("b"), node("e", "end")],
  edges: [edge("s", "a"), edge("s", "b"), edge("a", "e"), edge("b", "e")],
};
/**
 * The same flow as a plain list of two steps, which the editor shows in its linear form.
 */
const chain = { ...diamond, execution_mode: "linear", nodes: [node("s", "start"), node("a")], edges: [edge("s", "a")] };

/**
 * Set by open, replaced by tests, and changed by the saves and activations that the default answer
 * handles.
 */
let stored: Record<string, unknown> = {};
/**
 * Keyed by method and path, with the query if there is one, such as "PUT /api/admin/flows/f". A
 * reply from here leaves stored as it is, so a test whose save should have landed all the same
 * sets stored itself.
 */
let answers: Record<string, EngineAnswer | "drop"> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData(admin);
  answers = {};
  engine.answer(({ method, path, body }) => {
    const answer = answers[`${method} ${path}`];
    if (answer) return answer;
    // A save merges its body into the flow and makes it a draft again, which is what the warnings
    // about deactivation are tested against.
    if (method === "PUT") stored = { ...stored, ...JSON.parse(body), status: "draft" };
    if (path.endsWith("/activate")) stored = { ...stored, status: "active" };
    return path === "/api/admin/flows/f" ? { json: { flow: stored } } : { json: {} };
  });
});
/**
 * Reads are left out and the flow's own path is cut off, so a save is "PUT " with the blank at its
 * end and an activation "POST /activate".
 */
const writes = () =>
  engine.requests
    .filter(({ method }) => method !== "GET")
    .map(({ method, path, body }) => ({ call: `${method} ${path.replace("/api/admin/flows/f", "")}`, body }));
/**
 * The body of the latest save, or null when there was none.
 */
const lastSaved = () => JSON.parse(writes().findLast(({ call }) => call === "PUT ")?.body ?? "null");
/**
 * Waits until the button is there, so awaiting button("Saved") also waits for a save to end.
 */
const button = (name: string) => screen.findByRole("button", { name });
const press = async (name: string) => userEvent.click(await button(name));
const choose = (label: string, text: string) =>
  userEvent.selectOptions(screen.getByRole("combobox", { name: label }), text);

async function open(flow: Record<string, unknown>) {
  stored = flow;
  const onBack = vi.fn();
  render(
    <MemoryRouter>
      <FlowEditorPage flowId="f" onBack={onBack} skin="new" />
    </MemoryRouter>,
  );
  // Save appears once the flow has loaded; before that there are no fields to work with.
  await button("Save");
  return onBack;
}

// Both modes are tried, as the graph and the list of steps draw the names in different ways.
it.each([diamond, chain])(
  "does not have the browser lay out endless names of steps ($execution_mode)",
  async (flow) => {
    // 60,000 characters that change between right-to-left and left-to-right at each step.
    const label = "אa".repeat(30_000);
    await open({ ...flow, nodes: flow.nodes.map((one) => ({ ...one, data: { ...one.data, label } })) });
    const names = screen.getAllByRole("textbox", { name: "Label" });
    expect(names.filter((name) => !name.dataset["veiled"])).toEqual([]);
    // Compares class names rather than a count, so a failure tells which elements hold the long
    // text.
    expect(screen.queryAllByText((text) => text.length > 1000).map(({ className }) => className)).toEqual([]);
  },
);

it("saves only what has changed, and reads back how the flow stands then", async () => {
  await open({ ...chain, status: "active", description: "Old", max_iterations: 7 });
  // Nothing has been edited yet, so the button gets to "Saved" without a request.
  await press("Save");
  await button("Saved");
  expect(writes()).toEqual([]);

  await userEvent.clear(screen.getByLabelText("Description"));
  await press("Save");
  expect(await screen.findByText(/^Saving changes will deactivate this workflow/)).toBeTruthy();
  // The first press on an active flow just asks; the request goes out after "Save and deactivate".
  expect(writes()).toEqual([]);
  await press("Save and deactivate");
  await button("Saved");
  // The exact list shows that status isn't sent, and no baseVersion either, as this flow has no
  // version.
  expect(Object.keys(lastSaved())).toEqual([
    "name",
    "nodes",
    "edges",
    "entry_node_id",
    "execution_mode",
    "max_iterations",
  ]);
  // The page never set this itself: the draft comes from the engine's copy, read back after the
  // save.
  expect(screen.getByRole("combobox", { name: "Status" })).toHaveProperty("value", "draft");
  expect(screen.queryByText(/^Saving changes will deactivate/)).toBeNull();
});

it("doesn't bury what another administrator has saved meanwhile", async () => {
  await open({ ...chain, version: 3 });
  const name = screen.getByLabelText("Name");
  answers["PUT /api/admin/flows/f"] = { status: 409, json: { error: "Somebody else has saved it." } };
  fireEvent.change(name, { target: { value: "Mine" } });
  await press("Save");
  await screen.findByText(/^Somebody else has saved this workflow since you opened it/);
  // The save names the version that was opened, 3, and being refused doesn't cost the user what
  // was typed.
  expect([lastSaved().baseVersion, name]).toEqual([3, expect.objectContaining({ value: "Mine" })]);
  stored = { ...chain, name: "Theirs", version: 4 };
  await press("Load theirs");
  await waitFor(() => expect(name).toHaveProperty("value", "Theirs"));
  // The 409 still stands in answers, so this second save is refused too and offers "Save mine".
  fireEvent.change(name, { target: { value: "Mine" } });
  await press("Save");
  await button("Save mine");
  delete answers["PUT /api/admin/flows/f"];
  await press("Save mine");
  await button("Saved");
  expect(lastSaved()).toMatchObject({ name: "Mine" });
  // Saving over the other version means leaving baseVersion out, so there is nothing for the
  // engine to compare.
  expect(lastSaved()).not.toHaveProperty("baseVersion");
  expect(screen.queryByText(/^Somebody else has saved/)).toBeNull();
});

it("tells at once when another administrator's version has taken the place of the one that was saved", async () => {
  await open({ ...chain, version: 3 });
  // The answer to the save speaks of version 4, but reading the flow back finds 5: somebody saved
  // in between.
  answers["PUT /api/admin/flows/f"] = { json: { flow: { version: 4 } } };
  stored = { ...chain, version: 5 };
  fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Mine" } });
  await press("Activate");
  await button("Load theirs");
  // Activate saves first and stops there. Going on would activate the other administrator's
  // version.
  expect(writes().map(({ call }) => call)).toEqual(["PUT "]);
  await press("Save mine");
  await waitFor(() => expect(writes()).toHaveLength(2));
  expect(lastSaved()).toMatchObject({ name: "Mine" });
});

it("doesn't take its own save, whose answer was lost, for another administrator's", async () => {
  await open({ ...chain, version: 3 });
  const name = screen.getByLabelText("Name");
  answers["PUT /api/admin/flows/f"] = "drop";
  fireEvent.change(name, { target: { value: "Mine" } });
  await press("Save");
  await screen.findByRole("alert");
  // The engine did take the save, and just its answer was lost: stored now has the sent name and
  // version 4.
  stored = { ...stored, ...lastSaved(), version: 4 };
  delete answers["PUT /api/admin/flows/f"];
  fireEvent.change(name, { target: { value: "Mine, too" } });
  await press("Save");
  await button("Saved");
  // The stored flow matches what was sent, so the editor goes on from version 4 instead of
  // reporting a conflict.
  expect(lastSaved()).toMatchObject({ name: "Mine, too", baseVersion: 4 });
});

it("has unsaved edits again after a look elsewhere or a crash, not after Back, and puts them in nobody's way", async () => {
  await open({ ...chain, version: 3 });
  const name = () => screen.getByLabelText<HTMLInputElement>("Name");
  fireEvent.change(name(), { target: { value: "Thaw" } });
  // Takes the page down without Back, as a crash or a change of screen would.
  cleanup();
  await open({ ...chain, version: 4 });
  expect(name().value).toBe("Thaw");
  await press("Save");
  // The flow is at version 4 by now, yet the restored edits still name 3, the version they were
  // made on. With 4 they would pass over the change in between.
  await waitFor(() => expect(lastSaved()).toMatchObject({ name: "Thaw", baseVersion: 3 }));

  await press("Edit Flow");
  cleanup();
  await open(chain);
  expect(name().value).toBe("Frost night");
  fireEvent.change(name(), { target: { value: "Thaw" } });
  await press("Save");
  await button("Saved");
  cleanup();
  // The stored name is "Frost night" again here, so edits kept past their save would show up as
  // "Thaw".
  await open(chain);
  expect(name().value).toBe("Frost night");
});

it("knows its own save again that was still under way when its editor was left", async () => {
  let arrive = () => {};
  await open({ ...chain, version: 3 });
  const name = () => screen.getByLabelText<HTMLInputElement>("Name");
  // The answer is held until arrive is called, so the editor is left while its save is still under
  // way.
  answers["PUT /api/admin/flows/f"] = {
    json: { flow: { version: 4 } },
    after: new Promise<void>((done) => (arrive = done)),
  };
  fireEvent.change(name(), { target: { value: "Thaw" } });
  await press("Save");
  await waitFor(() => expect(lastSaved()).toMatchObject({ name: "Thaw" }));
  cleanup();
  // The engine has the save already, as version 4, though the first editor never heard of it.
  await open({ ...chain, name: "Thaw", version: 4 });
  delete answers["PUT /api/admin/flows/f"];
  fireEvent.change(name(), { target: { value: "Thaw, too" } });
  await press("Save");
  await waitFor(() => expect(lastSaved()).toMatchObject({ name: "Thaw, too", baseVersion: 4 }));
  // Lets the held answer go, which would otherwise stay open.
  arrive();
});

it("leaves the graph alone when somebody only looks at its steps", async () => {
  await open(diamond);
  await choose("Execution", "Linear (step by step)");
  expect(await screen.findByText(/^This flow has a non-linear graph/)).toBeTruthy();
  // Back in the first mode with no step touched, the flow equals what was loaded, so Save sends
  // nothing.
  await choose("Execution", "Parallel (DAG — fan-out / join)");
  await press("Save");
  await button("Saved");
  expect(writes()).toEqual([]);

  await choose("Execution", "Linear (step by step)");
  // A single edit in the list is enough to turn the graph into a chain: the four edges of the
  // diamond give way to s to a, a to b and b to e.
  await userEvent.type(screen.getAllByPlaceholderText("Label")[0] as HTMLElement, "!");
  await press("Save");
  await button("Saved");
  expect(lastSaved().edges.map(({ source, target }: Record<string, string>) => `${source}${target}`)).toEqual([
    "sa",
    "ab",
    "be",
  ]);
  expect(screen.queryByText(/^This flow has a non-linear graph/)).toBeNull();
});

it("doesn't take what is typed during an activation for saved", async () => {
  await open(chain);
  const activated = held();
  // Holds the activation open, so there is time to type while it runs.
  answers["POST /api/admin/flows/f/activate"] = { json: {}, after: activated.until };
  await press("Activate");
  await screen.findByText("Activating…");
  expect(await button("Saved")).toHaveProperty("disabled", true);
  fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Thaw" } });
  activated.release();
  await waitFor(() => expect(screen.getByRole("combobox", { name: "Status" })).toHaveProperty("value", "active"));
  // No PUT comes first, as nothing was unsaved when Activate was pressed.
  expect(writes().map(({ call }) => call)).toEqual(["POST /validate", "POST /dry-run", "POST /activate"]);
  // The flow is active now and the name typed meanwhile still counts as an edit, so Save asks
  // before it deactivates.
  await press("Save");
  expect(await screen.findByText(/^Saving changes will deactivate this workflow/)).toBeTruthy();
});

it("says what is missing before it asks the engine, and what the engine says after", async () => {
  await open(diamond);
  await choose("Type of the next node", "Tool call");
  await press("Add node");
  await press("Activate");
  // This comes from the page's own check. The single write counted at the end is the later PUT, so
  // Activate sent nothing.
  expect((await screen.findByRole("alert")).textContent).toBe('Node "Tool call": tool_call needs a tool name.');
  await userEvent.type(screen.getByLabelText("Tool name"), "gone");
  answers["PUT /api/admin/flows/f"] = { status: 404, json: { error: "This workflow is gone" } };
  await press("Save");
  expect((await screen.findByRole("alert")).textContent).toBe("This workflow is gone");
  expect(writes()).toHaveLength(1);
});

it("joins nodes by their names, with a label where the engine has to choose", async () => {
  await open({ ...diamond, nodes: [node("s", "start"), node("c", "condition"), node("e", "end")], edges: [] });
  await choose("From", "c");
  await choose("To", "e");
  const label = screen.getByPlaceholderText("branch label");
  // An edge that leaves a condition needs a label, even with both ends chosen.
  expect(await button("Add edge")).toHaveProperty("disabled", true);
  await userEvent.type(label, " yes {Enter}");
  // The same as the label before it but for the blanks, so three entries make two edges.
  await userEvent.type(label, "yes{Enter}");
  await userEvent.type(label, "no{Enter}");
  expect(screen.getByRole("heading", { name: /^Edges \(2\)/ })).toBeTruthy();
  // The third button belongs to e, where both edges end; they go with the node.
  await userEvent.click(screen.getAllByRole("button", { name: "Remove node" })[2] as HTMLElement);
  expect(screen.getByRole("heading", { name: /^Edges \(0\)/ })).toBeTruthy();
});

it("keeps the last arguments that could be read, and shows those that were typed", async () => {
  await open({
    ...diamond,
    nodes: [{ ...node("t", "tool_call"), data: { tool_name: "t", tool_args: { a: 1 } } }],
    edges: [],
  });
  const box = screen.getByLabelText("Tool arguments");
  expect(box).toHaveProperty("value", '{"a":1}');
  fireEvent.change(box, { target: { value: "{" } });
  expect(await screen.findByText("Invalid JSON — must be a JSON object.")).toBeTruthy();
  // An emptied box stays empty and doesn't fall back to {"a":1}, the last arguments that could be
  // read.
  fireEvent.change(box, { target: { value: "" } });
  expect(box).toHaveProperty("value", "");

  // What is changed in the steps holds in the graph as well.
  await choose("Execution", "Linear (step by step)");
  fireEvent.change(screen.getByLabelText("Tool arguments"), { target: { value: '{"b":2}' } });
  await choose("Execution", "Parallel (DAG — fan-out / join)");
  expect(screen.getByLabelText("Tool arguments")).toHaveProperty("value", '{"b":2}');
});

it("shows the test of a branch from before expressions had a name of their own, which still runs", async () => {
  // The test stands under condition here, and the data has no expression at all.
  const branch = { ...node("b", "expression_branch"), data: { condition: "{{last_output}} == yes" } };
  await open({ ...diamond, nodes: [branch], edges: [] });
  expect(screen.getByDisplayValue("{{last_output}} == yes")).toBeTruthy();
});

it("builds a list of steps from the keyboard", async () => {
  await open({ ...chain, nodes: [], edges: [] });
  // The list was empty, yet two steps follow: a Start is put before the new Message, whose label
  // gets the focus.
  await press("Add Step");
  await waitFor(() => expect(document.activeElement).toHaveProperty("value", "Message"));
  const steps = () => screen.getAllByRole("listitem", { name: /^Step / });
  const labels = () => screen.getAllByPlaceholderText("Label").map((field) => (field as HTMLInputElement).value);
  // Bound to one list item, so that element has to outlast the change of type for "Move up" to be
  // found in it.
  const second = within(steps()[1] as HTMLElement);
  await userEvent.selectOptions(second.getByRole("combobox", { name: "Type" }), "condition");
  expect(labels()).toEqual(["Start", "Condition"]);
  await userEvent.click(second.getByRole("button", { name: "Move up" }));
  expect(labels()).toEqual(["Condition", "Start"]);
  // The step is first now and can't move up any further, so the focus goes to its other button
  // instead of getting lost.
  await waitFor(() => expect(document.activeElement?.getAttribute("aria-label")).toBe("Move down"));
  expect(steps()[0]?.contains(document.activeElement)).toBe(true);
});

it("runs a flow that waits for somebody on the lane that lasts", async () => {
  const flow = { ...diamond, nodes: [node("s", "start"), node("q", "ask_user")], edges: [edge("s", "q")] };
  await open(flow);
  answers["POST /api/admin/flows/f/execute"] = { json: { executionId: "run-9" } };
  await userEvent.type(screen.getByLabelText("Message"), " go");
  // A look at another screen.
  cleanup();
  // The message typed before is still there: Enter alone sends it, with its leading blank.
  await open(flow);
  await userEvent.type(screen.getByLabelText("Message"), "{Enter}");
  expect((await screen.findByText(/^Dispatched on the durable lane — run run-9\./)).textContent).toContain(
    '"Awaiting input"',
  );
  // The ask_user node in the flow is what makes the run durable; nobody chose that on the page.
  expect(writes()).toEqual([{ call: "POST /execute", body: '{"message":" go","durable":true}' }]);
  answers["POST /api/admin/flows/f/execute"] = { status: 409, json: { error: "Only active workflows run." } };
  await press("Run");
  expect(await screen.findByText(/^HTTP 409\s+Only active workflows run\.$/)).toBeTruthy();
});

it("leads to the runs that wait for an answer, whatever has started them", async () => {
  const executions = [
    { id: "run-2", status: "awaiting_input" },
    { id: "run-1", status: "completed" },
  ];
  const path = "GET /api/admin/executions?flow_id=f&limit=100";
  // The history fails at first, which must leave the rest of the editor usable: open still finds
  // its Save button.
  answers[path] = { status: 500, json: {} };
  await open(diamond);
  await screen.findByText("Could not load run history.");
  answers[path] = { json: { executions } };
  await press("Retry");
  await screen.findByText("Runs that wait for somebody");
  // Two runs come back, and just the one with awaiting_input is listed.
  expect(screen.getAllByTitle("Open run").map(({ textContent }) => textContent)).toEqual(["Waiting for input"]);
});

it("offers the way back when the flow can't be loaded", async () => {
  answers["GET /api/admin/flows/f"] = { status: 404, json: { error: "?" } };
  const onBack = vi.fn();
  // Rendered without open, which would wait for a Save button that doesn't come when loading
  // fails.
  render(
    <MemoryRouter>
      <FlowEditorPage flowId="f" onBack={onBack} />
    </MemoryRouter>,
  );
  expect((await screen.findByRole("alert")).textContent).toContain("HTTP 404");
  await press("Back to Workflows");
  expect(onBack).toHaveBeenCalled();
});
