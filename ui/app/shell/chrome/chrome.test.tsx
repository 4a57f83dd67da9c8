/*
 * Tests the small parts around the main screen: the rail's badge, the wording of board notices and
 * ages, the notifications popover, the apps menu, the preferences hotkey and the live region. Most
 * tests render one part and act as a user would, by role and name. The apps test also changes a
 * list shared by the whole module and puts it back.
 */
import { ageText, announce, setAppRailItems } from "@core";
import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Hash } from "lucide-react";
import { afterEach, expect, it, vi } from "vitest";
import type { CrewlineWatchEvent } from "../../../crewline";
import { AppsMenu, LiveRegion, usePreferencesHotkey } from ".";
import { CrewlineNotificationsPopover } from "./crewline-notifications-popover";
import { RailButton } from "./rail-button";
import { watchEventText } from "./watch-event-text";

// Runs even when a test fails midway, so fake timers do not leak into the next one.
afterEach(() => vi.useRealTimers());

it("shows a short badge and speaks the whole number", () => {
  // The badge has room for one digit, so 12 is drawn as "9+", while the accessible name keeps the
  // full number.
  render(<RailButton Icon={Hash} label="Activity" badge={12} />);
  expect(screen.getByRole("button", { name: "Activity, 12 unread" }).textContent).toBe("9+");
});

/**
 * A whole event from the few fields that matter to a case; the rest are harmless defaults.
 */
const event = (part: Partial<CrewlineWatchEvent>): CrewlineWatchEvent => ({
  id: "1",
  taskId: "t1",
  kind: "inbox",
  ts: 0,
  read: false,
  ...part,
});

// The status loses its underscore. A snippet that begins with the title has it cut off, as the
// title is shown already, and without a snippet a general text stands in. A comment without an
// agent's name says "Agent", and a task key then leads the detail.
it.each([
  [{ kind: "status", taskKey: "TASK-1", title: "Mast", status: "in_review" }, "TASK-1", "Status → in review"],
  [{ kind: "inbox", title: "Mast" }, "Mast", "Crewline update"],
  [{ kind: "inbox", title: "Mast", snippet: "Mast — Ines moved it." }, "Mast", "Ines moved it."],
  [{ kind: "agent_comment", agentName: "Solder", snippet: "Done" }, "Solder replied", "Done"],
  [{ kind: "agent_comment", taskKey: "TASK-1", snippet: "Done" }, "Agent replied", "TASK-1 · Done"],
] as const)("words a notice of the boards (%#)", (part, title, detail) =>
  expect(watchEventText(event(part))).toEqual({ title, detail }),
);

// Ages are rounded down: 86,399 seconds are one short of a day and give 23 hours, and 200,000 are
// about 2.3 days and give 2. A time in the future, here by 5 seconds, counts as just now.
it.each([
  [-5, "just now"],
  [59, "just now"],
  [60, "1m ago"],
  [3599, "59m ago"],
  [86_399, "23h ago"],
  [200_000, "2d ago"],
])("tells %i seconds as %s", (seconds, text) => expect(ageText(0, seconds * 1000)).toBe(text));

it("leads to the board, or first to what is new on it", async () => {
  const calls: string[] = [];
  const props = {
    active: false,
    events: [event({ title: "Mast" })],
    onOpenBoard: () => calls.push("board"),
    onOpenTask: (id: string) => calls.push(id),
    onMarkAllRead: () => calls.push("read"),
  };
  // With nothing unread there is nothing to list, so the click goes straight to the board.
  const view = render(<CrewlineNotificationsPopover {...props} unread={0} />);
  await userEvent.click(screen.getByRole("button", { name: "Crewline" }));
  expect(calls).toEqual(["board"]);

  view.rerender(<CrewlineNotificationsPopover {...props} unread={1} />);
  const trigger = screen.getByRole("button", { name: "Crewline, 1 unread" });
  // With something unread the same button opens the popover instead. Escape must close it and
  // return the focus to the button, or a keyboard user would lose their place.
  await userEvent.click(trigger);
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(document.activeElement).toBe(trigger);
  await userEvent.click(trigger);
  await userEvent.click(screen.getByRole("button", { name: /Mast/ }));
  // The task's id "t1" is passed on, not the event's id "1". No second "board" and no "read" were
  // noted, so opening a task calls neither of those.
  expect(calls).toEqual(["board", "t1"]);
  expect(screen.queryByRole("dialog")).toBeNull();
});

it("has apps in the header only when there are some, and in the rail always a way to more", async () => {
  // Stays mounted but empty, which is why the rail's button can be found below as the only one
  // named "Apps".
  const header = render(<AppsMenu />);
  expect(header.container.textContent).toBe("");
  expect(screen.queryByRole("button")).toBeNull();
  render(<AppsMenu variant="rail" />);
  await userEvent.click(screen.getByRole("button", { name: "Apps" }));
  expect(screen.getByText("No apps enabled yet.")).toBeTruthy();
  expect(screen.getAllByRole("menuitem").map(({ textContent }) => textContent)).toEqual([
    "Build an app",
    "Capability Library",
  ]);

  const opened: unknown[] = [];
  window.addEventListener("qor:open-app", (open) => open instanceof CustomEvent && opened.push(open.detail));
  // The menu is still open from the click above, so this also shows that a new app appears in it
  // at once. It must open by its appId "crm", not by the key "crm:1".
  act(() => setAppRailItems([{ id: "crm:1", appId: "crm", title: "Customers", Icon: Hash }]));
  await userEvent.click(screen.getByRole("menuitem", { name: "Customers" }));
  expect(opened).toEqual([{ appId: "crm" }]);
  // The list lives outside the components and would otherwise still hold the app in later tests.
  act(() => setAppRailItems([]));
});

/**
 * The least that the hook needs: an avatar button to fall back on, a text box as another place for
 * the focus, and a button that closes and hands the focus back.
 */
function Preferences() {
  const { open, trigger, closePrefs } = usePreferencesHotkey();
  const close = () => {
    closePrefs();
    trigger?.focus();
  };
  return (
    <>
      <button type="button" className="tq-tb-avatar" />
      <input />
      {open && (
        <button type="button" onClick={close}>
          Close
        </button>
      )}
    </>
  );
}

it("opens the preferences with Ctrl or Cmd and the comma alone, and gives the focus back", () => {
  const { rerender } = render(<Preferences />);
  // Fired on the body and not on the focused element, so the key has to be heard above the
  // components.
  const press = (keys: object) => fireEvent.keyDown(document.body, { key: ",", ...keys });
  press({ ctrlKey: true, shiftKey: true });
  press({ ctrlKey: true, altKey: true });
  press({});
  expect(screen.queryByText("Close")).toBeNull();
  press({ metaKey: true });
  fireEvent.click(screen.getByText("Close"));
  // Nothing had the focus when the keys were pressed, so the avatar button receives it on closing.
  expect(document.activeElement?.className).toBe("tq-tb-avatar");

  screen.getByRole("textbox").focus();
  press({ ctrlKey: true });
  // The keys are pressed again while the preferences are open and "Close" has the focus. The
  // remembered place must remain the text box, or the focus would go back to a button that has
  // just gone.
  screen.getByText("Close").focus();
  press({ ctrlKey: true });
  rerender(<Preferences />);
  fireEvent.click(screen.getByText("Close"));
  expect(document.activeElement).toBe(screen.getByRole("textbox"));
});

it("speaks the same text again, each in its own tone, and falls silent", () => {
  vi.useFakeTimers();
  render(<LiveRegion />);
  const polite = screen.getByTestId("live-polite");
  act(() => announce("Saved "));
  // Kept to compare nodes: the second "Saved" must be a new node, because the same text in the
  // same node is no change that a screen reader would announce. The space after the first "Saved"
  // is trimmed.
  const first = polite.firstChild;
  expect(first?.textContent).toBe("Saved");
  act(() => announce("Saved"));
  expect(polite.firstChild).not.toBe(first);
  act(() => announce("Lost", "assertive"));
  expect(screen.getByTestId("live-assertive").textContent).toBe("Lost");
  // After 8 seconds both regions are empty, so old messages are not found there later.
  act(() => vi.advanceTimersByTime(8000));
  expect([polite.textContent, screen.getByTestId("live-assertive").textContent]).toEqual(["", ""]);
});
