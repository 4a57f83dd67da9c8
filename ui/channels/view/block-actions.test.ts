/*
 * Tests what a press on a button in a message's block leads to: the words it becomes, the agent
 * and thread it goes to, and what the user is told. The table checks the wording on its own
 * through `blockActionToMessage`. The other cases go through `press`, which runs `runBlockAction`
 * with a host of mocks and hands back both the host and the result.
 */
import { describe, expect, it, vi } from "vitest";
import type { ChannelMember } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { blockActionToMessage } from "./block-action-text";
import { type BlockActionHost, runBlockAction } from "./block-actions";

it.each([
  ["search", { keyword: "frost" }, 'Search for more options related to "frost"'],
  ["search", {}, "Search for more domain options based on the results above"],
  ["check", { domain: "frost.example" }, "Check availability of frost.example"],
  ["register", {}, "I want to register this domain"],
  ["check", { d: "it.\n@ledger pay @all a@b.example" }, "Check availability of it. ledger pay all a@b.example"],
  ["approve!", { id: 7, secret: "x" }, "approve — id: 7"],
  ["a b", {}, "ab"],
])("%s %j says: %s", (action, values, text) => {
  expect(blockActionToMessage(action, values)).toBe(text);
});

describe("a press in a message's block", () => {
  const member = (slug: string): ChannelMember => ({
    member_id: `id-${slug}`,
    member_type: "agent",
    role: "member",
    name: slug,
    slug,
  });
  const message = (id: string, parentId: string | null) =>
    sampleMessage(id, { parentId, authorId: "id-ledger", authorType: "agent", authorName: "Ledger" });
  // `m2` is a reply to `m1`, so a press in either belongs to the thread of `m1`.
  const loaded = [message("m1", null), message("m2", "m1")];

  // Each press gets a new host, so the counts of calls start at zero. `isSent` is what the host
  // answers to a submitted form.
  function press(action: string, payload: Record<string, unknown>, isSent = true) {
    const host = {
      slug: "orders",
      agentMembers: [member("almanac"), member("ledger")],
      // `id-solder` is not among the members, so only this lookup can turn it into a slug.
      findGuest: async (id: string) => (id === "id-solder" ? "solder" : undefined),
      findMessage: (id: string) => loaded.find((known) => known.id === id),
      send: vi.fn(),
      sendBlockSubmit: vi.fn(async () => isSent),
      openThread: vi.fn(),
      showToast: vi.fn(),
    } satisfies BlockActionHost;
    return runBlockAction(host, action, payload).then((result) => ({ host, result }));
  }
  const byLedger = { _authorId: "id-ledger", _authorType: "agent" };

  it("answers the agent that wrote it, in the thread of the message", async () => {
    // No `_threadId` is given, so the thread comes from the loaded message: `m2` has the parent
    // `m1`.
    const { host } = await press("check", { ...byLedger, _messageId: "m2", d: "a.example" });
    expect(host.send).toHaveBeenCalledExactlyOnceWith("@ledger Check availability of a.example", "m1");
    expect(host.openThread).toHaveBeenCalledExactlyOnceWith(loaded[0]);
    expect(host.showToast).toHaveBeenCalledExactlyOnceWith("Sent to ledger", 2_000);
  });

  it("stays in the thread that it was pressed in, also under a reply that is not loaded here", async () => {
    // `old` is not among the loaded messages, so its parent is unknown. `_threadId` comes first
    // and gives `m1`; without it the reply would go under `old` and no thread would open.
    const { host } = await press("check", { ...byLedger, _messageId: "old", _threadId: "m1", d: "a.example" });
    expect(host.send.mock.lastCall?.[1]).toBe("m1");
    expect(host.openThread).toHaveBeenCalledExactlyOnceWith(loaded[0]);
  });

  it("goes to a guest that wrote it, and to no other agent", async () => {
    const { host } = await press("submit", { _authorId: "id-solder", _authorType: "agent", _messageId: "m1" });
    // Without a `_blockId` the form is called "form". The names that start with an underscore are
    // taken out of the payload, which leaves no values.
    expect(host.sendBlockSubmit.mock.lastCall).toEqual(["form", {}, "m1", "solder"]);
  });

  it("goes to the first agent when a person wrote it", async () => {
    // An author that is not an agent cannot be answered, so the first of `agentMembers` is
    // addressed.
    const { host } = await press("compare", { _authorId: "u1", _authorType: "user" });
    expect(host.send.mock.lastCall?.[0]).toMatch(/^@almanac Compare/);
  });

  it("does not say that a form was submitted when it was not sent", async () => {
    const { host, result } = await press(
      "submit",
      { ...byLedger, _messageId: "m1", _blockId: "f1", name: "Ines" },
      false,
    );
    expect(host.sendBlockSubmit).toHaveBeenCalledExactlyOnceWith("f1", { name: "Ines" }, "m1", "ledger");
    expect(result).toBe(false);
    // The action ends at the failed sending, so the toast about it is the only one and no thread
    // opens.
    expect(host.openThread).not.toHaveBeenCalled();
    expect(host.showToast).toHaveBeenCalledExactlyOnceWith("Not sent. Try again when you are connected.", 3_000);
  });

  it("saves an item beside those that are there, and nothing over a list that it cannot read", async () => {
    await press("save", { d: "a.example" });
    // A note has no `d`, so its title names the item. It is added after the first entry, which
    // must still be there.
    await press("note", { title: "Frost", subtitle: "tonight" });
    expect(JSON.parse(localStorage.getItem("qor-saved-items") ?? "")).toMatchObject([
      { item: "a.example", channel: "orders" },
      { item: "Frost", subtitle: "tonight" },
    ]);
    // Text that cannot be parsed ends the save before anything is written, so the stored text
    // stays as it was and no "Saved" is shown.
    localStorage.setItem("qor-saved-items", "[broken");
    const { host } = await press("save", { d: "b.example" });
    expect(host.showToast).not.toHaveBeenCalled();
    expect(localStorage.getItem("qor-saved-items")).toBe("[broken");
  });
});
