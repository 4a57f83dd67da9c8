/*
 * Checks what happens to unsent messages, drafts and pictures when their channel is closed to the
 * author, archived, deleted or replaced by another of the same name. A fake host supplies the
 * unsent messages, a fake engine the state of the channel, and the tests act on the dialog as a
 * user would. Most of them check both sides: what is handed back, and what must stay hidden or be
 * kept until the user has copied or saved it. The last test covers the toast for a refused
 * message.
 */
import type { UnsentMessage } from "@shared/bridge";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, test, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
/**
 * Loaded only now because static imports would run before the engine's address is stubbed.
 */
const { setChannelOnScreen, setOpenChannel } = await import("./channel-on-screen");
const { giveBackStranded, giveBackUnlisted, meetChannel } = await import("./stranded-messages");
const { putInBox } = await import("./put-in-box");
const { openComposerDraft } = await import("../composer/composer-draft");
const { fileFrom } = await import("../composer/pending-image");
const { tellOfRefused } = await import("./refused-elsewhere");
const { ToastHost } = await import("@core");

const unsent = (clientRequestId: string, content: string): UnsentMessage => ({
  ...{ clientRequestId, content, parentId: null, alsoSendToChannel: false, createdAt: "" },
  ...{ pictures: [], refused: false },
});

test("what was written in a channel that has closed to its author is theirs to copy, and only then forgotten", async () => {
  const user = userEvent.setup();
  const discardMessage = vi.fn(async () => ({ ok: true as const }));
  const holdMessage = vi.fn(async () => ({ ok: true as const }));
  const waiting: { [slug: string]: UnsentMessage[] } = {
    open: [unsent("a", "on its way")],
    closed: [unsent("b", "The key is under the mat"), unsent("c", "Or was")],
  };
  installFakeHost({ getUnsentMessages: async (slug) => waiting[slug] ?? [], discardMessage, holdMessage });
  // Both channels are active; only the path that ends in "closed" reports that the user is no
  // member.
  engine.answer(({ path }) => ({
    json: { channel: { status: "active", is_member: path.endsWith("closed") ? 0 : 1 } },
  }));

  // Can be awaited because no dialog opens. The calls for "closed" below are not awaited, since
  // the test still has to answer their dialog.
  await giveBackStranded("open");
  expect(screen.queryByRole("dialog")).toBeNull();

  const base = { id: "c1", title: "Keys", content: "" };
  // 14 characters times 100 make 1,400, so the dialog stays under 800 only if it shortens the
  // text. The clipboard must still get all of it.
  const book = "Under the mat ".repeat(100);
  const canvas = { title: "Keys", content: book, channel: "closed", base };
  // These keys belong to another channel whose slug merely begins with "closed". A match by prefix
  // would take them too, and the check of storage at the end would fail.
  const elsewhere = { "channel-draft:closed-too": "1", "qor:unsent:edit:closed-too:m2": "2" };
  const begun = {
    "channel-draft:closed": "Or in",
    "channel-draft:thread:closed:m1": "the shed",
    "qor:unsent:edit:closed:m2": "by the door",
    "canvas-draft:c1": JSON.stringify(canvas),
  };
  for (const [key, text] of Object.entries({ ...begun, ...elsewhere })) localStorage.setItem(key, text);
  setOpenChannel("closed");
  void giveBackStranded("closed");
  // The second call must not open a second dialog, which `findByRole` would reject, nor hold the
  // messages twice.
  void giveBackStranded("closed");
  // Two unsent messages, two drafts, one edit and one canvas make six. The clipboard gets seven
  // pieces, because the canvas gives its title and its content separately.
  const dialog = await screen.findByRole("dialog", { name: "6 messages were not sent" });
  expect(dialog.textContent).toContain("You are no longer a member of #closed.");
  expect(dialog.textContent?.length).toBeLessThan(800);
  expect(discardMessage).not.toHaveBeenCalled();
  const both = [
    ["closed", "b"],
    ["closed", "c"],
  ];
  // Both messages are held as soon as the dialog is there, while discarding waits for the copy.
  expect(holdMessage.mock.calls).toEqual(both);
  // Its author was writing something else.
  await user.keyboard(" {Enter}");
  expect(discardMessage).not.toHaveBeenCalled();
  await user.click(screen.getByRole("button", { name: "Copy text" }));
  await waitFor(() => expect(discardMessage.mock.calls).toEqual(both));
  const texts = ["The key is under the mat", "Or was", "Or in", "the shed", "by the door", "Keys", book];
  expect(await navigator.clipboard.readText()).toBe(texts.join("\n\n"));
  // The drafts of the closed channel are gone after the copy, and nothing else is.
  expect({ ...localStorage }).toEqual(elsewhere);
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a message that the engine may have taken before its author was let out is not said to be lost", async () => {
  const lost = unsent("f", "Nobody has read this");
  // One unanswered message among the two is enough to make the title say "may not".
  const perhapsLost = { ...unsent("g", "Somebody may have"), isUnanswered: true };
  installFakeHost({ getUnsentMessages: async () => [lost, perhapsLost] });
  engine.answer(() => ({ json: { channel: { status: "active", is_member: 0 } } }));
  void giveBackStranded("left");
  await screen.findByRole("dialog", { name: "2 messages may not have been sent" });
  await userEvent.click(screen.getByRole("button", { name: "Later" }));
});

test("pictures are not forgotten with the text that was copied: each can be saved first", async () => {
  const user = userEvent.setup();
  const discardMessage = vi.fn(async () => ({ ok: true as const }));
  const picture = { fileName: "roof.png", fileType: "image/png", fileSize: 1, content: "data:image/png;base64,eA==" };
  const pictures = [{ ...picture, width: 1, height: 1 }];
  // Those of a draft come from the disk only when somebody asks for them.
  const kept: { [name: string]: string } = {
    "channel-draft-picture:attic:0": JSON.stringify({ name: "mouse.png", preview: "data:,eA==" }),
  };
  installFakeHost({
    getUnsentMessages: async () => [{ ...unsent("h", "It leaks"), pictures }],
    getDraftPicture: async (name) => kept[name] ?? null,
    discardMessage,
  });
  localStorage.setItem("channel-draft:attic", "and squeaks");
  engine.answer(() => ({ json: { channel: { status: "archived" } } }));
  const saved: Blob[] = [];
  // Collects what is handed over for saving, so that the last check can tell both pictures by
  // name.
  Object.assign(URL, { createObjectURL: (blob: Blob) => saved.push(blob), revokeObjectURL() {} });
  void giveBackStranded("attic");
  await user.click(await screen.findByRole("button", { name: "Copy text" }));
  const dialog = await screen.findByRole("dialog", { name: "Your picture was not sent" });
  expect(dialog.textContent).toContain("#attic was archived. What you attached: roof.png");
  // The copy covers the text of the message and of the draft, yet the message is not discarded:
  // its picture would go with it. Saving that picture is what releases it.
  expect([await navigator.clipboard.readText(), discardMessage.mock.calls]).toEqual(["It leaks\n\nand squeaks", []]);
  await user.click(screen.getByRole("button", { name: "Save picture" }));
  await waitFor(() => expect(discardMessage.mock.calls).toEqual([["attic", "h"]]));
  await screen.findByText(/What you attached: mouse.png/);
  await user.click(screen.getByRole("button", { name: "Save picture" }));
  // Four base64 characters with two of padding hold one byte, hence the size of 1.
  await waitFor(() => expect(saved).toMatchObject([{ name: "roof.png", size: 1 }, { name: "mouse.png" }]));
});

test("a picture that was chosen without a word is given back like a text, also when another channel has the name", async () => {
  const user = userEvent.setup();
  installFakeHost({ getUnsentMessages: async () => [] });
  engine.answer(() => ({ status: 404, json: {} }));
  Object.assign(URL, { createObjectURL: () => "", revokeObjectURL() {} });
  const choose = (draftKey: string, name: string) => {
    const preview = "data:image/png;base64,eA==";
    const image = { file: fileFrom(preview, name, "image/png"), preview, width: 1, height: 1 };
    openComposerDraft(draftKey).changeImages(() => [image]);
  };
  const save = async (told: string) => {
    expect((await screen.findByRole("dialog", { name: "Your picture was not sent" })).textContent).toContain(told);
    await user.click(screen.getByRole("button", { name: "Save picture" }));
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  };
  // The draft belongs to a thread, so the channel's name has to be taken from the middle of the
  // key. With an empty list of channels, "loft" counts as unlisted.
  choose("thread:loft:m1", "beam.png");
  await giveBackUnlisted([]);
  await save("#loft was deleted. What you attached: beam.png");

  meetChannel({ slug: "cellar", id: "c1" });
  choose("cellar", "damp.png");
  // The same slug with another id means that the former channel is gone. This call alone must
  // bring up the dialog, without `giveBackUnlisted`.
  meetChannel({ slug: "cellar", id: "c2" });
  await save("#cellar was deleted. What you attached: damp.png");
  // The new channel's box must start empty, or the picture could be sent to other people.
  expect(openComposerDraft("cellar").content.getState().images).toEqual([]);
  await giveBackUnlisted([]);
  // Looks for the names anywhere in a key, so that a leftover under any prefix is found.
  expect(Object.keys(localStorage).filter((name) => /loft|cellar/.test(name))).toEqual([]);
});

test("what came back to the box of a deleted channel is not for the people of another one with its name", async () => {
  installFakeHost({ getUnsentMessages: async () => [] });
  // The engine reports an active channel with the user as a member, so only the changed id can
  // cause the dialog.
  engine.answer(() => ({ json: { channel: { status: "active", is_member: 1 } } }));
  meetChannel({ slug: "vault", id: "v1" });
  // On screen, `putInBox` tries the queue before the draft. Text returned that way has to be found
  // too, and session storage must be empty afterwards.
  setChannelOnScreen("vault");
  putInBox("vault", "It was deleted.", "It opens with 1234");
  setChannelOnScreen(null);
  meetChannel({ slug: "vault", id: "v2" });
  expect((await screen.findByRole("dialog")).textContent).toContain("It opens with 1234");
  expect({ ...sessionStorage }).toEqual({});
  await userEvent.click(screen.getByRole("button", { name: "Copy text" }));
});

test("of a channel whose name another one has, only what was written in the former is told", async () => {
  const former = { ...unsent("d", "Between us"), isChannelGone: true };
  // Both messages come back under one slug, and `isChannelGone` alone tells them apart. The
  // singular title shows that "Hello, all" is not counted.
  installFakeHost({ getUnsentMessages: async () => [former, unsent("e", "Hello, all")] });
  void giveBackStranded("again");
  const dialog = await screen.findByRole("dialog", { name: "Your message was not sent" });
  expect(dialog.textContent).toContain("#again was deleted. What you wrote:\n\nBetween us");
});

test("a message that the engine refuses is told of where its author is now, unless they see it or have taken it back", async () => {
  const waiting: { [slug: string]: UnsentMessage[] } = {
    seen: [{ ...unsent("a", "On screen"), refused: true }],
    left: [{ ...unsent("b", "Far too long"), refused: true }, unsent("c", "Still on its way")],
  };
  installFakeHost({ getUnsentMessages: async (slug) => waiting[slug] ?? [] });
  render(<ToastHost />);
  setChannelOnScreen("seen");
  const refuse = (slug: string, clientRequestId: string) =>
    tellOfRefused({ type: "command_ack", slug, clientRequestId, applied: false });
  // Three of the four calls must stay silent: "a" is in the channel on screen, "c" is not marked
  // as refused, and "taken back" is not among the unsent messages.
  refuse("seen", "a");
  refuse("left", "c");
  refuse("left", "taken back");
  // Comes last, so its equal delay ends after those of the others; a single "Show" button then
  // means that none of them raised a toast.
  refuse("left", "b");
  expect(await screen.findByText("“Far too long” was not sent.")).toBeTruthy();
  expect(screen.getAllByRole("button", { name: "Show" })).toHaveLength(1);
});
