/*
 * Runs the work-object cards, the record store behind them and the task lookup against a fake
 * engine and a fake host. The engine's answers are set in each test through engine.answer, and
 * changes arrive either as host events or straight through handleWorkObjectEvent. Several tests
 * count engine.requests, so what they check is how often something is asked for as well as what is
 * drawn. The first test works on the parser alone, without the engine.
 */
import type { ChannelEvent } from "@shared/bridge";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

/**
 * The order matters: the engine's address and the host are in place before the modules below are
 * loaded. Static imports would run ahead of these lines, which is why those modules come in
 * through await import.
 */
const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const host = installFakeHost();
const { ChannelMarkdown } = await import("..");
const { lookupTaskByKey } = await import("../../crewline");
const { parseWorkObjectResponse } = await import("./work-object");
const { handleWorkObjectEvent, loadWorkObject } = await import("./work-object-store");
const user = await import("../../core/session/user-auth");
afterAll(engine.stop);

beforeEach(() => {
  user.clearUserAuth();
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "admin" });
});

/**
 * An engine answer with one work object in it. The extra fields are spread last, so a test can
 * replace the title or version as well as add to them.
 */
const object = (type: string, id: string, fields: object = {}) => ({
  json: {
    work_object: {
      schema: "WorkObject@1",
      entity_type: type,
      ref: { type, id },
      title: "Load the table",
      version: 1,
      ...fields,
    },
  },
});

it("keeps a record within its bounds and writes the address itself", () => {
  const action = { id: "open", label: "Open" };
  // Nine fields, the first two empty: seven have a value, one more than the six a card keeps.
  const fields = Array.from({ length: 9 }, (_, index) => ({ label: "L", value: index < 2 ? "" : String(index) }));
  const parsed = parseWorkObjectResponse(
    object("run", "a b", {
      url: "javascript:alert(1)",
      version: "3",
      status: { label: "Running\0", tone: "purple" },
      fields,
      actions: { primary: [{ id: "" }, action, action], overflow: Array(7).fill(action) },
    }).json,
    "run",
  );
  // The text "3" is not a number, so the version falls back to 0, and the unknown tone purple
  // becomes neutral. The address is built from type and id, with the space encoded, whatever url
  // the engine sent.
  expect(parsed).toMatchObject({ url: "qor://run/a%20b", version: 0, status: { label: "Running", tone: "neutral" } });
  // Of the primary actions the first two are taken and then the one without an id is dropped,
  // which leaves one although a third was valid. The seven overflow actions are cut to five.
  expect([parsed?.fields.length, parsed?.actions.primary.length, parsed?.actions.overflow.length]).toEqual([6, 1, 5]);
  // A record of another type than the one asked for is refused as a whole.
  expect(parseWorkObjectResponse(object("run", "a").json, "task")).toBeNull();
});

it("draws a link alone as a card and one in a sentence as a chip, and follows changes", async () => {
  let version = 1;
  engine.answer(() => object("run", "r1", { version, status: { label: version > 1 ? "Done" : "Running" } }));
  render(<ChannelMarkdown content={"[my run](qor://run/r1)\n\nSee [my run](qor://run/r1/)."} />);
  const card = await screen.findByTestId("work-object-card");
  expect(card.textContent).toContain("Running");
  expect(screen.getByRole("button", { name: /^run/ }).textContent).toBe("runRunning");
  // Both links, one with a trailing slash, lead to the same record, so one request serves the card
  // and the chip.
  expect(engine.requests).toHaveLength(1);
  version = 2;
  const event: ChannelEvent = { slug: "x", type: "work_object.invalidate", entity_type: "run", id: "r1", version };
  act(() => host.push("onChannelEvent", event));
  await waitFor(() => expect(card.textContent).toContain("Done"));
  // The same version announced twice: it is already held, so the count stays at two requests.
  act(() => host.push("onChannelEvent", event));
  expect(engine.requests).toHaveLength(2);
});

it("asks again when a change is announced while the engine answers", async () => {
  let asked = 0;
  engine.answer(() => {
    asked += 1;
    // The change to version 105 arrives before the first answer, which still carries 100. That
    // answer is already out of date, so the load has to ask once more before it resolves.
    if (asked === 1) {
      handleWorkObjectEvent({ slug: "x", type: "work_object.invalidated", entity_type: "run", id: "r2", version: 105 });
    }
    return object("run", "r2", { version: asked === 1 ? 100 : 105 });
  });
  expect(await loadWorkObject({ type: "run", id: "r2" })).toMatchObject({ version: 105 });
  expect(asked).toBe(2);
});

it("asks for four things at a time", async () => {
  let open = 0;
  let most = 0;
  // Kept before the stub is set, or the stub would call itself.
  const send = globalThis.fetch;
  vi.stubGlobal("fetch", async (...request: Parameters<typeof fetch>) => {
    open += 1;
    most = Math.max(most, open);
    return send(...request).finally(() => {
      open -= 1;
    });
  });
  engine.answer(({ path }) => object("run", path.split("/").at(-1) ?? ""));
  const ids = Array.from({ length: 9 }, (_, index) => `many_${index}`);
  const loaded = await Promise.all(ids.map((id) => loadWorkObject({ type: "run", id })));
  expect(loaded.map((run) => run?.ref.id)).toEqual(ids);
  // Exactly four shows both the limit and that the nine loads do not simply run one after another.
  expect(most).toBe(4);
  vi.unstubAllGlobals();
});

it("lets an approval be decided where it is linked", async () => {
  const approval = { id: "apr_1", status: "pending", tool_name: "send_sms", created_at: "2026-03-05T08:00:00Z" };
  let status = "pending";
  engine.answer(({ method }) => {
    if (method === "POST") status = "approved";
    return { json: { approval: { ...approval, status } } };
  });
  render(<ChannelMarkdown content="[the text](qor://approval/apr_1)" />);
  fireEvent.click(await screen.findByRole("button", { name: "Allow once" }));
  await screen.findByText("Approved by admin · Allow once.");
  expect(screen.queryByRole("button", { name: "Review" })).toBeNull();
  // The record is read, decided on, then read again.
  await waitFor(() => expect(engine.requests.map(({ method }) => method)).toEqual(["GET", "POST", "GET"]));
});

it("forgets everything with the user, also what is still on its way", async () => {
  const task = { data: { id: "task_0001", taskKey: "TASK-1", title: "Secret", status: "done" } };
  engine.answer(() => ({ json: task }));
  const late = lookupTaskByKey("task-1");
  // The user is cleared while the first lookup is under way, so its answer must not come through.
  user.clearUserAuth();
  expect(await late).toBeNull();
  expect(await lookupTaskByKey("TASK-1")).toMatchObject({ title: "Secret" });
  await lookupTaskByKey("TASK-1");
  // One request for the dropped lookup and one for the next; the third lookup is answered from
  // memory.
  expect(engine.requests).toHaveLength(2);
});

it("shows how a task that a sentence names stands now", async () => {
  let status = "todo";
  engine.answer(() => ({ json: { data: { id: "task_0002", taskKey: "TASK-2", title: "Mast", status } } }));
  render(<ChannelMarkdown content="Is TASK-2 done?" onTaskOpen={() => undefined} />);
  await screen.findByText("To Do");
  status = "done";
  // The event names the task by its key, not by task_0002, and carries no version.
  act(() =>
    host.push("onChannelEvent", { slug: "x", type: "work_object.invalidate", entity_type: "task", id: "TASK-2" }),
  );
  expect(await screen.findByText("Done")).toBeTruthy();
});

it("asks an engine without the common path by type", async () => {
  // A page of its own, since it remembers what its engine lacks.
  vi.resetModules();
  // This fresh copy of the store hides the one loaded at the top.
  const { loadWorkObject } = await import("./work-object-store");
  engine.answer(({ path }) => {
    if (path.startsWith("/api/user/work-objects/")) return { status: 404, json: { error: "Not found" } };
    return { json: { artifact: { id: "art_1", title: "Table", kind: "csv", size_bytes: 2048 } } };
  });
  const table = await loadWorkObject({ type: "deliverable", id: "art_1" });
  expect(table?.fields).toContainEqual({ label: "Size", value: "2 KB" });
  await loadWorkObject({ type: "deliverable", id: "art_2" });
  // The 404 is met once. The second deliverable goes directly to the path of its type.
  expect(engine.requests.map(({ path }) => path)).toEqual([
    "/api/user/work-objects/deliverable/art_1",
    "/api/artifacts/art_1",
    "/api/artifacts/art_2",
  ]);
});
