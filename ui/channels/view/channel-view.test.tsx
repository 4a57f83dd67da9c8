/*
 * Runs the whole channel view against a fake engine and a fake host, and checks what stays on
 * screen when membership, channel or panes change. The engine's answer is set in each test before
 * rendering, and live events are pushed through the host. Setup order matters: engine address and
 * host must be in place before the view is imported. Stored drafts and `keptPictures` are shared
 * by the tests, as cleaning up merely unmounts.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Stands for the pictures the host keeps, by name; a test puts JSON strings in before it renders.
 */
const keptPictures: { [name: string]: string } = {};
/**
 * The rest parameter lets the tests read arguments by place from `mock.lastCall`, which a function
 * without parameters would not allow by type.
 */
const sendMessage = vi.fn(async (..._: unknown[]) => ({ ok: true, queued: false }));
const host = installFakeHost({
  sendMessage,
  getConnectionStates: async () => ({ vault: "connected", roofs: "connected" }),
  // The delay of 50 ms keeps pictures away long enough for a test to send before they have come.
  async getDraftPicture(name) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    return keptPictures[name] ?? null;
  },
});
/**
 * A static import would be hoisted above the setup, and modules that read the engine address or
 * the host while loading would then find neither.
 */
const { ChannelView } = await import("./channel-view");
afterEach(cleanup);
afterAll(engine.stop);

/**
 * Private, so `is_member` decides between 1, an ordinary member, and 0, somebody the channel is
 * closed to.
 */
const vault = (is_member: number) => (
  <ChannelView
    skin="new"
    channel={{ id: "ch_1", slug: "vault", name: "vault", is_private: 1, is_member }}
    currentUser={{ id: "me", name: "Jonas" }}
  />
);

it("shows nothing of a private channel any more to somebody who was removed from it", async () => {
  const entry = { id: "m1", category: "decisions", key: "The code is 4711", value: "4711", updated_at: "" };
  // The entry is given under three keys, so the text appears whichever of them the memory tab
  // reads.
  engine.answer(() => ({ json: { messages: [], members: [], entries: [entry], memories: [entry], memory: [entry] } }));
  const { rerender } = render(vault(1));
  const memory = screen.getByRole("tab", { name: "Memory" });
  // `fireEvent.click` does not move focus as a real click does. The tab must hold it, so that the
  // last check can show where focus goes when the tab disappears.
  memory.focus();
  fireEvent.click(memory);
  await screen.findAllByText(/4711/);
  engine.answer(() => ({ status: 403, json: { error: "Only members can see this channel." } }));
  // With membership gone the key in `ChannelView` turns from "false" to "true", so the old screen
  // is unmounted with all its state and not just redrawn.
  rerender(vault(0));
  await screen.findByText("Only its members can read this channel.");
  expect(screen.queryByText(/4711/)).toBeNull();
  expect(screen.getAllByRole("tab")).toHaveLength(1);
  expect(document.activeElement?.textContent).toBe("Only its members can read this channel.");
});

it("sends a draft with all its pictures, though they are still on their way from the host, and by their names there", async () => {
  engine.answer(() => ({ json: { messages: [], members: [] } }));
  const names = [0, 1].map((place) => `channel-draft-picture:roofs:${place}`);
  for (const name of names) keptPictures[name] = JSON.stringify({ name: `of ${name}`, preview: "data:image/png,eA==" });
  localStorage.setItem("channel-draft:roofs", "Look");
  localStorage.setItem("qor:unsent:pictures:roofs", "1");
  const channel = { id: "ch_6", slug: "roofs", name: "roofs", is_member: 1 };
  render(<ChannelView skin="new" channel={channel} currentUser={{ id: "me", name: "Jonas" }} />);
  await waitFor(() => expect(screen.getByRole<HTMLTextAreaElement>("textbox").disabled).toBe(false));
  // No remove button means that no picture has arrived yet, so the click below really sends while
  // they are on their way.
  expect(screen.queryAllByRole("button", { name: /^Remove/ })).toHaveLength(0);
  fireEvent.click(screen.getByRole("button", { name: "Send message" }));
  await waitFor(() => expect(sendMessage).toHaveBeenCalled());
  // Place 1 holds the text and place 5 the attachments. Each attachment carries the stored name as
  // its content, not the picture's data, and the order of the draft is kept.
  expect(sendMessage.mock.lastCall?.[1]).toBe("Look");
  expect(sendMessage.mock.lastCall?.[5]).toMatchObject(
    names.map((name) => ({ fileName: `of ${name}`, content: name })),
  );
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe("");
});

it("offers nobody who was removed to stop an agent or answer its question, and tells of no answer as given", async () => {
  engine.answer(() => ({ json: { messages: [], members: [] } }));
  const pump = (is_member: number) => (
    <ChannelView
      skin="new"
      channel={{ id: "ch_5", slug: "pump", name: "pump", is_member }}
      currentUser={{ id: "me", name: "Jonas" }}
    />
  );
  const { rerender } = render(pump(1));
  // Pushes a question as the host would. `act` lets React finish its updates before the test goes
  // on.
  const ask = (requestId: string, title: string) => {
    const payload = { type: "confirm", title };
    act(() => host.push("onChannelEvent", { slug: "pump", type: "ask_user", requestId, agentSlug: "solder", payload }));
  };
  const works = { slug: "pump", type: "agent_tool_call", agentSlug: "almanac", toolName: "compare" };
  act(() => host.push("onChannelEvent", works));
  expect(await screen.findByRole("button", { name: "Stop" })).toBeTruthy();
  ask("q1", "Open the valve?");
  ask("q2", "Close the lid?");
  // Two questions are open, so there are two such buttons; the first belongs to "q1", and "q2"
  // stays unanswered.
  const [first] = await screen.findAllByRole("button", { name: "Confirm" });
  fireEvent.click(first as HTMLElement);
  expect(screen.getByText(/You answered/)).toBeTruthy();
  // This channel is not private, so the key stays "false" and the same screen lives on. That is
  // why both questions can still be there, now without their buttons.
  rerender(pump(0));
  await screen.findByRole("button", { name: "Join channel" });
  expect(screen.getAllByRole("region", { name: "Question" })).toHaveLength(2);
  for (const name of ["Confirm", "Stop"]) expect(screen.queryByRole("button", { name })).toBeNull();
  expect(screen.queryByText(/You answered/)).toBeNull();
});

it("lets a deleted channel be read where something leads to it, and offers nobody to write or join there", async () => {
  const root = { id: "m1", author_id: "ines", author_name: "Ines", author_type: "user", content: "It has run dry" };
  engine.answer(() => ({ json: { messages: [{ ...root, created_at: "2026-01-02T10:00:00Z" }], members: [] } }));
  const channel = { id: "ch_2", slug: "spring", name: "spring", is_member: 1, status: "archived" };
  // The jump opens the thread by itself, with no click.
  render(
    <ChannelView skin="new" channel={channel} currentUser={{ id: "me", name: "Jonas" }} jumpToThreadRootId="m1" />,
  );
  await screen.findByRole("complementary", { name: /Thread/ });
  // Twice, because the join prompt stands both under the messages and in the thread, and for an
  // archived channel it says this instead of offering to join.
  expect(screen.getAllByText(/was archived\. Its history is kept\./)).toHaveLength(2);
  expect(screen.queryByRole("button", { name: /join/i })).toBeNull();
  expect(screen.queryByRole("textbox")).toBeNull();
  expect(screen.queryByText("Connecting...")).toBeNull();
});

it("does not put what was begun in a deleted channel into the box of another one that has its name", async () => {
  engine.answer(() => ({ json: { messages: [], members: [] } }));
  // One text each from the channel's box, a reply in a thread and an edit of a message.
  const begun = {
    "channel-draft:pumps": "Between us",
    "channel-draft:thread:pumps:m1": "nobody",
    "qor:unsent:edit:pumps:m2": "may know",
  };
  for (const [key, text] of Object.entries(begun)) localStorage.setItem(key, text);
  keptPictures["channel-draft-picture:thread:pumps:m1:0"] = JSON.stringify({ name: "leak.png", preview: "data:,eA==" });
  // Unmounting first makes each call a fresh start. The slug stays "pumps" while the id varies,
  // which is what tells a channel from its namesake.
  const open = (id: string) => {
    cleanup();
    const channel = { id, slug: "pumps", name: "pumps", is_member: 1 };
    render(<ChannelView skin="new" channel={channel} currentUser={{ id: "me", name: "Jonas" }} />);
    return screen.findByRole<HTMLTextAreaElement>("textbox");
  };
  // Opening the same id twice must keep the draft both times: first when nothing yet says whose it
  // is, then when it has been seen with "ch_3".
  for (const _ of ["from an earlier version", "again"]) expect((await open("ch_3")).value).toBe("Between us");
  expect((await open("ch_4")).value).toBe("");
  // The three are the texts in `begun`; the dialog lists them in that order.
  const dialog = await screen.findByRole("dialog", { name: "3 messages were not sent" });
  expect(dialog.textContent).toContain("#pumps was deleted. What you wrote:\n\nBetween us\n\nnobody\n\nmay know");
  expect(Object.keys(begun).filter((key) => localStorage.getItem(key))).toEqual([]);
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: "Copy text" }));
  await screen.findByText(/What you attached: leak.png/);
  // Replaced so that saving works whatever the DOM of the test offers for object addresses.
  Object.assign(URL, { createObjectURL: () => "", revokeObjectURL() {} });
  await user.click(screen.getByRole("button", { name: "Save picture" }));
  // Once the text is copied and the picture saved, nothing may remain under the keys that held
  // them for the dialog.
  await waitFor(() => expect(Object.keys(localStorage).filter((key) => key.includes("former"))).toEqual([]));
});

it("shows a thread that is opened while an artifact stands where it comes, and one writes on once it is closed", async () => {
  const content = '<antArtifact identifier="a" type="text/plain" title="Readings">1</antArtifact>';
  const message = {
    id: "m1",
    author_id: "almanac",
    author_name: "Almanac",
    author_type: "agent",
    reply_count: 1,
    content,
  };
  engine.answer(() => ({ json: { messages: [{ ...message, created_at: "2026-01-02T10:00:00Z" }], members: [] } }));
  const channel = { id: "ch_7", slug: "vault", name: "vault", is_member: 1 };
  render(<ChannelView skin="new" channel={channel} currentUser={{ id: "me", name: "Jonas" }} />);
  const user = userEvent.setup();
  await user.click(await screen.findByRole("button", { name: /Readings/ }));
  // The element itself is kept, so that `isConnected` can tell later that this very pane has left
  // the page.
  const artifact = await screen.findByRole("complementary", { name: "Artifact" });
  const replies = screen.getByRole("button", { name: /Open thread/ });
  await user.click(replies);
  await screen.findByRole("complementary", { name: /Thread/ });
  expect(artifact.isConnected).toBe(false);
  await user.click(screen.getByRole("button", { name: "Close thread" }));
  // Nothing is clicked in between: the keys go to whatever has focus, so this passes only if
  // closing the thread put it in the message box.
  await user.keyboard("ok thanks");
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe("ok thanks");
  // The first click opens the thread, the second finds it open already. Focus has to end up inside
  // it all the same.
  await user.click(replies);
  await user.click(replies);
  expect(document.activeElement?.closest("aside")).toBe(screen.getByRole("complementary", { name: /Thread/ }));
});
