/*
 * Mounts the thread panel against a fake engine and checks what a reader sees and what its
 * callbacks are told. The engine starts first and its address is put on the global object; only
 * then is the panel imported, so the address is in place when that module and its imports are
 * evaluated. Each test sets the engine's answer before it calls `show`, because the panel asks for
 * its replies as soon as it stands.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import type { MessageRowHandlers } from "../list";
import type { ChannelMessage } from "../record";
import type { ThreadPanelProps } from "./thread-panel";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ThreadPanel } = await import("./thread-panel");
afterAll(engine.stop);

const ROOT: ChannelMessage = {
  id: "root",
  authorId: "a1",
  authorType: "agent",
  authorName: "Almanac",
  content: "Which slope?",
  mentions: [],
  createdAt: "2026-03-02T08:00:00.000Z",
  parentId: null,
  replyCount: 1,
};

/**
 * `props` is spread last, so a test overrides just what it names. Handlers come apart from the
 * props because they sit inside `context`, which would otherwise have to be written out whole.
 */
const show = (props: Partial<ThreadPanelProps>, handlers: MessageRowHandlers = {}) =>
  render(
    <ThreadPanel
      context={{ skin: "new", currentUserId: "me", canModerate: false, channelSlug: "general", handlers }}
      parentMessage={ROOT}
      allMessages={[ROOT]}
      version={0}
      streamingAgents={new Map()}
      activeToolCalls={new Map()}
      typingUsers={new Map()}
      reactionsByMessage={new Map()}
      editsByMessage={new Map()}
      deletedIds={new Set()}
      onDeleted={vi.fn()}
      workingTurns={[]}
      composer={{ connected: true, onTyping: vi.fn(), agentMembers: [] }}
      onSendReply={async () => []}
      alsoSendSupported={false}
      onClose={vi.fn()}
      {...props}
    />,
  );

it("tells of a reply that came live and was deleted while frames were missed", async () => {
  engine.answer(({ path }) => (path.includes("parentId=root") ? { json: { messages: [] } } : { status: 404 }));
  const onDeleted = vi.fn();
  // The reply is in the live list, yet the page that the engine returns is empty, so it must have
  // been deleted without a frame that said so.
  const reply = { ...ROOT, id: "gone", parentId: "root", createdAt: "2026-03-02T08:01:00.000Z" };
  show({ allMessages: [ROOT, reply], onDeleted });
  await vi.waitFor(() => expect(onDeleted).toHaveBeenCalledWith(["gone"]));
});

it("hands on what is filled in under an older reply, with the thread that it belongs to", async () => {
  const reply = {
    id: "old",
    author_id: "a1",
    author_type: "agent",
    author_name: "Almanac",
    content: '[block:form id="f"][input label="Slope"][/block]',
    created_at: "2026-03-02T08:01:00.000Z",
    parent_id: "root",
  };
  engine.answer(({ path }) => (path.includes("parentId=root") ? { json: { messages: [reply] } } : { status: 404 }));
  const onBlockAction = vi.fn(async () => true);
  show({}, { onBlockAction });
  await userEvent.type(await screen.findByLabelText("Slope"), "North");
  await userEvent.click(screen.getByRole("button", { name: "Submit" }));
  // `_threadId` is what the panel adds to the values of the form. `objectContaining` lets further
  // values pass.
  const values = { _blockId: "f", _messageId: "old", _threadId: "root", Slope: "North" };
  expect(onBlockAction).toHaveBeenCalledExactlyOnceWith("submit", expect.objectContaining(values));
});

it("lets nobody write who has not joined the channel", () => {
  engine.answer(() => ({ json: { messages: [] } }));
  // The "also send" box is supported here and must still stay away, since the prompt takes the
  // place of everything used for writing.
  show({ alsoSendSupported: true, joinPrompt: "Join to reply" });
  screen.getByText("Join to reply");
  expect(screen.queryByRole("textbox")).toBeNull();
  expect(screen.queryByRole("checkbox")).toBeNull();
});

it("leads to a reply that is older than the newest ones", async () => {
  // Seconds beyond 59 roll over into minutes in `Date.UTC`, so all 260 replies have rising times.
  const replies = Array.from({ length: 260 }, (_, at) => ({
    ...{ id: `r${at}`, author_id: "a1", author_type: "agent", author_name: "Almanac", content: `Reply ${at}.` },
    ...{ created_at: new Date(Date.UTC(2026, 2, 2, 8, 0, at)).toISOString(), parent_id: "root" },
  }));
  engine.answer(({ path }) => {
    if (!path.includes("parentId=root")) return { status: 404 };
    // Without `around` the newest hundred are given, r160 to r259. With `around=r160` the slice
    // runs from 110 to 210: fifty replies before that one, then itself and what follows. Near the
    // start fewer than fifty stand before it.
    const around = Number(/around=r(\d+)/.exec(path)?.[1] ?? 260);
    return { json: { messages: replies.slice(Math.max(0, around - (around < 260 ? 50 : 100)), around + 50) } };
  });
  const found = vi.spyOn(Element.prototype, "scrollIntoView");
  show({ jumpRequest: { id: "r20", nonce: 1 } });
  await screen.findByText("Reply 20.");
  // `contexts` holds the element that each call was made on, so this reads which row was scrolled
  // to last, by the `data-message-id` of its wrapper.
  await vi.waitFor(() => expect(found.mock.contexts.at(-1)).toHaveProperty("dataset.messageId", "r20"));
});

it("looks for a reply no further once the thread is closed", async () => {
  const looks: string[] = [];
  // The first answer holds r9900 to r9999 and each later one the hundred before, so r0 would come
  // only with the hundredth. The search can't end by itself within this test.
  let at = 10_000;
  engine.answer(({ path }) => {
    if (!path.includes("parentId=root")) return { status: 404 };
    looks.push(path);
    // Unmounts the panel while its fourth request is still unanswered.
    if (looks.length === 4) cleanup();
    const messages = Array.from({ length: 100 }, (_, index) => ({
      ...{ id: `r${at - 100 + index}`, author_id: "a1", author_type: "agent", author_name: "Almanac", content: "Yes." },
      ...{ created_at: new Date(Date.UTC(2026, 2, 2, 8, 0, at - 100 + index)).toISOString(), parent_id: "root" },
    }));
    at -= 100;
    return { json: { messages } };
  });
  show({ jumpRequest: { id: "r0", nonce: 1 } });
  await vi.waitFor(() => expect(looks.length).toBe(4));
  // Gives a fifth request time to arrive; without the wait the count would be four either way.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(looks.length).toBe(4);
});
