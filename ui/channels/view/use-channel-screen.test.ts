/*
 * Renders the whole channel screen hook against a fake engine and a fake host. The engine answers
 * requests for history, members and agents, while the host pushes live frames and connection
 * changes. The tests check what only shows when the parts work together: recovery after a failure,
 * the open thread, the counts of news and who can be mentioned.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const host = installFakeHost({ getConnectionStates: async () => ({ orders: "connected" }) });
const { useChannelScreen } = await import("./use-channel-screen");
afterAll(engine.stop);

/**
 * Pass 0 for somebody who only reads the channel and 1 for a member.
 */
function openChannel(is_member: number) {
  const channel = { id: "ch_1", slug: "orders", name: "orders", type: "public", is_member };
  return renderHook(() => useChannelScreen({ channel, currentUser: { id: "me", name: "Jonas" } }));
}

it("shows a reader who is in the channel once the engine is back", async () => {
  engine.answer(() => ({ status: 503 }));
  const { result } = openChannel(0);
  await waitFor(() => expect(result.current.history.failed).toBe(true));
  // One answer serves every request, so it carries the fields of both the history and the
  // channel's detail.
  engine.answer(() => ({ json: { messages: [], members: [{ member_id: "u1", member_type: "user" }] } }));
  // Only the history is asked to reload. The members must follow by themselves, because their own
  // load failed too and is repeated once the engine seems reachable.
  act(() => result.current.history.reload());
  await waitFor(() => expect(result.current.detail.members).toHaveLength(1));
});

it("closes a thread whose first message is deleted", async () => {
  engine.answer(() => ({ json: { messages: [], members: [] } }));
  const { result } = openChannel(1);
  await waitFor(() => expect(result.current.history.loaded).toBe(true));
  const frame = (fields: object) =>
    act(() => host.push("onChannelEvent", { slug: "orders", authorId: "u1", content: "", createdAt: "", ...fields }));
  for (const id of ["root", "other"]) frame({ type: "message", id });
  const [root] = result.current.realtime.messages;
  act(() => root && result.current.openThread(root));
  // Deleting another message must leave the thread open, so that the second deletion proves the
  // link to the root.
  frame({ type: "message_deleted", messageId: "other" });
  expect(result.current.panes.thread?.id).toBe("root");
  frame({ type: "message_deleted", messageId: "root" });
  expect(result.current.panes.thread).toBeUndefined();
});

it("has an open tab loaded anew for every change, and counts only what others made", async () => {
  engine.answer(() => ({ json: { messages: [], members: [] } }));
  const { result } = openChannel(1);
  await waitFor(() => expect(result.current.history.loaded).toBe(true));
  // Gives the count of changes, then the badge. Each frame raises the first, but only the item
  // that ines creates raises the second.
  const listsAfter = (type: string, userId: string) => {
    act(() => host.push("onChannelEvent", { slug: "orders", type, userId, listId: "l1" }));
    const { changes, badges } = result.current.news;
    return [changes.lists, badges.lists];
  };
  expect(listsAfter("list_item_created", "ines")).toEqual([1, 1]);
  expect(listsAfter("list_item_updated", "me")).toEqual([2, 1]);
  expect(listsAfter("list_item_deleted", "ines")).toEqual([3, 1]);
  expect(listsAfter("list_updated", "ines")).toEqual([4, 1]);
  expect(listsAfter("list_deleted", "ines")).toEqual([5, 1]);
  // Losing and regaining the connection adds one to every tab, since frames may have been missed:
  // lists goes from 5 to 6 and the others from 0 to 1.
  const renewed = { tasks: 1, memory: 1, lists: 6, canvas: 1, conversations: 1, connectors: 1, config: 1 };
  for (const connected of [false, true]) act(() => host.push("onConnectionChange", { slug: "orders", connected }));
  expect(result.current.news.changes).toEqual(renewed);
  // The known name raises its own tab from 1 to 2, and the unknown one must change nothing.
  for (const tool of ["canvas", "something newer"])
    act(() => host.push("onChannelEvent", { slug: "orders", type: "tool_changed", tool }));
  expect(result.current.news.changes).toEqual({ ...renewed, canvas: 2 });
});

it("offers the successor of a revoked agent to be mentioned, and not the revoked one", async () => {
  // Both agents have the same name, so only the slug can tell them apart.
  const weather = (slug: string) => ({ member_id: slug, member_type: "agent", name: "Weather", slug });
  const agents = [
    { agentId: "a1", slug: "weather", readiness: "disabled" },
    { agentId: "a2", slug: "weather-2", readiness: "unknown" },
  ];
  engine.answer(() => ({ json: { messages: [], agents, members: [weather("weather"), weather("weather-2")] } }));
  const { result } = openChannel(1);
  await waitFor(() => expect(result.current.composer.mentionableMembers).toMatchObject([{ slug: "weather-2" }]));
});
