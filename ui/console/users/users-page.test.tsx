/*
 * Drives the users page through its rendered screen against a fake engine, and checks both what is
 * shown and which requests went out. Each test starts from the default answers that `beforeEach`
 * lays down, and overrides entries by method and path. An entry may be swapped halfway through a
 * test, so that the same press is first refused and then works. The engine's address has to be
 * stubbed before the page's modules load, which fixes the order of the first statements.
 */
import type { UserData } from "@shared/bridge";
import { fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Static imports are hoisted above the stub, so these two modules are loaded with `await import`
 * once the address stands.
 */
const { clearUserAuth, setUserData } = await import("@core");
const { UsersPage } = await import("./users-page");

const admin: UserData = { id: "u", name: "Ada", email: "a@b.example", role: "admin" };
/**
 * The slash in the id tells whether paths are encoded: the answers are filed under `b%2Fo`, a
 * single path segment.
 */
const bo = { id: "b/o", name: "Bo", email: "bo@b.example", role: "user", status: "active", agent_count: 2 };
/**
 * An account at the edges: a status that is neither `active` nor `disabled`, and no `agent_count`.
 * Its login is at noon UTC, so the expected day holds in nearly every time zone.
 */
const cy = {
  id: "cy",
  name: "Cy",
  email: "cy@b.example",
  role: "admin",
  status: "odd",
  last_login_at: "2026-04-16T12:00:00Z",
};
const agents = [
  { id: "al", name: "almanac" },
  { id: "so", name: "solder", slug: "solder", description: "Firmware" },
];

let answers: Record<string, EngineAnswer> = {};
beforeEach(() => {
  clearUserAuth();
  setUserData(admin);
  answers = {
    "GET /api/admin/users": { json: { users: [bo, cy] } },
    "GET /api/admin/agents": { json: { agents } },
    "GET /api/admin/users/b%2Fo/agents": { json: { agents: [{ id: "al" }] } },
  };
  // The entry is looked up when a request arrives, so a test can change `answers` after rendering.
  // The query belongs to the key. A request without an entry gets a 500 and cannot pass for an
  // empty result.
  engine.answer(({ method, path }) => answers[`${method} ${path}`] ?? { status: 500, json: {} });
});
/**
 * Bodies stay raw JSON text, so the expectations also fix which fields are sent and in what order.
 */
const sent = (method: string) =>
  engine.requests.filter((request) => request.method === method).map(({ path, body }) => [path, body]);
/**
 * A row's accessible name is built from its content, so matching its beginning finds the person
 * without spelling out the other cells.
 */
const inRow = async (name: string) => within(await screen.findByRole("row", { name: new RegExp(`^${name}`) }));
/** Without the avatar, which says nothing that the name doesn't. */
const words = (row: Awaited<ReturnType<typeof inRow>>) =>
  row
    .getAllByRole("cell")
    .slice(1)
    .map((cell) => cell.textContent);
const alert = async () => (await screen.findByRole("alert")).textContent;

it("lists who there is, and looks for others once the typing pauses", async () => {
  answers["GET /api/admin/users?search=a%20%26"] = { json: { users: [] } };
  render(<UsersPage />);
  // Five texts for six columns: the column with the name is not among the `cell` roles, and the
  // actions are icon buttons without text.
  expect(words(await inRow("Bo"))).toEqual(["user", "2", "active", "—", ""]);
  // An administrator shows "All" in place of a count, and an unknown status is shown as it came.
  expect(words(await inRow("Cy"))).toEqual(["admin", "All", "odd", "16/04/2026", ""]);
  expect(screen.getByText("2 users")).toBeTruthy();
  await userEvent.type(screen.getByRole("searchbox"), "a &");
  await screen.findByText('No users yet. Click "Create User" to get started.');
  // One request for the first list and one for the finished text "a &". A request for each of the
  // three keystrokes would make four.
  expect(sent("GET").filter(([path]) => path?.startsWith("/api/admin/users"))).toHaveLength(2);
});

it("does not take a refused list for an empty one", async () => {
  answers["GET /api/admin/users"] = { status: 403, json: { error: "Only administrators may do this." } };
  render(<UsersPage />);
  expect(await alert()).toContain("Only administrators may do this.");
  // Checked only after the alert has appeared, when the list has been answered; before that the
  // empty text could be missing just because the page is loading.
  expect(screen.queryByText(/No users yet/)).toBeNull();
});

it("creates once, only with everything filled in, and keeps what a refusal leaves open", async () => {
  answers["POST /api/admin/users"] = { status: 400, json: { error: "A password needs at least 8 characters." } };
  // Without a delay between the simulated actions, the second press of a pair follows close on the
  // first.
  const user = userEvent.setup({ delay: null });
  const open = async () => {
    const { unmount } = render(<UsersPage />);
    await user.click(screen.getByRole("button", { name: "Create User" }));
    return { leave: unmount, dialog: within(await screen.findByRole("dialog")) };
  };
  const { leave, dialog: first } = await open();
  await user.type(first.getByPlaceholderText("Name"), "Dee");
  await user.type(first.getByPlaceholderText(/^Password/), "secret");
  leave();
  const { dialog } = await open();
  // Leaving the page drops the password but keeps the name: "Dee" is not typed again, yet it
  // stands in the body expected below.
  expect(dialog.getByPlaceholderText(/^Password/)).toHaveProperty("value", "");
  await user.click(dialog.getByRole("button", { name: "Create" }));
  expect(await alert()).toBe("All fields are required");
  // The name came back filled in, so Email is the first empty field and gets the focus.
  expect(document.activeElement).toBe(dialog.getByPlaceholderText("Email"));
  expect(sent("POST")).toEqual([]);

  await user.type(dialog.getByPlaceholderText("Email"), "dee@b.example");
  await user.type(dialog.getByPlaceholderText(/^Password/), "short{Enter}{Enter}");
  // The alert about missing fields may still be up, so its text is polled until the engine's
  // reason has replaced it.
  await waitFor(async () => expect(await alert()).toBe("A password needs at least 8 characters."));
  answers["POST /api/admin/users"] = {};
  await user.dblClick(dialog.getByRole("button", { name: "Create" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  const form = '{"name":"Dee","email":"dee@b.example","role":"user","password":"short"}';
  // Four presses make two requests: the two Enters count as one and are refused, the double click
  // counts as one and succeeds. The equal bodies show that the refusal left the entries in place.
  expect(sent("POST")).toEqual([
    ["/api/admin/users", form],
    ["/api/admin/users", form],
  ]);
});

it("sends of an account only what was changed", async () => {
  // A failure without a JSON body gives no reason to show, so the dialog falls back on its own
  // "Update failed".
  answers["PUT /api/admin/users/b%2Fo"] = { status: 500 };
  render(<UsersPage />);
  const user = userEvent.setup();
  await user.click((await inRow("Bo")).getByRole("button", { name: "Edit" }));
  await user.click(screen.getByRole("radio", { name: "Admin" }));
  await user.click(screen.getByRole("button", { name: "Update" }));
  expect(await alert()).toBe("Update failed");
  answers["PUT /api/admin/users/b%2Fo"] = {};
  await user.click(screen.getByRole("button", { name: "Update" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // The last request is the repeated one. Name and email were not touched, so the role travels
  // alone.
  expect(sent("PUT").at(-1)).toEqual(["/api/admin/users/b%2Fo", '{"role":"admin"}']);
});

it("flips a status once for a double click, however quick the answer", async () => {
  answers["PUT /api/admin/users/b%2Fo"] = {};
  render(<UsersPage />);
  const bos = await inRow("Bo");
  // `fireEvent` sends each click separately, so the second can be held back until the first has
  // been answered.
  fireEvent.click(bos.getByRole("button", { name: "active" }), { detail: 1 });
  await waitFor(() => expect(sent("PUT")).toHaveLength(1));
  // Edit is enabled again once the write is over. From here a running write can no longer stop the
  // second click; only its `detail` can.
  await waitFor(() => expect(bos.getByRole("button", { name: "Edit" })).toHaveProperty("disabled", false));
  // Browsers give the second press of a double click a `detail` of 2. The list still answers
  // `active`, so the button has kept its name.
  fireEvent.click(bos.getByRole("button", { name: "active" }), { detail: 2 });
  expect(bos.getByRole("button", { name: "Edit" })).toHaveProperty("disabled", false);
  expect(sent("PUT")).toEqual([["/api/admin/users/b%2Fo", '{"status":"disabled"}']]);
});

it("says why a status stayed, and asks until a deletion has worked", async () => {
  answers["PUT /api/admin/users/cy"] = { status: 401 };
  answers["DELETE /api/admin/users/cy"] = { status: 409, json: { error: "Ask another administrator." } };
  render(<UsersPage />);
  const user = userEvent.setup();
  const row = await inRow("Cy");
  await user.click(row.getByRole("button", { name: "odd" }));
  expect(await alert()).toBe("Admin session expired — re-enter the admin secret to continue.");
  // Whatever is not `active` is flipped to `active`, the odd status included.
  expect(sent("PUT")).toContainEqual(["/api/admin/users/cy", '{"status":"active"}']);

  await user.click(row.getByRole("button", { name: "Delete" }));
  const question = within(await screen.findByRole("dialog", { name: "Confirm Delete" }));
  await user.click(question.getByRole("button", { name: "Delete" }));
  // Searched inside the dialog, because the page may still show its own alert about the status.
  expect((await question.findByRole("alert")).textContent).toBe("Ask another administrator.");
  answers["DELETE /api/admin/users/cy"] = {};
  // Changed before the second press, so that the reload after the deletion finds Bo alone.
  answers["GET /api/admin/users"] = { json: { users: [bo] } };
  await user.click(question.getByRole("button", { name: "Delete" }));
  await screen.findByText("1 users");
  expect(screen.queryByRole("dialog")).toBeNull();
  // The keyboard goes on at what has taken the row's place.
  expect(document.activeElement).toBe((await inRow("Bo")).getByRole("button", { name: "Delete" }));
});

it("saves a user's agents only when it has seen them all", async () => {
  const own = "GET /api/admin/users/b%2Fo/agents";
  // The default answer is kept aside to be put back for the retry.
  const known = answers[own] ?? {};
  answers[own] = { status: 500, json: { error: "No answer today." } };
  answers["PUT /api/admin/users/b%2Fo/agents"] = {};
  render(<UsersPage />);
  const user = userEvent.setup();
  await user.click((await inRow("Bo")).getByRole("button", { name: "2" }));
  const dialog = within(await screen.findByRole("dialog", { name: "Phan quyen agent" }));
  await dialog.findByText("No answer today.");
  // Saving sends the whole list of agents, so it stays locked while the user's present ones are
  // unknown.
  expect(dialog.getByRole("button", { name: "Save" })).toHaveProperty("disabled", true);

  answers[own] = known;
  await user.click(dialog.getByRole("button", { name: "Retry" }));
  expect(await dialog.findByText("1 / 2 agents")).toBeTruthy();
  await user.click(dialog.getByRole("checkbox", { name: /solder/ }));
  await user.click(dialog.getByRole("button", { name: "Deselect all" }));
  await user.click(dialog.getByRole("button", { name: "Select all" }));
  await user.click(dialog.getByRole("button", { name: "Save" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // Only the last choice counts: solder is ticked, then everything is cleared, then both are
  // selected.
  expect(sent("PUT")).toEqual([["/api/admin/users/b%2Fo/agents", '{"agentIds":["al","so"]}']]);
});

it("gives no agent back that somebody has revoked while the dialog was open", async () => {
  answers["PUT /api/admin/users/b%2Fo/agents"] = {};
  render(<UsersPage />);
  const user = userEvent.setup();
  await user.click((await inRow("Bo")).getByRole("button", { name: "2" }));
  const dialog = within(await screen.findByRole("dialog", { name: "Phan quyen agent" }));
  await dialog.findByText("1 / 2 agents");
  // The engine now says that almanac is gone, while the open dialog still shows it ticked.
  answers["GET /api/admin/users/b%2Fo/agents"] = { json: { agents: [] } };
  await user.click(dialog.getByRole("checkbox", { name: /solder/ }));
  await user.click(dialog.getByRole("button", { name: "Save" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // Only the agent ticked by hand is sent. Sending the dialog's full selection would have given
  // `["al","so"]`.
  expect(sent("PUT")).toEqual([["/api/admin/users/b%2Fo/agents", '{"agentIds":["so"]}']]);
});
