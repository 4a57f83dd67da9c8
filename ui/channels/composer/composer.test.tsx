/*
 * Drives the rendered composer as a user would and compares what the box shows, what onSend
 * received, what local storage holds and which images are listed. open() mounts it with a
 * recording onSend and gives back handles to change its props or close it; box(), attached() and
 * storedDraft() read the state afresh at each call. A draft with a key outlives its composer,
 * which several tests use by closing and opening again with the same key. Tests with images have
 * to call loadImages() before they choose any.
 */
import { ToastHost } from "@core";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, describe, expect, it, vi } from "vitest";
import { typeAtOnce } from "../../core/session/testing/type-at-once";
import { clearDraft, notifyDraftsChanged, queueChannelDraft, saveDraft } from "../drafts";
import type { ChannelMember } from "../record";
import { MessageComposer, type MessageComposerProps } from ".";

const member = (name: string, slug: string): ChannelMember => ({
  member_id: slug,
  member_type: "user",
  role: "member",
  name,
  slug,
});

/**
 * Later props win: the defaults, then those given to open(), then those given to change(), which
 * rerenders the same composer in place of mounting a new one.
 */
function open(props: Partial<MessageComposerProps> = {}) {
  const onSend = vi.fn<MessageComposerProps["onSend"]>(async () => []);
  const composer = (changed: Partial<MessageComposerProps> = {}) => (
    <MessageComposer
      onSend={onSend}
      onTyping={() => {}}
      connected
      agentMembers={[]}
      mentionableMembers={[member("Ann Lee", "ann-1"), member("Bo", "bo")]}
      channels={[{ slug: "office", name: "Office" }]}
      draftKey="general"
      skin="new"
      {...props}
      {...changed}
    />
  );
  const page = render(composer());
  const change = (changed: Partial<MessageComposerProps>) => page.rerender(composer(changed));
  return { onSend, change, close: page.unmount, user: userEvent.setup() };
}

const box = () => screen.getByPlaceholderText<HTMLTextAreaElement>(/Type a message|Connecting/);
const storedDraft = () => localStorage.getItem("channel-draft:general");

/** The page of the tests draws no images, so that none would ever be loaded. */
function loadImages() {
  // The 3 by 2 pixels come back in the upload test. Loading ends after a tenth of a millisecond
  // per character of the address, so a longer address finishes later, and onload is looked up only
  // then, so it may be set after src.
  vi.stubGlobal(
    "Image",
    class {
      naturalWidth = 3;
      naturalHeight = 2;
      onload = () => {};
      set src(address: string) {
        setTimeout(() => this.onload(), address.length / 10);
      }
    },
  );
}
const picture = (name: string, size = 1) => new File(["x".repeat(size)], name, { type: "image/png" });
const attached = () => screen.queryAllByRole("img").map((image) => image.getAttribute("alt"));

// Runs after a failed test too: a fake clock or a throwing setItem left behind would break the
// tests that follow.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe("what is typed", () => {
  it.each([
    ["  @ann lee, hi  {Enter}", ["@ann-1, hi"], ""],
    ["a{Shift>}{Enter}{/Shift}b", [], "a\nb"],
    [" {Enter}", [], " "],
    // A list that is open takes the keys.
    ["hi @an{Enter}{Enter}", ["hi @ann-1"], ""],
    ["hi@{ArrowDown}{Shift>}{Enter}{/Shift}", [], "hi@bo "],
    ["see #off{Tab}", [], "see #office "],
    ["@an{Escape}{Enter}", ["@an"], ""],
    ["/co{Enter}", ["/co"], ""],
    ["/co{ArrowDown}{Enter}", [], "```\n\n```"],
    ["/quote{Enter}", [], "> "],
    ["/mention{Tab}b{Enter}", [], "@bo "],
    ["/xyz{Enter}", ["/xyz"], ""],
  ])("%j sends %j and leaves %j", async (keys, sent, left) => {
    const { onSend, user } = open();
    await user.type(box(), keys);
    expect(onSend.mock.calls.map(([text]) => text)).toEqual(sent);
    expect(box().value).toBe(left);
    // Storage has to agree with the box, and an entry that is not there counts as empty.
    expect(storedDraft() ?? "").toBe(left);
  });

  // 99,990 letters and one picture make 100,040, so the picture counts for 50 characters.
  it.each([
    [100_001, [], "This message is too long: 100,001 characters"],
    // With what stands for the picture in the text that is sent.
    [99_990, [picture("a.png")], "This message is too long: 100,040 characters"],
  ])(
    "stays in the box, and its author hears at once, when %i letters and %j are too much",
    async (letters, files, told) => {
      loadImages();
      const { onSend, user } = open();
      render(<ToastHost />);
      await user.upload(document.querySelector<HTMLInputElement>("input[type=file]")!, files);
      await waitFor(() => expect(attached()).toHaveLength(files.length));
      // This letter takes three bytes in UTF-8, so the expected number shows that characters are
      // counted, not bytes.
      const text = "中".repeat(letters);
      fireEvent.change(box(), { target: { value: text } });
      fireEvent.keyDown(box(), { key: "Enter" });
      expect(await screen.findByText(new RegExp(told))).toBeTruthy();
      expect(onSend).not.toHaveBeenCalled();
      // Compared to a boolean first, so that a failure does not print a hundred thousand
      // characters.
      expect(box().value === text).toBe(true);
    },
  );

  it("keeps a picture that is chosen after its user has gone on to another channel", async () => {
    loadImages();
    const { close } = open({ draftKey: "late" });
    // Fetched before close(), which takes the input out of the page. The choice then arrives at
    // the detached input, and the next composer finds the picture through the shared key.
    const field = document.querySelector<HTMLInputElement>("input[type=file]")!;
    close();
    fireEvent.change(field, { target: { files: [picture("late.png")] } });
    open({ draftKey: "late" });
    await waitFor(() => expect(attached()).toEqual(["late.png"]));
  });

  it("says which picture is too large to go along", async () => {
    loadImages();
    const { user } = open({ draftKey: "large" });
    render(<ToastHost />);
    const files = [picture("photo.png", 3_000_000), picture("small.png")];
    await user.upload(document.querySelector<HTMLInputElement>("input[type=file]")!, files);
    expect(await screen.findByText("Not attached: photo.png is larger than 2 MB.")).toBeTruthy();
    await waitFor(() => expect(attached()).toEqual(["small.png"]));
  });

  it("waits for the pictures that were just chosen", async () => {
    loadImages();
    const { onSend } = open({ draftKey: undefined });
    fireEvent.change(box(), { target: { value: "Look" } });
    const field = document.querySelector<HTMLInputElement>("input[type=file]")!;
    fireEvent.change(field, { target: { files: [picture("a.png")] } });
    fireEvent.keyDown(box(), { key: "Enter" });
    // The picture is still being read here, so Enter must neither send without it nor be
    // forgotten: onSend follows once, with one image.
    expect(onSend).not.toHaveBeenCalled();
    await waitFor(() => expect(onSend).toHaveBeenCalledOnce());
    expect(onSend.mock.calls[0]?.[1]).toHaveLength(1);
    expect([box().value, attached()]).toEqual(["", []]);
  });

  it("stays in the box when it has too many pictures", async () => {
    loadImages();
    const { onSend, user } = open({ draftKey: undefined });
    render(<ToastHost />);
    const files = Array.from({ length: 101 }, (_, index) => picture(`${index}.png`));
    await user.upload(document.querySelector<HTMLInputElement>("input[type=file]")!, files);
    await waitFor(() => expect(attached()).toHaveLength(101));
    fireEvent.keyDown(box(), { key: "Enter" });
    expect(await screen.findByText("A message takes up to 100 files.")).toBeTruthy();
    expect([onSend.mock.calls, attached().length]).toEqual([[], 101]);
  });

  it("loses no key of those that waited while the window hung", () => {
    open();
    const text = "nothing is lost ".repeat(20);
    act(() => box().focus());
    expect(typeAtOnce(box(), text)).toBe(text);
  });

  it("is left alone while an input method builds a character", () => {
    const { onSend } = open();
    fireEvent.change(box(), { target: { value: "にほん" } });
    fireEvent.compositionStart(box());
    fireEvent.keyDown(box(), { key: "Enter" });
    // Comes in the middle of a composition, so it has to wait: changing the box now would disturb
    // the input method. After compositionEnd it is appended with a space between.
    queueChannelDraft("general", "@bo ");
    expect(onSend).not.toHaveBeenCalled();
    expect(box().value).toBe("にほん");
    fireEvent.compositionEnd(box());
    return waitFor(() => expect(box().value).toBe("にほん @bo "));
  });

  it("is told to others once, half a second after the last key, even when it has been sent", () => {
    // Has to come before open(), so that the composer's timers run on the fake clock.
    vi.useFakeTimers();
    const onTyping = vi.fn();
    open({ onTyping });
    fireEvent.change(box(), { target: { value: "a" } });
    vi.advanceTimersByTime(400);
    fireEvent.change(box(), { target: { value: "ab" } });
    fireEvent.keyDown(box(), { key: "Enter" });
    // The second key at 400 ms starts the half second anew, so nothing is due at 899 ms. The call
    // comes 1 ms later, and the long step after it would reveal a second one.
    vi.advanceTimersByTime(499);
    expect(onTyping).not.toHaveBeenCalled();
    vi.advanceTimersByTime(2_000);
    expect(onTyping).toHaveBeenCalledOnce();
  });
});

describe("nothing is lost", () => {
  it("when the storage takes nothing", async () => {
    saveDraft(localStorage, "general", "old");
    const { user, close } = open();
    const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new DOMException("full", "QuotaExceededError");
    });
    await user.type(box(), " and new");
    // Storage still says "old", which is what the draft last read there, so refresh() sees no
    // change from outside and leaves the unsaved text alone.
    act(notifyDraftsChanged);
    expect(box().value).toBe("old and new");
    // Another channel, and back: one goes on where the text ends.
    close();
    open();
    expect([box().value, box().selectionStart]).toEqual(["old and new", 11]);
    full.mockRestore();
  });

  it("but a draft that the user deletes is gone", async () => {
    const { user } = open();
    await user.type(box(), "away with it");
    // Here storage differs from what the draft last wrote, so refresh() takes the empty text over.
    act(() => {
      clearDraft(localStorage, "general");
      notifyDraftsChanged();
    });
    expect(box().value).toBe("");
  });

  it("when images cannot be uploaded, even if the user has gone on meanwhile", async () => {
    loadImages();
    const { onSend, user, close } = open();
    await user.upload(document.querySelector<HTMLInputElement>("input[type=file]")!, [
      picture("good.png"),
      picture("bad.png"),
      picture("large.png", 2 * 1024 * 1024 + 1),
    ]);
    await waitFor(() => expect(attached()).toHaveLength(2));
    // Keeps the upload open until the test calls it, so that the composer can be closed and opened
    // in between.
    let refuse = () => {};
    onSend.mockImplementation(
      (_, images = []) =>
        new Promise((resolve) => {
          refuse = () => resolve(images.filter(({ file }) => file.name === "bad.png"));
        }),
    );
    await user.type(box(), "{Enter}");
    expect(onSend.mock.calls[0]?.[1]?.map(({ width, height }) => [width, height])).toEqual([
      [3, 2],
      [3, 2],
    ]);
    expect(attached()).toEqual([]);
    close();
    open();
    await act(async () => refuse());
    expect(attached()).toEqual(["bad.png"]);
    // The draft with this key lives on, so the picture is taken out for the tests after this one.
    await user.click(screen.getByRole("button", { name: "Remove bad.png" }));
  });

  it("when sending fails", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const { onSend, user } = open({ skin: "classic" });
    onSend.mockImplementation(() => Promise.reject(new Error("offline")));
    await user.type(box(), "first{Enter}");
    await waitFor(() => expect(box().value).toBe("first"));
    // The classic look notes no time.
    expect(Object.keys(localStorage)).toEqual(["channel-draft:general"]);
  });
});

it("picks with Enter from the commands that were opened by their button, in place of sending half a message", async () => {
  const { onSend, user } = open();
  await user.type(box(), "half a message");
  await user.click(screen.getByRole("button", { name: "Commands" }));
  // The list opened by the button has a command marked already, and Enter takes it: an @ on a new
  // line below the text.
  await user.keyboard("{Enter}");
  expect(onSend).not.toHaveBeenCalled();
  expect(box().value).toBe("half a message\n@");
  // Typed, it can be sent as it stands.
  await user.clear(box());
  await user.type(box(), "/co{Enter}");
  expect(onSend.mock.calls.map(([text]) => text)).toEqual(["/co"]);
});

it("takes a text that another screen hands over, and the focus as soon as there is a connection", async () => {
  queueChannelDraft("general", "@bo ");
  // For another channel: it must not show up until the key changes to office at the end.
  queueChannelDraft("office", "@ann-1 ");
  const { change } = open({ connected: false });
  expect(box().value).toBe("@bo ");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Send message" }).disabled).toBe(true);
  change({ connected: true });
  await waitFor(() => expect(document.activeElement).toBe(box()));
  change({ connected: true, draftKey: "office" });
  expect(box().value).toBe("@ann-1 ");
});

it("lets the user go on writing when another channel takes the place of this one", async () => {
  const { change, user } = open();
  await user.click(box());
  // The key changes while there is no connection; the focus has to be in the box once the
  // connection is back, without focusOnOpen being set.
  change({ connected: false, draftKey: "orders" });
  change({ connected: true, draftKey: "orders" });
  await waitFor(() => expect(document.activeElement).toBe(box()));
});

it("takes the keys of whoever clicks a channel after a look at another screen", async () => {
  const before = open({ focusOnOpen: true });
  await before.user.click(box());
  before.close();
  render(<button type="button">#general</button>);
  // The click leaves the focus on the button, from which focusOnOpen has to take it, as neither
  // the keyboard nor a text field is using it.
  await before.user.click(screen.getByRole("button", { name: "#general" }));
  open({ focusOnOpen: true });
  await waitFor(() => expect(document.activeElement).toBe(box()));
});

it("goes on with the words once an image was chosen", async () => {
  loadImages();
  const { user } = open();
  await user.click(screen.getByRole("button", { name: "Attach" }));
  await user.click(screen.getByRole("menuitem", { name: /Upload/ }));
  fireEvent.change(document.querySelector("input[type=file]")!, { target: { files: [picture("shot.png")] } });
  // Goes to whatever has the focus, so the text lands in the box only if the focus returned there
  // after the choice.
  await user.keyboard("look");
  expect(box().value).toBe("look");
});

it("attaches pasted images in their order, and leaves other pastes to the box", async () => {
  loadImages();
  const { user } = open({ draftKey: undefined });
  await user.click(box());
  await user.paste("words");
  expect(box().value).toBe("words");
  // The larger one takes longer to be read.
  const files = [picture("shot.png", 300), picture("detail.png")];
  const clipboardData = { items: files.map((file) => ({ kind: "file", type: "image/png", getAsFile: () => file })) };
  // fireEvent gives false when a handler called preventDefault, so the browser's own paste is held
  // back for images.
  expect(fireEvent.paste(box(), { clipboardData })).toBe(false);
  await waitFor(() => expect(attached()).toEqual(["shot.png", "detail.png"]));
});

it("shows no format as pressed once the formatted text is sent", async () => {
  const { user } = open();
  const bold = () => screen.getByRole("button", { name: "Bold" }).getAttribute("aria-pressed");
  await user.type(box(), "**hi**", { initialSelectionStart: 0 });
  act(() => {
    // Position 3 lies between h and i, inside the bold marks; the event after it announces the
    // move.
    box().setSelectionRange(3, 3);
    document.dispatchEvent(new Event("selectionchange"));
  });
  expect(bold()).toBe("true");
  await user.keyboard("{Enter}");
  expect(bold()).toBe("false");
});

it("adds a link over the selection", async () => {
  const { user } = open();
  await user.type(box(), "see it", { initialSelectionStart: 0 });
  // Marks "it", from offset 4 up to 6, which becomes the text of the link.
  box().setSelectionRange(4, 6);
  await user.click(screen.getByRole("button", { name: "Link" }));
  await user.keyboard("example.com");
  expect(screen.getByRole("alert").textContent).toContain("Start the link with https://");
  await user.clear(screen.getByLabelText("Link", { selector: "input" }));
  await user.keyboard("https://example.com{Enter}");
  expect(box().value).toBe("see [it](https://example.com)");
});
