/*
 * Runs useChannelHistory together with useChannelSocket against a fake engine and checks which
 * messages remain after the first load, after reloads and after joining. The history hook writes
 * into the message list that the socket hook holds, so both are rendered together and the tests
 * read the list from realtime. Other tests follow the saved drafts, which must come back as text
 * for the channel when their message is gone. The engine's address has to be on the global object
 * before the hooks are imported.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import type { ChannelMessage, ChannelMessageRow } from "../record";
import { sampleMessage } from "../record/testing/sample-message";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useChannelSocket } = await import("../realtime/use-channel-socket");
const { useChannelHistory } = await import("./use-channel-history");
const { editName, keepUnsentText, listSavedDrafts, saveDraft, threadDraftKey } = await import("../drafts");
afterAll(engine.stop);

const row = (id: string, minute: number): ChannelMessageRow => ({
  id,
  author_id: "u1",
  author_type: "user",
  author_name: "Ines",
  content: id,
  created_at: `2026-03-02T08:0${minute}:00.000Z`,
});

/**
 * Each request for history takes the next of these pages, and once they are used up the engine
 * answers 500. A test therefore has to list one page for every load that it expects.
 */
function open(pages: (ChannelMessageRow[] | "refused")[], isMember = true) {
  const answers = pages.map(
    (messages): EngineAnswer => (messages === "refused" ? { status: 503 } : { json: { messages } }),
  );
  const isHistory = (path: string) => path.startsWith("/api/channels/general/messages?");
  // All other requests, such as those for a single message, get 404.
  engine.answer(({ path }) => (isHistory(path) ? (answers.shift() ?? { status: 500 }) : { status: 404 }));
  return renderHook(
    ({ isMember }) => {
      // With the socket disabled no live frames arrive, so what is shown comes from the pages and
      // from what a test sets itself.
      const realtime = useChannelSocket({ channelSlug: "general", channelId: "ch_1", userId: "me", enabled: false });
      return { realtime, history: useChannelHistory("general", isMember, realtime) };
    },
    { initialProps: { isMember } },
  );
}
const idsOf = (messages: ChannelMessage[]) => messages.map(({ id }) => id);

it("says that the first load has failed, and forgets it after a retry", async () => {
  const { result } = open(["refused", [row("m1", 1)]]);
  await waitFor(() => expect(result.current.history).toMatchObject({ loaded: true, failed: true }));
  act(() => result.current.history.reload());
  await waitFor(() => expect(result.current.history.failed).toBe(false));
  expect(idsOf(result.current.realtime.messages)).toEqual(["m1"]);
});

it("a later load takes away what was deleted meanwhile and keeps what is shown when it fails", async () => {
  const { result } = open([[row("m1", 1), row("m2", 2), row("m3", 3)], "refused", [row("m1", 1), row("m3", 3)]]);
  const shown = () => idsOf(result.current.realtime.messages);
  await waitFor(() => expect(shown()).toEqual(["m1", "m2", "m3"]));
  await act(async () => result.current.history.reload());
  await waitFor(() => expect(engine.requests.filter(({ path }) => path.includes("/messages?"))).toHaveLength(2));
  // A load that fails after an earlier one succeeded leaves failed as it was, and the messages
  // stay on screen.
  expect(result.current.history.failed).toBe(false);
  act(() => result.current.history.reload());
  await waitFor(() => expect(shown()).toEqual(["m1", "m3"]));
  // Neither the first load nor the refused one counts, so three requests make one reload.
  expect(result.current.history.reloads).toBe(1);
});

it("shows a message once that the engine has, though it has not yet said so", async () => {
  // The author and content are the same as in the waiting message below, while the ids differ. The
  // waiting one must give way to this one instead of standing beside it.
  const own = { ...row("m2", 2), author_id: "me", content: "Hello" };
  const { result } = open([[row("m1", 1)], [row("m1", 1), own]]);
  const shown = () => idsOf(result.current.realtime.messages);
  await waitFor(() => expect(shown()).toEqual(["m1"]));
  const waiting = { authorId: "me", content: "Hello", createdAt: own.created_at, sendStatus: "sending" as const };
  act(() => result.current.realtime.setMessages((before) => [...before, sampleMessage("_opt_1", waiting)]));
  act(() => result.current.history.reload());
  await waitFor(() => expect(shown()).toEqual(["m1", "m2"]));
});

const drafts = () => listSavedDrafts(localStorage).map(({ key, text }) => [key, text]);

it("gives back the words for a message that was deleted while frames were missed", async () => {
  // The second page is shorter than 100, so it counts as the whole history, and m1 and m2, which
  // it lacks, as deleted.
  const { result } = open([[row("m1", 1), row("m2", 2), row("m3", 3)], [row("m3", 3)]]);
  await waitFor(() => expect(idsOf(result.current.realtime.messages)).toHaveLength(3));
  keepUnsentText(editName("general", "m1"), "New words");
  saveDraft(localStorage, threadDraftKey("general", "m2"), "An answer");
  act(() => result.current.history.reload());
  // The unsent edit of m1 and the answer begun under m2 end up together in the one draft of the
  // channel.
  await waitFor(() => expect(drafts()).toEqual([["general", "New words An answer"]]));
});

// Nothing was on screen before this first load, so no comparison with known messages can show what
// is gone. The saved words themselves have to lead to the messages that are looked up.
it("gives back the words for a message that was deleted while the program was closed, and no others", async () => {
  keepUnsentText(editName("general", "m_gone"), "New words");
  for (const id of ["m_gone_too", "m_old", "m1"]) saveDraft(localStorage, threadDraftKey("general", id), `To ${id}`);
  engine.answer(({ path }) => {
    if (path.includes("/messages?")) return { json: { messages: [row("m1", 1)] } };
    // This matches both m_gone and m_gone_too. The lookup of m_old succeeds although the page
    // lacks it, so its draft has to stay where it is, as does that of m1, which is in the page.
    return path.includes("/m_gone") ? { status: 404 } : { json: { channel: { status: "active", is_member: 1 } } };
  });
  renderHook(() =>
    useChannelHistory(
      "general",
      true,
      useChannelSocket({ channelSlug: "general", channelId: "ch_1", userId: "me", enabled: false }),
    ),
  );
  const left = ["m1", "m_old"].map((id) => [threadDraftKey("general", id), `To ${id}`]);
  await waitFor(() => expect(drafts().sort()).toEqual([["general", "New words To m_gone_too"], ...left]));
});

it("finds what was deleted meanwhile further up, too, however much has been written since", async () => {
  // With 330 messages, the newest page after the reload no longer touches the 130 that were shown
  // before, so it can't tell by itself which of those are gone.
  const count = 330;
  const history = Array.from({ length: count }, (_, at) => ({
    ...row(`m${at}`, 0),
    created_at: new Date(Date.UTC(2026, 2, 2, 8, 0, at)).toISOString(),
  }));
  let stored = history.slice(0, 130);
  engine.answer(({ path }) => {
    const around = new URL(path, engine.url).searchParams.get("around");
    const at = stored.findIndex(({ id }) => id === around);
    if (around && at < 0) return { status: 404 };
    // Up to 50 messages stand before the one asked for, which is what the hook relies on to tell
    // whether a page reaches the start of the history.
    return { json: { messages: around ? stored.slice(Math.max(0, at - 50), at + 50) : stored.slice(-100) } };
  });
  const { result } = renderHook(() => {
    const realtime = useChannelSocket({ channelSlug: "general", channelId: "ch_1", userId: "me", enabled: false });
    return { realtime, history: useChannelHistory("general", true, realtime) };
  });
  const shown = () => idsOf(result.current.realtime.messages);
  await waitFor(() => expect(shown()).toHaveLength(100));
  // The first page is m30 to m129. The one around m30 is m0 to m79, and together they make 130.
  await act(() => result.current.history.loadAround("m30"));
  expect(shown()).toHaveLength(130);

  const deleted = ["m10", "m129", "m60"];
  // The newest page is now m230 to m329. Going up from there, m129 gets 404 and is passed over,
  // m128 brings m78 to m178, m77 brings m26 to m126, and m25 brings the start. These stretches
  // show in turn that m129, m60 and m10 are missing.
  stored = history.filter(({ id }) => !deleted.includes(id));
  act(() => result.current.history.reload());
  await waitFor(() => expect(shown().filter((id) => deleted.includes(id))).toEqual([]));
  expect(shown()).toContain("m0");
  // Sorted as strings, m129 comes before m60, which is the order of the list above.
  expect([...result.current.realtime.deletedIds].sort()).toEqual(deleted);
});

it("shows whoever joins what was written since they last looked", async () => {
  const { result, rerender } = open([[row("m1", 1)], [row("m1", 1), row("m2", 2)]], false);
  await waitFor(() => expect(idsOf(result.current.realtime.messages)).toEqual(["m1"]));
  // Joining asks for the newest page at once, and the second page is the answer to that.
  rerender({ isMember: true });
  await waitFor(() => expect(idsOf(result.current.realtime.messages)).toEqual(["m1", "m2"]));
});

it("keeps what others change while the page is on its way", async () => {
  const host = installFakeHost({
    getConnectionStates: async () => ({ general: "connected" }),
    refreshChannels: async () => ({ ok: true }),
    getUnsentMessages: async () => [],
  });
  const reactions = [{ emoji: "🌱", count: 1, users: ["u2"] }];
  const tell = (type: string, fields: object) =>
    act(() => host.push("onChannelEvent", { type, slug: "general", messageId: "m1", ...fields }));
  // The frames are pushed while the request is being answered, so they come after the hook has
  // noted what it knew and before it gets the page. The page still holds the old m1, and the newer
  // edit, reactions and pin must win over it.
  engine.answer(({ path }) => {
    if (!path.startsWith("/api/channels/general/messages?")) return { status: 404 };
    tell("message_edited", { content: "Mended" });
    tell("reaction_update", { reactions });
    tell("pins_changed", { isPinned: true });
    // This reply is missing from the page, so it has to survive the merge and still be counted
    // under m1.
    const reply = { authorType: "agent", authorName: "Almanac", content: "Here", parentId: "m1" };
    tell("message", { ...reply, id: "m3", authorId: "a1", createdAt: "2026-03-02T08:03:00.000Z" });
    return { json: { messages: [row("m1", 1), row("m2", 2)] } };
  });
  const { result } = renderHook(() => {
    const realtime = useChannelSocket({ channelSlug: "general", channelId: "ch_1", userId: "me" });
    return { realtime, history: useChannelHistory("general", true, realtime) };
  });
  await waitFor(() => expect(result.current.realtime.messages).toHaveLength(3));
  expect(result.current.realtime.messages[0]).toMatchObject({
    ...{ content: "Mended", isPinned: true, reactions },
    ...{ replyCount: 1, replyAuthors: ["Almanac"] },
  });
});
