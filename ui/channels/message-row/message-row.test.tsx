/*
 * Exercises a whole message row in a simulated page: its keys, menu, editor, dialogs, reactions,
 * attachments and folding. A fake engine answers requests, and its address must be on the global
 * object before the core and the row are loaded, which is why those come by dynamic import and not
 * with the others above. Most tests draw a row with show, act through its menu with chosen, and
 * then look at the handlers, the page or the focus.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, cleanup, fireEvent, render, renderHook, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, describe, expect, it, onTestFinished, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import type { ChannelMessage } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import type { MessageRowProps } from "./message-row-props";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { setUserData, useNewLookTweaks } = await import("@core");
const { automationSlot } = await import("./automation-slot");
const { MessageRow } = await import("./message-row");
afterAll(engine.stop);

/**
 * Its author has the id that show passes as currentUserId, so the row is the user's own unless a
 * test says otherwise.
 */
const MESSAGE = sampleMessage("cmsg_1", { authorId: "me", authorName: "Jonas Ekdahl", content: "Hello" });

/**
 * Draws one row with mock handlers and returns them. A test that passes a handler of its own must
 * keep hold of that one, because the mock returned here under the same name is then never called.
 */
function show(message: Partial<ChannelMessage>, props: Partial<MessageRowProps> = {}) {
  const handlers = {
    onOpenThread: vi.fn(),
    onReact: vi.fn(() => true),
    onUnreact: vi.fn(() => true),
    onBookmark: vi.fn(),
    onMarkUnread: vi.fn(),
    onEdit: vi.fn(async () => true),
    onDelete: vi.fn(async () => true),
  };
  // The props come last so that they win over the defaults and the mocks.
  const row = { skin: "new", isOwn: true, currentUserId: "me", channelSlug: "office", ...handlers, ...props } as const;
  const draw = (changed: Partial<ChannelMessage>) => <MessageRow {...row} message={{ ...MESSAGE, ...changed }} />;
  const { rerender } = render(draw(message));
  // Changes are laid over the message that show was given, not over an earlier change, so a second
  // call drops what the first one altered.
  const change = (changed: Partial<ChannelMessage>) => rerender(draw({ ...message, ...changed }));
  return { ...handlers, change, user: userEvent.setup() };
}

const article = () => screen.getByRole("article", { name: "Message from Jonas Ekdahl" });
/**
 * Puts a bare message box beside the row, in an element with the class composer. Tests add it only
 * when they need it, since where the focus goes after an edit or a dialog depends on whether there
 * is one.
 */
const addMessageBox = () => {
  const composer = document.createElement("div");
  composer.className = "composer";
  article().parentElement?.append(composer);
  return composer.appendChild(document.createElement("textarea"));
};
/**
 * Picks an entry of the row's menu. The name becomes a pattern bound to the start only, so text
 * after it in the entry doesn't matter; a caller can add $ to bind the end too.
 */
const chosen = async (user: ReturnType<typeof userEvent.setup>, item: string) => {
  // Focusing inside act lets React finish what the focus sets off before the button is looked up.
  act(() => article().focus());
  await user.click(screen.getByRole("button", { name: "More actions" }));
  await user.click(screen.getByRole("menuitem", { name: new RegExp(`^${item}`) }));
};

describe("the row's keys", () => {
  it("act on the row itself, not in what it holds", async () => {
    const { onOpenThread, onBookmark, user } = show({});
    article().focus();
    await user.keyboard("ta");
    expect(onOpenThread).toHaveBeenCalledOnce();
    expect(onBookmark).toHaveBeenCalledWith("cmsg_1");
    await chosen(user, "Edit message");
    // The same two keys now land in the edit box: Hello becomes Hellota, and the thread handler
    // stays at its one call from before.
    await user.keyboard("ta");
    expect(onOpenThread).toHaveBeenCalledOnce();
    expect(screen.getByRole("textbox")).toHaveProperty("value", "Hellota");
  });

  it("do nothing that needs an id before the message has one", async () => {
    // The message is still being sent under a temporary id, which the handlers for thread,
    // bookmark and unread must not be given.
    const { onOpenThread, onBookmark, onMarkUnread, user } = show({ id: "_opt_1", sendStatus: "sending" });
    article().focus();
    await user.keyboard("tau");
    for (const handler of [onOpenThread, onBookmark, onMarkUnread]) expect(handler).not.toHaveBeenCalled();
    const tools = within(screen.getByRole("toolbar")).getAllByRole("button");
    // The buttons stay in the toolbar but are disabled, so they are told apart by the attribute
    // and not by being absent.
    const enabled = tools.filter((button) => !button.hasAttribute("disabled"));
    expect(enabled.map((button) => button.getAttribute("aria-label"))).toEqual(["Forward message", "More actions"]);
  });
});

describe("editing", () => {
  it("changes the text of a picture and leaves the picture, and what is typed next goes into the message box", async () => {
    // The place of the attachment is a line of the content itself. It has to be left out of the
    // draft and put back on saving, or an edit would lose the picture.
    const { onEdit, onOpenThread, user } = show({ content: "Roof\n[attachment:att_1]" });
    const box = addMessageBox();
    await chosen(user, "Edit message");
    expect(screen.getByRole("textbox", { name: "Edit message" })).toHaveProperty("value", "Roof");
    // Everything is typed in one go, without a pause after Enter. Had the focus fallen on the row,
    // the t of "to all" would have opened the thread.
    await user.keyboard(" open{Enter}to all");
    expect(onEdit).toHaveBeenCalledWith("cmsg_1", "Roof open\n[attachment:att_1]");
    expect([box.value, onOpenThread.mock.calls.length]).toEqual(["to all", 0]);
  });

  it("sends a changed text only, and brings it back when it could not be sent", async () => {
    const onEdit = vi.fn(async () => false);
    const { user } = show({}, { onEdit });
    await chosen(user, "Edit message");
    // A space at the end doesn't count as a change, so the editor closes without a call.
    await user.keyboard(" {Enter}");
    expect(onEdit).not.toHaveBeenCalled();
    expect(screen.queryByRole("textbox")).toBeNull();
    // With no message box on the page yet, the focus goes back to the row. The box is added only
    // after this check for that reason.
    expect(document.activeElement).toBe(article());

    const box = addMessageBox();
    await chosen(user, "Edit message");
    await user.keyboard(" you{Enter}");
    expect(onEdit).toHaveBeenCalledWith("cmsg_1", "Hello you");
    // The edit is refused after the editor has closed, so the draft returns a moment later and has
    // to be waited for.
    expect(await screen.findByRole("textbox", { name: "Edit message" })).toHaveProperty("value", "Hello you");
    // The returned editor leaves the focus in the message box, and what is typed goes there.
    // Choosing the edit entry again is what moves the focus into the draft.
    await user.keyboard("Next");
    expect(box.value).toBe("Next");
    await chosen(user, "Edit message");
    expect(document.activeElement).toHaveProperty("value", "Hello you");
  });

  it("is open again for who left before the change had arrived, unless it has since", async () => {
    // This promise never settles, so the change is still under way when the row is taken down.
    const { user } = show({}, { onEdit: () => new Promise(() => undefined) });
    await chosen(user, "Edit message");
    await user.keyboard(" you{Enter}");
    cleanup();
    // The draft outlives its row. Drawn with the old text, the row opens the editor again; drawn
    // with a text equal to the draft, it has nothing left to edit.
    show({});
    expect(screen.getByRole("textbox")).toHaveProperty("value", "Hello you");
    cleanup();
    show({ content: "Hello you" });
    expect(screen.queryByRole("textbox")).toBeNull();
  });

  it.each([
    { typed: "{End}", left: undefined },
    { typed: " all", left: "Hello you all" },
  ])(
    "ends when a change that had been given up arrives after all; with more in it, it goes on: $left",
    async ({ typed, left }) => {
      // The first attempt fails and brings the editor back with "Hello you". Then the message
      // arrives with just that text: pressing End has left the draft equal to it, so the editor
      // closes, while " all" has made it differ, so it stays.
      const { user, change } = show({}, { onEdit: async () => false });
      await chosen(user, "Edit message");
      await user.keyboard(" you{Enter}");
      const box = await screen.findByRole("textbox");
      const messageBox = addMessageBox();
      // Unlike keyboard, type clicks the box first, so the focus is in the editor when the change
      // arrives and has to move on if the editor closes.
      await user.type(box, typed);
      change({ content: "Hello you" });
      // Without an editor the query gives null and the value undefined, which is what the first
      // case expects.
      expect(screen.queryByRole<HTMLTextAreaElement>("textbox", { name: "Edit message" })?.value).toBe(left);
      expect(document.activeElement).toBe(left ? box : messageBox);
    },
  );

  it("leaves Enter to an input method", async () => {
    const { onEdit, user } = show({});
    await chosen(user, "Edit message");
    // Browsers report key code 229 for keys that an input method is handling. The event is fired
    // by hand to carry that code; such an Enter confirms a word and must not save.
    fireEvent.keyDown(screen.getByRole("textbox"), { key: "Enter", keyCode: 229 });
    expect(screen.getByRole("textbox")).toBeTruthy();
    expect(onEdit).not.toHaveBeenCalled();
  });
});

it("takes away a message that could not be sent", async () => {
  const { onDelete, user } = show({ id: "_opt_1", sendStatus: "failed" });
  await chosen(user, "Delete message");
  // The menu entry only asks. The handler runs after the second click, and gets the temporary id,
  // as the message never had another.
  expect(onDelete).not.toHaveBeenCalled();
  await user.click(screen.getByRole("button", { name: "Delete" }));
  expect(onDelete).toHaveBeenCalledWith("_opt_1");
});

it.each([0, 2])(
  "says before a message with %i replies is deleted whether others' words go with it",
  async (replyCount) => {
    const { user } = show({ replyCount });
    await chosen(user, "Delete message");
    // Both directions are checked: the warning has to be there with 2 replies and missing with 0.
    expect(screen.queryByText(/also those of others/) !== null).toBe(replyCount > 0);
  },
);

it("keeps a dialog that was opened while the one before it, given up, still saved", async () => {
  const { user } = show({});
  // The lists are chosen from before fetch is replaced, so that the one held-back response goes to
  // the save and not to loading the lists.
  engine.answer([{ json: { lists: [{ id: "l1", name: "Parts" }] } }]);
  await chosen(user, "Save to list");
  await user.selectOptions(await screen.findByRole("combobox"), "Parts");

  // Keeps the resolver of the pending response, so that the test decides when the save ends. It
  // starts as an empty function because it is assigned only inside the promise.
  let answer: (response: Response) => void = () => undefined;
  const slow = vi.spyOn(globalThis, "fetch").mockReturnValueOnce(new Promise((done) => (answer = done)));
  await user.click(screen.getByRole("button", { name: "Save" }));
  await user.keyboard("{Escape}");
  // Later requests reach the fake engine again; the one already under way still waits for its
  // answer.
  slow.mockRestore();
  await chosen(user, "Forward message");
  // The save ends now, long after its dialog was given up. Its closing must not take the forward
  // dialog with it.
  await act(async () => answer(new Response("{}")));
  expect(screen.getByRole("dialog", { name: "Forward message" })).toBeTruthy();
});

// Each row holds the content, the text that is copied and described, and the title of the task.
// With nothing but an attachment the file's name stands in for the text; Markdown stays in the
// text but is taken out of the title.
it.each([
  ["Roof\n[attachment:att_1]", "Roof", "Roof"],
  ["[attachment:att_1]", "roof.png", "roof.png"],
  ["## **Roof** of `hall 2`", "## **Roof** of `hall 2`", "Roof of hall 2"],
])(
  "copies %j, and makes a task and an entry of a list of it, without its files' places",
  async (content, read, title) => {
    const attachments = [{ id: "att_1", fileName: "roof.png", fileType: "image/png", fileSize: 9 }];
    const { user } = show({ content, attachments });
    engine.answer(() => ({}));
    await chosen(user, "Copy message");
    expect(await navigator.clipboard.readText()).toBe(read);
    await chosen(user, "Save to list");
    expect(screen.getByRole("dialog").textContent).toContain(`Save to List${read}`);
    await user.keyboard("{Escape}");
    // The $ reaches the pattern in chosen, so only an entry that ends there matches.
    await chosen(user, "Create task$");
    const task = within(await screen.findByRole("dialog"));
    const fields = ["Title", "Description"].map((name) => task.getByRole<HTMLInputElement>("textbox", { name }));
    expect(fields.map(({ value }) => value)).toEqual([title, read]);
  },
);

it("takes a reaction back that the user has given, and gives another, which shows before the engine has it", async () => {
  // The user is one of the two who reacted, so the first click takes a reaction back and 2 becomes
  // 1.
  const { onReact, onUnreact, user } = show({ reactions: [{ emoji: "👀", count: 2, users: ["me", "ann"] }] });
  await user.click(screen.getByRole("button", { name: ":eyes: 2 reactions" }));
  expect(onUnreact).toHaveBeenCalledWith("cmsg_1", "👀");
  await user.click(screen.getByRole("button", { name: "React with ✅" }));
  expect(onReact).toHaveBeenCalledWith("cmsg_1", "✅");
  const pressed = (name: string) => screen.getByRole("button", { name }).getAttribute("aria-pressed");
  // The handlers are mocks and the message stays as it was, so the new counts can come only from
  // the row itself.
  const shown = () => [pressed(":eyes: 1 reaction"), pressed(":white_check_mark: 1 reaction")];
  expect(shown()).toEqual(["false", "true"]);
  // A handler that returns false has refused. The eyes must then stay at 1 and unpressed and not
  // show a reaction that wasn't given.
  onReact.mockReturnValue(false);
  await user.click(screen.getByRole("button", { name: "React with 👀" }));
  expect(shown()).toEqual(["false", "true"]);
});

it("draws a note of the program as one line, whatever else it brings", () => {
  const reactions = [{ emoji: "👀", count: 1, users: ["ann"] }];
  // The content ends in a control character, and the message brings reactions and replies.
  // Comparing the text of the whole page shows that none of them is drawn.
  show({ authorType: "system", content: "Ann joined\u0007", reactions, replyCount: 2 });
  expect(document.body.textContent).toBe("Ann joined");
  expect(screen.queryByRole("button")).toBeNull();
});

it("gives previews only to what a person wrote, and blocks in place of text", () => {
  // The content holds a link so that a preview would have something to show; the blocks hide the
  // text, and an agent's message gets no preview.
  const metadata = { source: "webhook", event: "push", blocks: [{ type: "header", text: "Build 12" }] };
  show({ authorType: "agent", content: "See https://example.com/x", metadata });
  expect(screen.getByText("Build 12")).toBeTruthy();
  expect(screen.getByText("via webhook · push")).toBeTruthy();
  expect(screen.queryByText(/See/)).toBeNull();
  expect(document.querySelector(".unfurl")).toBeNull();
});

it("goes by another form of names as soon as the user chooses it", () => {
  show({});
  // The preference is changed through a separate hook and the row gets no new props, so it has to
  // follow the setting by itself.
  const { result } = renderHook(useNewLookTweaks);
  for (const [form, name] of [
    ["first", "Jonas"],
    ["full", "Jonas Ekdahl"],
  ] as const) {
    act(() => result.current[1]("nameDisplay", form));
    expect(screen.getByText(name)).toBeTruthy();
  }
});

it("gives the focus back to the classic toolbar after a dialog of its menu", async () => {
  const { user } = show({}, { skin: "classic" });
  act(() => article().focus());
  await user.click(screen.getByRole("button", { name: "More actions" }));
  // Without the pointer, which would have to leave the row.
  await user.keyboard("{Enter}");
  await user.type(await screen.findByLabelText("Search channels or recipients"), "{Escape}");
  // No message box is on the page here, so the focus returns to the button that opened the menu.
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "More actions" }));
});

it("leaves the keyboard in the message box after a dialog of the toolbar", async () => {
  const { user } = show({});
  // The box has to be there before the dialog opens and closes; the focus then goes to it and not
  // to the button that was clicked.
  const box = addMessageBox();
  act(() => article().focus());
  await user.click(screen.getByRole("button", { name: "Forward message" }));
  await user.type(await screen.findByLabelText("Search channels or recipients"), "{Escape}");
  expect(document.activeElement).toBe(box);
});

it("shows an agent that was called into a thread as an agent, and a person who has left as a person", async () => {
  engine.answer([{ json: { agents: [{ id: "agt_1", slug: "almanac", name: "Almanac" }] } }]);
  // Nobody is a member, so neither name can be settled by the members. Only the engine's list of
  // agents tells Almanac from Wim.
  show({ replyCount: 2, replyAuthors: ["Almanac", "Wim"] }, { members: [] });
  // The list arrives after the first drawing. Wim is checked only once Almanac counts as an agent,
  // when a wrong answer would show.
  await vi.waitFor(() => expect(screen.getByTitle("Almanac").classList).toContain("agent"));
  expect(screen.getByTitle("Wim").classList).not.toContain("agent");
});

it.each(["new", "classic"] as const)("lets only admins of both automate what happens (%s)", async (skin) => {
  automationSlot.Dialog = ({ channelSlug, message, onClose }) => (
    <button type="button" onClick={onClose}>{`${channelSlug}: ${message.content}`}</button>
  );
  // The slot is one object shared by the whole module, so the dialog has to be taken out again or
  // later rows would offer it.
  onTestFinished(() => void delete automationSlot.Dialog);
  const offered = async (role: "admin" | "user", canModerate: boolean) => {
    // Removes the row of the call before, whose button and menu entries would otherwise be found
    // as well. The user's role is set before the new row is drawn.
    cleanup();
    setUserData({ id: "me", name: "Jonas Ekdahl", email: "j@b.example", role });
    const { user } = show({}, { skin, canModerate });
    act(() => article().focus());
    await user.click(screen.getByRole("button", { name: "More actions" }));
    // Getting all entries fails when there are none, so an empty result means that the menu was
    // open and lacked this one.
    return screen.getAllByRole("menuitem").filter(({ textContent }) => textContent?.startsWith("Automate this event"));
  };
  // Being an admin in only one of the two places offers nothing. The calls run one after the
  // other, as each await ends before the next begins.
  expect([await offered("user", true), await offered("admin", false)]).toEqual([[], []]);
  const [item] = await offered("admin", true);
  if (item) await userEvent.click(item);
  // Clicking the dialog's button calls onClose, after which the row has to take the dialog away.
  fireEvent.click(await screen.findByRole("button", { name: "office: Hello" }));
  expect(screen.queryByRole("button", { name: "office: Hello" })).toBeNull();
});

it("shows pictures, but a drawing that could hold the window up only as a file", () => {
  const file = { fileSize: 2000, width: null, height: null };
  show({
    attachments: [
      { ...file, id: "att_1", fileName: "row.png", fileType: "image/png" },
      { ...file, id: "att_2", fileName: "plan.svg", fileType: "image/svg+xml" },
    ],
  });
  // The list has to match exactly, so the SVG must not appear as an image even though its type
  // begins with image/.
  expect(screen.getAllByRole("img").map((picture) => picture.getAttribute("alt"))).toEqual(["row.png"]);
  expect(screen.getByRole("link", { name: /^plan\.svg/ })).toBeTruthy();
});

it("shows pictures that are on their way as files, twice if attached twice, and lets go of them once they have arrived", () => {
  // Holds the object addresses that are in use: creating adds one, revoking removes it. Named by
  // the size of the set, the first two are blob:0 and blob:1.
  const shown = new Set<string>();
  onTestFinished(() => void vi.restoreAllMocks());
  vi.spyOn(URL, "createObjectURL").mockImplementation(() => {
    const address = `blob:${shown.size}`;
    shown.add(address);
    return address;
  });
  vi.spyOn(URL, "revokeObjectURL").mockImplementation((address) => void shown.delete(address));
  const twins = (...ids: string[]) =>
    ids.map((id) => ({ id, fileName: "row.png", fileType: "image/png", fileSize: 9, width: null, height: null }));
  const sources = () => screen.getAllByRole("img", { name: "row.png" }).map((picture) => picture.getAttribute("src"));
  // Both pictures have the same id, as the id of one on its way is its content. They still need
  // separate places in the list and an address each.
  const { change } = show({ attachments: twins("data:image/png;base64,AA==", "data:image/png;base64,AA==") });
  expect(sources()).toEqual([...shown]);
  expect(shown.size).toBe(2);
  change({ attachments: twins("att_1", "att_2") });
  expect(sources()).toEqual([expect.stringMatching(/att_1$/), expect.stringMatching(/att_2$/)]);
  // An address that isn't revoked keeps its file in memory, so none may be left once the pictures
  // load from the engine.
  expect(shown.size).toBe(0);
});

it("draws of a long text what shows, with its cards, and the rest when somebody asks for it", async () => {
  const card = `<antArtifact identifier="a" type="text/plain" title="Table">1</antArtifact>`;
  // Six characters repeated 10,000 times make 60,000, far beyond what counts as long. The card and
  // the last words come after them, past the point where the folded text is cut.
  const { user } = show({ content: `${"frost ".repeat(10_000)}\n\n${card}\n\nThe end` });
  // The limit leaves room above the 3,000 characters of a folded text for the name, time and
  // buttons of the row.
  expect(article().textContent?.length).toBeLessThan(4_000);
  expect(screen.getByText("Table")).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Show more" }));
  expect(screen.getByText("The end")).toBeTruthy();
});
