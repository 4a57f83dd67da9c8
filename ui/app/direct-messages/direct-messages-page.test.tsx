/*
 * Renders the direct messages page against a fake engine and drives it by mouse and keyboard.
 * Every test mounts through one helper that fixes the width: 929 leaves room for one pane, 930 for
 * the list and the chat together. The engine must run and its URL be set before the page's modules
 * load, which is why those are imported dynamically further down.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

/**
 * Static imports would be evaluated before these lines, so the page and session modules are
 * awaited only once the URL is in place.
 */
const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { DirectMessagesPage } = await import(".");
const { clearUserAuth } = await import("../../core/session");
afterAll(engine.stop);

const DMS = [
  { id: "1", slug: "dm-1", name: "Ines", last_message_at: "2026-03-02" },
  { id: "2", slug: "dm-2", name: "Tomasz", last_message_at: "2026-03-01" },
];

// The text has a double space, a line break and 200 letters, so that a preview must join the
// blanks and cut the end. Only the message in dm-1 is by "me".
beforeEach(() => {
  clearUserAuth();
  engine.answer(({ path }) => ({
    json: { messages: [{ content: `See  this\n${"x".repeat(200)}`, author_id: path.includes("dm-1") ? "me" : "you" }] },
  }));
});

const onOpen = vi.fn();

/**
 * Also returns `page`, so that a test can rerender the same page with other conversations.
 */
function open(width: number, unreads = {}) {
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(width);
  const page = (dms = DMS) => (
    <DirectMessagesPage
      dms={dms}
      unreads={unreads}
      userId="me"
      onOpen={onOpen}
      renderChat={({ name }) => (
        <div>
          <p>Chat with {name}</p>
          <textarea />
        </div>
      )}
    />
  );
  return { ...render(page()), page, user: userEvent.setup() };
}

const chat = () => screen.queryByText(/^Chat with/)?.textContent;
const names = () => screen.queryAllByRole("option").map((option) => option.querySelector(".item-title")?.textContent);

it("goes from the search to a chat and back by keyboard, one at a time where there is no room", async () => {
  const { user } = open(929);
  expect(screen.queryByText("Select a conversation")).toBeNull();
  await user.click(screen.getByRole("searchbox"));
  // The first key highlights Ines and moves the focus to the list, the second goes to Tomasz, and
  // the third stays there as the last row.
  await user.keyboard("{ArrowDown}{ArrowDown}{ArrowDown}{Enter}");
  expect(chat()).toBe("Chat with Tomasz");
  expect(screen.queryByRole("listbox")).toBeNull();
  await waitFor(() => expect(document.activeElement?.ariaLabel).toBe("Conversation"));

  // Escape typed in a text field must not leave the chat; from the pane itself it does.
  await user.click(screen.getByRole("textbox"));
  await user.keyboard("{Escape}");
  expect(chat()).toBe("Chat with Tomasz");
  screen.getByRole("region", { name: "Conversation" }).focus();
  await user.keyboard("{Escape}");
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("listbox")));
  expect(chat()).toBeUndefined();
});

it("keeps the chat open beside the list, until the conversation is gone", async () => {
  const { user, rerender, page } = open(930);
  await user.click(screen.getByRole("option", { name: /Ines/ }));
  await user.keyboard("{Escape}");
  expect(chat()).toBe("Chat with Ines");
  // The selected id is still "1", but no conversation has it now.
  rerender(page([DMS[1]!]));
  expect(screen.getByText("Select a conversation")).toBeTruthy();
});

it("shows the last messages, and asks only for what has changed", async () => {
  const { rerender, page } = open(930);
  expect(await screen.findByText(/^You: See this x+…$/)).toBeTruthy();
  await waitFor(() => expect(engine.requests).toHaveLength(2));
  // Only dm-2 has a newer date, so the third request is for it alone.
  rerender(page([DMS[0]!, { ...DMS[1]!, last_message_at: "2026-03-03" }]));
  await waitFor(() => expect(engine.requests).toHaveLength(3));
  expect(engine.requests[2]?.path).toBe("/api/channels/dm-2/messages?limit=1&sort=desc");
});

it("comes back with the filter it was left with, and says why the list is empty", async () => {
  const { user, unmount } = open(930);
  await user.click(screen.getByRole("switch", { name: "Unreads" }));
  expect(screen.getByText("No unread messages")).toBeTruthy();
  await user.type(screen.getByRole("searchbox"), "ines");
  expect(screen.getByText("No matching conversations")).toBeTruthy();
  unmount();
  // Both the search and the switch are still set, and only Ines has unread messages.
  open(930, { "dm-1": 2 });
  expect(names()).toEqual(["Ines"]);
});

it("has the same chat open again when the page was loaded anew", async () => {
  const { user, unmount } = open(930);
  await user.click(screen.getByRole("option", { name: /Tomasz/ }));
  // Unmounting drops what is kept for a reload, which a real reload would not do, so it is copied
  // before and put back after.
  const left = { ...sessionStorage };
  unmount();
  Object.assign(sessionStorage, left);
  const { unmount: leave } = open(930);
  expect(chat()).toBe("Chat with Tomasz");
  leave();
  open(930);
  expect(chat()).toBeUndefined();
});
