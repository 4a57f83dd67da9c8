/*
 * Tests the settings dialog through what the user sees and what is sent, with `fetch` replaced by
 * a table of answers. A test fills `answers` before it opens the dialog, because loading starts
 * with the first render, and nothing empties the table between tests. Changing it halfway plays an
 * edit made elsewhere. The requests and their bodies are recorded for the checks.
 */
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { projectChanges } from "./project-form";
import { ProjectSettingsModal } from "./project-settings-modal";

const form = { name: "Frost", description: "", instructions: "", model: "", temperature: "", maxTokens: "" };

// Without an override the settings are null rather than an empty object. "0" has to survive as a
// number although 0 itself is falsy, and "4096.5" is cut to a whole number.
test.each([
  [{}, null],
  [{ temperature: "0" }, { temperature: 0 }],
  [{ maxTokens: "4096.5" }, { max_tokens: 4096 }],
])("%j overrides %j", (typed, settings) => {
  expect(projectChanges({ ...form, ...typed })).toMatchObject({ name: "Frost", description: null, settings });
});

/**
 * Method and path of each request, in order, such as "GET /api/projects/p1".
 */
let sent: string[] = [];
/**
 * The parsed bodies; a request without one adds nothing.
 */
let bodies: object[] = [];
/**
 * Keyed like the entries of `sent`. A request that has no entry is answered with 200 and an empty
 * object, so a PUT succeeds unless a test says otherwise.
 */
let answers: Record<string, [status: number, body: object]> = {};

beforeEach(() => {
  sent = [];
  bodies = [];
  vi.stubGlobal("fetch", async (input: RequestInfo | URL, init?: RequestInit) => {
    // The paths are relative and `URL` needs a base to parse them; only the path goes into the
    // key, without host or query.
    const request = `${init?.method ?? "GET"} ${new URL(String(input), "http://engine.example").pathname}`;
    sent.push(request);
    if (init?.body) bodies.push(JSON.parse(String(init.body)));
    const [status, body] = answers[request] ?? [200, {}];
    return new Response(JSON.stringify(body), { status });
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const open = (onUpdated = () => undefined, onClose = () => undefined) =>
  render(<ProjectSettingsModal projectId="p1" onClose={onClose} onUpdated={onUpdated} />);

test("a project that could not be loaded cannot be overwritten", async () => {
  answers = { "GET /api/projects/p1": [500, {}] };
  open();
  await screen.findByText("Could not load this project.");
  await userEvent.click(screen.getByText("Save changes"));
  // Loading may be tried again, so just the requests that would change something are counted.
  expect(sent.filter((request) => !request.startsWith("GET"))).toEqual([]);
});

test("refused changes do not look done", async () => {
  // As the server sends it: `enabled` is a number and the size is in bytes.
  const file = { id: "f1", name: "a.md", file_type: "md", size_bytes: 1536, enabled: 1 };
  // The settings are broken JSON on purpose: they count as none and the dialog still opens.
  answers = {
    "GET /api/projects/p1": [200, { project: { id: "p1", name: "Frost", settings: "{broken" }, files: [file] }],
    "PUT /api/projects/p1": [403, { error: "Not yours." }],
    "DELETE /api/projects/p1/files/f1": [500, { error: "Try later." }],
  };
  const onUpdated = vi.fn();
  open(onUpdated);
  await userEvent.click(await screen.findByText("Knowledge Files"));
  await userEvent.click(screen.getByLabelText("Delete"));
  await screen.findByText("Try later.");
  // The row is still there after the refused delete; 1536 / 1024 gives the 1.5.
  expect(screen.getByText("md · 1.5KB")).toBeTruthy();
  await userEvent.click(screen.getByText("Save changes"));
  await waitFor(() => expect(screen.getByText("Not yours.")).toBeTruthy());
  // The error was awaited above, so the save has ended by now and a call would have been seen.
  expect(onUpdated).not.toHaveBeenCalled();
});

test("says how high a temperature may be where it is typed", async () => {
  answers = { "GET /api/projects/p1": [200, { project: { id: "p1", name: "Frost" } }] };
  open();
  await userEvent.click(await screen.findByRole("tab", { name: "Settings" }));
  const field = screen.getByRole("spinbutton", { name: "Temperature" });
  // 2 is the highest value allowed, 5 is beyond it, and an empty field means no override and must
  // not complain.
  for (const [typed, isTold] of [
    ["2", false],
    ["5", true],
    ["", false],
  ] as const) {
    // Sets the whole value in one event instead of key by key.
    fireEvent.change(field, { target: { value: typed } });
    expect(screen.queryByText("The temperature goes from 0 to 2.") !== null).toBe(isTold);
  }
});

test("what others have changed since the dialog opened is not taken back", async () => {
  const project = { id: "p1", name: "Frost", description: "Cold nights", instructions: "Be brief" };
  answers = { "GET /api/projects/p1": [200, { project }] };
  open();
  await userEvent.type(await screen.findByDisplayValue("Frost"), " alarms");
  // Swapped after the dialog has loaded, so the fetch that begins the save is the first to see the
  // other person's instructions.
  answers = { "GET /api/projects/p1": [200, { project: { ...project, instructions: "Be kind" } }] };
  await userEvent.click(screen.getByText("Save changes"));
  // The field takes over the merged value, which also shows that the save has ended.
  await screen.findByDisplayValue("Be kind");
  // One body, that of the PUT: the name from here, the instructions from elsewhere, the untouched
  // description as it was.
  expect(bodies).toEqual([
    { name: "Frost alarms", description: "Cold nights", instructions: "Be kind", settings: null },
  ]);
});

test("what was changed when the program ended is there again, unless the dialog was closed", async () => {
  answers = { "GET /api/projects/p1": [200, { project: { id: "p1", name: "Frost", instructions: "Be brief" } }] };
  const instructions = () => screen.findByLabelText<HTMLTextAreaElement>(/^Project Grounding/);
  open();
  await userEvent.type(await instructions(), " and kind");
  // Unmounts without pressing Close, as the end of the program would, so the draft stays.
  cleanup();
  open();
  expect((await instructions()).value).toBe("Be brief and kind");
  await userEvent.clear(await instructions());
  expect((await instructions()).value).toBe("");
  // The emptied field is a draft as well. Close drops it, and the next opening shows the server's
  // text.
  await userEvent.click(screen.getByText("Close"));
  cleanup();
  open();
  expect((await instructions()).value).toBe("Be brief");
});

test("a text that is being pasted outlasts another tab, a press beside the dialog and the end of the program", async () => {
  answers = { "GET /api/projects/p1": [200, { project: { id: "p1", name: "Frost" }, files: [] }] };
  const content = () => screen.getByLabelText<HTMLTextAreaElement>("File content");
  const onClose = vi.fn();
  open(undefined, onClose);
  await userEvent.click(await screen.findByText("Knowledge Files"));
  await userEvent.click(screen.getByText("Paste text"));
  await userEvent.click(content());
  await userEvent.paste("Open the vents at 24 °C");
  // The dialog's parent element is the area around it; a press there must not close it.
  fireEvent.mouseDown(screen.getByRole("dialog").parentElement as HTMLElement);
  expect(onClose).not.toHaveBeenCalled();
  // Choosing another tab unmounts the paste panel, so the text has to come back from where it is
  // kept.
  await userEvent.click(screen.getByText("Settings"));
  await userEvent.click(screen.getByText("Knowledge Files"));
  expect(content().value).toBe("Open the vents at 24 °C");
  cleanup();
  open();
  await userEvent.click(await screen.findByText("Knowledge Files"));
  expect(content().value).toBe("Open the vents at 24 °C");
});
