/*
 * Runs the whole config editor against a fake engine and checks what is on the screen, what was
 * sent and what the engine holds afterwards. Each test gives the engine an answering function,
 * renders the editor and works it as a user would. Several tests keep the stored file in a local
 * variable that the answering function reads and writes, so a test can play a second writer by
 * assigning to it. Answers can be held back to put typing, tab changes or unmounting in the middle
 * of a save.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, expect, it } from "vitest";
import {
  type EngineAnswer,
  type EngineRequest,
  held,
  startFakeEngine,
} from "../../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Imported dynamically, after the address is on the global. Static imports would be evaluated
 * before that line runs.
 */
const { ChannelConfigEditor } = await import("./channel-config-editor");
const { clearUserAuth, ToastHost } = await import("@core");
afterAll(engine.stop);
afterEach(() => {
  cleanup();
  clearUserAuth();
});

const file = (content: string, version = 1): EngineAnswer => ({ json: { config: { content, version } } });

function open(answer: (request: EngineRequest) => EngineAnswer, canEdit = true) {
  // Set before rendering, because the editor starts to load its file as soon as it mounts.
  engine.answer(answer);
  render(
    <>
      <ChannelConfigEditor channelSlug="lab" members={[]} canEdit={canEdit} />
      <ToastHost />
    </>,
  );
}
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const choose = (name: string) => userEvent.click(screen.getByRole("tab", { name }));
const textOf = (name: string) => screen.findByRole("textbox", { name });
const writes = () => engine.requests.filter(({ method }) => method !== "GET");

it("keeps what is typed while a save runs, as still to be saved", async () => {
  const save = held();
  open(({ method }) => (method === "PUT" ? { json: { version: 2 }, after: save.until } : file("Be brief")));
  const text = await textOf("CLAUDE.md");
  await userEvent.type(text, ".");
  await userEvent.type(screen.getByRole("textbox", { name: "What changed?" }), "A full stop");
  await press("Save");
  // The PUT is still unanswered here. Its body holds "Be brief." alone, so these words must
  // outlive the answer and count as unsaved on top of version 2.
  await userEvent.type(text, " Be kind.");
  save.release();
  await screen.findByText(/— v2/);
  expect(text).toHaveProperty("value", "Be brief. Be kind.");
  expect(screen.getByText("Unsaved changes")).toBeTruthy();
  expect(writes().map(({ body }) => JSON.parse(body))).toEqual([
    { content: "Be brief.", changeSummary: "A full stop", baseVersion: 1 },
  ]);
});

it("draws only the beginning of a line that would hold up the window, and keeps all of it", async () => {
  // The second line has 100,000 characters and mixes right-to-left with left-to-right letters.
  const text = `Be brief\n${"אa".repeat(50_000)}`;
  open(() => file(text));
  const field = await textOf("CLAUDE.md");
  expect(field).toHaveProperty("value", text);
  expect(field.dataset["veiled"]).toBe("true");
  // Leaving out the textarea makes the query find the drawn copy, which is cut short while the
  // field keeps the full text.
  expect(screen.getByText(/^אa/, { ignore: "textarea" }).textContent?.length).toBeLessThan(1000);
});

it("puts together what two people have changed, and asks about lines that both changed", async () => {
  let stored = { content: "one\ntwo\nthree", version: 1 };
  open(({ method, body }) => {
    if (method !== "PUT") return { json: { config: stored } };
    const { content, baseVersion } = JSON.parse(body);
    // A save on an outdated base is refused together with the file as it stands, which gives the
    // editor what it needs to merge.
    if (baseVersion !== stored.version) return { status: 409, json: { config: stored } };
    stored = { content, version: stored.version + 1 };
    return { json: { version: stored.version } };
  });
  const text = await textOf("CLAUDE.md");
  // Somebody else saves after the editor has loaded version 1. The save on base 1 gets a 409, the
  // added "zero" and "three!" touch different lines, and the merged text goes out on base 2 to
  // become version 3, all from one press.
  stored = { content: "zero\none\ntwo\nthree", version: 2 };
  await userEvent.type(text, "!");
  await press("Save");
  await screen.findByText(/— v3/);
  expect([stored.content, Reflect.get(text, "value")]).toEqual(Array(2).fill("zero\none\ntwo\nthree!"));

  // This time both sides changed the third line, to "THREE" and "three!!". The engine must stay at
  // version 4 until the user has seen both and presses Save again, which makes version 5.
  stored = { content: "zero\none\ntwo\nTHREE", version: 4 };
  await userEvent.type(text, "!");
  await press("Save");
  await screen.findByText(/Both versions stand at the cursor/);
  expect(stored.version).toBe(4);
  const both = "zero\none\ntwo\nTHREE\nthree!!";
  expect(text).toMatchObject({ value: both, selectionStart: both.indexOf("THREE") });
  await press("Save");
  await screen.findByText(/— v5/);
  expect(stored.content).toBe(both);
});

it("takes words that arrived without an answer for the user's own", async () => {
  let stored = { content: "one", version: 1 };
  open(({ method, body }) => {
    if (method !== "PUT") return { json: { config: stored } };
    const { content, baseVersion } = JSON.parse(body);
    if (baseVersion !== stored.version) return { status: 409, json: { config: stored } };
    stored = { content, version: stored.version + 1 };
    // The first save is stored as version 2 but answered with an error, so the editor still
    // believes in version 1. Its next save gets a 409 whose content, "one two", is the user's own
    // earlier text and must not be taken for another person's change of the same line.
    return stored.version === 2 ? { status: 502 } : { json: { version: stored.version } };
  });
  const text = await textOf("CLAUDE.md");
  await userEvent.type(text, " two");
  await press("Save");
  await screen.findByText("HTTP 502");
  await userEvent.type(text, " three");
  await press("Save");
  await screen.findByText(/— v3/);
  expect(stored.content).toBe("one two three");
});

it("keeps what was not saved until its writer is back, also when the last save has arrived unseen", async () => {
  let stored = { content: "one\ntwo", version: 1 };
  const left = held();
  const answer = ({ method, body, path }: EngineRequest): EngineAnswer => {
    if (method !== "PUT") return path.includes("CLAUDE") ? { json: { config: stored } } : file("for one");
    const { content, baseVersion } = JSON.parse(body);
    if (baseVersion !== stored.version) return { status: 409, json: { config: stored } };
    stored = { content, version: stored.version + 1 };
    // The text is stored at once; only the answer waits, so the editor can be gone before it hears
    // of its success.
    return { json: { version: stored.version }, after: left.until };
  };
  open(answer);
  await userEvent.type(await textOf("CLAUDE.md"), " and");
  await press("Save");
  await userEvent.type(await textOf("CLAUDE.md"), " three");
  // Its own tab leads nowhere else.
  await choose("CLAUDE.md");
  // Unmounts the editor in the middle of the save. " three" was typed after the press, so it never
  // reached the engine.
  cleanup();
  // The PUT has to be stored before the next assignment to `stored`, or it would be judged against
  // the wrong version.
  await waitFor(() => expect(stored.version).toBe(2));
  left.release();
  stored = { content: `zero\n${stored.content}`, version: 3 };

  open(answer);
  // "zero" comes from the other writer, " and" had already arrived, and " three" comes from the
  // kept draft. None of them may be lost or doubled.
  expect(await textOf("CLAUDE.md")).toHaveProperty("value", "zero\none\ntwo and three");
  await press("Save");
  await screen.findByText(/— v4/);
  expect(stored.content).toBe("zero\none\ntwo and three");

  // Choosing another tab gives up the draft, unlike unmounting, so the "!" is gone on return.
  await userEvent.type(await textOf("CLAUDE.md"), "!");
  await choose("AGENT.md");
  await choose("CLAUDE.md");
  expect(await textOf("CLAUDE.md")).toHaveProperty("value", stored.content);
});

it("lets nobody save over a file that could not be loaded, but begin one that is missing", async () => {
  // Only a 404 means that the file does not exist yet. After a 500 there may be a text that the
  // user cannot see, so there is no field to type in.
  open(({ path }) => (path.includes("CLAUDE") ? { status: 500 } : { status: 404 }));
  expect(await screen.findByText("Could not load this file.")).toBeTruthy();
  expect(screen.queryByRole("textbox", { name: "CLAUDE.md" })).toBeNull();
  expect(screen.getByRole("button", { name: "Save" })).toHaveProperty("disabled", true);
  await choose("AGENT.md");
  await userEvent.type(await textOf("AGENT.md"), "# almanac");
  expect(screen.getByRole("button", { name: "Save" })).toHaveProperty("disabled", false);
});

it("keeps late answers from another file, and tells of a save that failed there", async () => {
  const refusal = held();
  open(({ method, path }) => {
    if (method === "PUT") return { status: 500, json: { error: "The disk is full." }, after: refusal.until };
    return path.includes("CLAUDE") ? file("for all") : file("for one", 7);
  });
  await userEvent.type(await textOf("CLAUDE.md"), "!");
  await press("Save");
  await choose("AGENT.md");
  await userEvent.type(await textOf("AGENT.md"), "?");
  // Released only after the other file is open and has been typed in. The failure must name its
  // own file and leave the text of this one alone.
  refusal.release();
  expect(await screen.findByText("CLAUDE.md: The disk is full.")).toBeTruthy();
  expect(await textOf("AGENT.md")).toHaveProperty("value", "for one?");
  expect(screen.getByText("Unsaved changes")).toBeTruthy();
});

it("restores an old version in place of what was written", async () => {
  let content = "new";
  open(({ method, path }) => {
    // The only POST is the rollback; from then on the engine answers with the old text.
    if (method === "POST") content = "old";
    const version = {
      id: "v1",
      version: 1,
      change_summary: "",
      updated_by_type: "agent",
      created_at: "2026-03-04T12:00Z",
    };
    return path.endsWith("/history") ? { json: { history: [version] } } : file(content);
  });
  await userEvent.type(await textOf("CLAUDE.md"), "er");
  await press("History");
  expect(await screen.findByText("No description")).toBeTruthy();
  expect(screen.getByText("agent · Mar 4")).toBeTruthy();
  await press("Rollback");
  await waitFor(async () => expect(await textOf("CLAUDE.md")).toHaveProperty("value", "old"));
  expect(screen.queryByText("No description")).toBeNull();
  // No PUT is among the writes, so the unsaved "newer" was replaced without ever being sent.
  expect(writes().map(({ path }) => path)).toEqual(["/api/channels/lab/configs/CLAUDE.md/rollback/1"]);
});

it("lets a number be typed anew", async () => {
  open(({ method }) => (method === "PUT" ? { json: { version: 2 } } : file('{"other": true}')));
  await choose("Settings");
  const field = await screen.findByRole("spinbutton", { name: "Max parallel agents" });
  // The stored file does not have this setting, so the field shows the default.
  expect(field).toHaveProperty("value", "3");
  // Backspace leaves the field empty for a moment. If the 3 sprang back then, the 5 would make it
  // 35.
  await userEvent.type(field, "{Backspace}5");
  await press("Save");
  await waitFor(() => expect(writes()).toHaveLength(1));
  const { content } = JSON.parse(writes()[0]?.body ?? "");
  // Settings that the form does not know have to pass through a save unchanged.
  expect(JSON.parse(content)).toEqual({ other: true, max_parallel_agents: 5 });
});

it("shows others what holds, and lets them change nothing", async () => {
  open(() => file("{}"));
  // Leaves an unsaved draft behind, to show that the read-only view below displays the stored "{}"
  // instead.
  await userEvent.type(await textOf("CLAUDE.md"), "Written as an admin");
  cleanup();
  open(() => file("{}"), false);
  expect(await textOf("CLAUDE.md")).toMatchObject({ readOnly: true, value: "{}" });
  expect(screen.getByText("Read-only. Only channel admins can edit instructions.")).toBeTruthy();
  expect(screen.queryByRole("button", { name: "Save" })).toBeNull();
  await choose("Settings");
  // A disabled fieldset, whose role is group, disables the controls inside it.
  expect((await screen.findByRole("group")).hasAttribute("disabled")).toBe(true);
});

it("gives what was written back to who may no longer save it, and keeps it until they are done with it", async () => {
  engine.answer(() => file("Be brief"));
  // The editor treats a channel as settled only once its member list is not empty, so this test
  // needs a member.
  const members = [{ member_id: "u1", member_type: "user", name: "Bo", slug: "bo", role: "admin" }] as const;
  const editor = (canEdit: boolean) => <ChannelConfigEditor channelSlug="lab" members={members} canEdit={canEdit} />;
  const { rerender } = render(editor(true));
  // The setup also puts a clipboard stub in place, which is what `readText` reads further down.
  const user = userEvent.setup();
  await user.type(await textOf("CLAUDE.md"), ", and kind");
  rerender(editor(false));
  expect(await textOf("CLAUDE.md")).toMatchObject({ readOnly: true, value: "Be brief" });
  // Losing the right to edit changes the pane's key and mounts it anew. The focused field goes
  // with the old pane, yet the focus must stay inside the panel.
  expect(screen.getByRole("tabpanel").contains(document.activeElement)).toBe(true);
  // Without the right to edit, changing tabs does not clear the draft, so "Copy text" can still
  // offer it.
  await choose("AGENT.md");
  await choose("CLAUDE.md");
  await user.click(await screen.findByRole("button", { name: "Copy text" }));
  expect(await navigator.clipboard.readText()).toBe("Be brief, and kind");
  await user.click(screen.getByRole("button", { name: "Discard" }));
  rerender(editor(true));
  expect(await textOf("CLAUDE.md")).toHaveProperty("value", "Be brief");
});

it("switches a hook only when the engine agrees, and reads its log once", async () => {
  const hook = { id: "h1", name: "Wake up", event: "post_message", action_type: "run_flow", enabled: true };
  const logs = [{ id: "l1", status: "failed", event: "post_message", duration_ms: 12, error: "Nobody there" }];
  open(({ method, path }) => {
    // The refusal must leave the switch on, as the engine still has the hook enabled.
    if (method === "PUT") return { status: 403 };
    if (path.includes("/logs")) return { json: { logs, stats: { total: 4, success_count: 3, avg_duration_ms: 12.4 } } };
    return path.endsWith("/hooks") ? { json: { hooks: [hook] } } : {};
  });
  await choose("Hooks");
  const knob = await screen.findByRole("switch", { name: "Wake up" });
  await userEvent.click(knob);
  expect(await screen.findByText("Only channel admins can pause or resume this.")).toBeTruthy();
  expect(knob.getAttribute("aria-checked")).toBe("true");

  const head = screen.getByRole("button", { name: /Wake up/ });
  await userEvent.click(head);
  expect(await screen.findByText("Nobody there")).toBeTruthy();
  expect(screen.getByText("avg 12ms")).toBeTruthy();
  // Closes and reopens the hook. The entries must be back without a second request for the log.
  await userEvent.click(head);
  await userEvent.click(head);
  expect(await screen.findByText("Nobody there")).toBeTruthy();
  expect(engine.requests.filter(({ path }) => path.includes("/logs"))).toHaveLength(1);
});
