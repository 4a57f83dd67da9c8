/*
 * Renders overlays together in one page and drives them by key, pointer and focus, because they
 * depend on shared module state: the order of open layers and the stack that Escape works on.
 * Small helper components supply a menu button and a dialog, so that one can be nested in the
 * other. The checks look at which overlays are still present and at `document.activeElement`, as
 * the place of the focus after closing matters as much as the closing.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { describe, expect, it, vi } from "vitest";
import { SearchField } from "../look/search-field";
import { clearUserAuth } from "../session";
import { useKeptText } from "../stores/kept-text";
import { askConfirm, askText } from "./ask";
import { ConfirmDialog } from "./confirm-dialog";
import { DialogLine } from "./dialog";
import { FocusTrapDialog } from "./focus-trap-dialog";
import { Menu } from "./menu";
import { OverlayLayer } from "./overlay-layer";
import { Tooltip } from "./tooltip";
import { useMenuButton } from "./use-menu-button";

/**
 * Two labels begin with "A", so that typing a letter can be seen to move from one match to the
 * next.
 */
const ITEMS = ["Apple", "Avocado", "Banana"].map((label) => ({ key: label, label }));

/** A button that opens a menu, as screens have them. */
function MenuButton({ name, items = ITEMS }: { name: string; items?: { key: string; label: string }[] }) {
  const { button, menu } = useMenuButton();
  return (
    <>
      <button type="button" {...button}>
        {name}
      </button>
      {menu && <Menu label={`${name} menu`} items={items} {...menu} />}
    </>
  );
}

/**
 * The text outlives the textarea, so a dialog that is opened again starts with the note filled in.
 */
function KeptNote() {
  const [text, write] = useKeptText("note");
  return <textarea aria-label="Note" value={text} onChange={({ target }) => write(target.value)} />;
}

/**
 * Only `onClose` unmounts the dialog, so it vanishes in a test just when the layer has asked to be
 * closed.
 */
function Settings({ children }: { children: React.ReactNode }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Settings
      </button>
      {open && (
        <OverlayLayer kind="modal" label="Settings" onClose={() => setOpen(false)}>
          {children}
        </OverlayLayer>
      )}
    </>
  );
}

/**
 * `hidden: true` also matches elements outside the accessibility tree, so the lookup does not
 * depend on what an open layer does to the page behind it.
 */
const button = (name: string) => screen.getByRole("button", { name, hidden: true });

describe("layers", () => {
  it("closes only the menu above a dialog, then the dialog, and returns the focus each time", async () => {
    const user = userEvent.setup();
    render(
      <Settings>
        <MenuButton name="Font" />
      </Settings>,
    );
    await user.click(button("Settings"));
    expect(document.activeElement).toBe(button("Font"));
    await user.click(button("Font"));
    expect(document.activeElement?.textContent).toBe("Apple");

    // An Escape during a composition belongs to the input method, so the menu has to ignore it.
    fireEvent.keyDown(document.activeElement ?? document.body, { key: "Escape", isComposing: true });
    expect(screen.queryByRole("menu")).not.toBeNull();

    // The menu was opened last and answers first; the dialog beneath it needs an Escape of its
    // own.
    await user.keyboard("{Escape}");
    expect(screen.queryByRole("menu")).toBeNull();
    expect(screen.queryByRole("dialog")).not.toBeNull();
    expect(document.activeElement).toBe(button("Font"));

    await user.keyboard("{Escape}");
    expect(screen.queryByRole("dialog")).toBeNull();
    expect(document.activeElement).toBe(button("Settings"));
  });

  it("gives the focus back when the window loses it, and leaves it where somebody put it", async () => {
    render(
      <>
        <MenuButton name="Font" />
        <input aria-label="Search" />
      </>,
    );
    await userEvent.click(button("Font"));
    fireEvent.blur(window);
    expect(screen.queryByRole("menu")).toBeNull();
    expect(document.activeElement).toBe(button("Font"));

    await userEvent.click(button("Font"));
    // The focus leaves the menu before the window loses it, so giving it back to the button now
    // would take it from where the user put it.
    screen.getByLabelText("Search").focus();
    fireEvent.blur(window);
    expect(screen.queryByRole("menu")).toBeNull();
    expect(document.activeElement).toBe(screen.getByLabelText("Search"));
  });

  // The same steps run with a real `form` and with `DialogLine`, which draws a plain div: the
  // protection must not depend on a form element.
  it.each([
    ["form", "form"],
    ["lines", DialogLine],
  ])("is not thrown away with what stands in its %s by a press beside it", async (_, Part) => {
    const fields = (
      <Part>
        <textarea aria-label="Note" />
        <SearchField label="Search" value="Growers" onChange={() => {}} />
      </Part>
    );
    render(<Settings>{fields}</Settings>);
    await userEvent.click(button("Settings"));
    // The dialog's parent is the area around it, where a press normally closes the layer.
    const beside = screen.getByRole("dialog").parentElement as HTMLElement;
    // The search field keeps its value "Growers" throughout, as its `onChange` does nothing. The
    // dialog still closes once the note is empty, so a search text alone does not hold it open.
    await userEvent.type(screen.getByLabelText("Search"), "s");
    await userEvent.type(screen.getByLabelText("Note"), "Long");
    fireEvent.mouseDown(beside);
    expect(screen.queryByRole("dialog")).not.toBeNull();
    await userEvent.clear(screen.getByLabelText("Note"));
    await userEvent.click(beside);
    expect(screen.queryByRole("dialog")).toBeNull();
    // What stands behind the dialog was out of reach, so the keyboard goes on there.
    expect(document.activeElement).toBe(button("Settings"));
  });

  it("is not thrown away with a text that was kept from before", async () => {
    const note = (
      <DialogLine>
        <KeptNote />
      </DialogLine>
    );
    render(<Settings>{note}</Settings>);
    await userEvent.click(button("Settings"));
    await userEvent.type(screen.getByLabelText("Note"), "Long");
    // Escape closes the dialog even with text in it; only the press beside it is held back.
    await userEvent.keyboard("{Escape}");
    await userEvent.click(button("Settings"));
    // Nothing has been typed since the dialog was opened again, yet the kept "Long" counts as
    // something to lose.
    fireEvent.mouseDown(screen.getByRole("dialog").parentElement as HTMLElement);
    expect(screen.queryByRole("dialog")).not.toBeNull();
  });

  it("stays open after a double click on what opens it, and closes with a press beside it", () => {
    render(<Settings>Font</Settings>);
    fireEvent.click(button("Settings"));
    const beside = screen.getByRole("dialog").parentElement as HTMLElement;
    // `detail` carries the click count. A 2 is the second half of the double click that opened the
    // dialog and is ignored, while a 1 is a press of its own and closes it.
    fireEvent.mouseDown(beside, { detail: 2 });
    expect(screen.queryByRole("dialog")).not.toBeNull();
    fireEvent.mouseDown(beside, { detail: 1 });
    expect(screen.queryByRole("dialog")).toBeNull();
  });

  it("takes neither the rest of a double click nor a held key for the answer to a question", () => {
    const onConfirm = vi.fn();
    render(<ConfirmDialog open title="Delete the station?" onConfirm={onConfirm} onCancel={() => {}} />);
    fireEvent.click(button("Confirm"), { detail: 2 });
    // `fireEvent` returns false when a handler prevented the default. A held Enter is therefore
    // stopped before the browser can turn it into a click, while the fresh Enter below goes
    // through.
    expect(fireEvent.keyDown(button("Confirm"), { key: "Enter", repeat: true })).toBe(false);
    expect(onConfirm).not.toHaveBeenCalled();
    expect(fireEvent.keyDown(button("Confirm"), { key: "Enter" })).toBe(true);
    // A key event sent by `fireEvent` does not press the button here, so the click that would
    // follow is sent by hand.
    fireEvent.click(button("Confirm"), { detail: 1 });
    expect(onConfirm).toHaveBeenCalledTimes(1);
  });

  it("returns the focus past a dialog that has made way for another", async () => {
    const user = userEvent.setup();
    const page = (task: React.ReactNode) => (
      <>
        <button type="button">Task</button>
        {task}
      </>
    );
    const { rerender } = render(page(null));
    button("Task").focus();
    const show = (name: string, content: React.ReactNode) =>
      rerender(
        page(
          <OverlayLayer key={name} kind="modal" label={name} onClose={() => rerender(page(null))}>
            {content}
          </OverlayLayer>,
        ),
      );
    show("Opening", "Opening…");
    show("Task 7", <button type="button">Reply</button>);
    expect(document.activeElement).toBe(button("Reply"));
    await user.keyboard("{Escape}");
    // The focus has to go back past "Opening", which is gone, to the button that had it before
    // either dialog.
    expect(document.activeElement).toBe(button("Task"));
  });

  it("lets a second menu take the place of the first", async () => {
    const user = userEvent.setup();
    render(
      <>
        <MenuButton name="One" />
        <MenuButton name="Two" />
      </>,
    );
    await user.click(button("One"));
    // `fireEvent` sends the click alone, without the pointer events before it, so the first menu
    // has to close because the second opens.
    fireEvent.click(button("Two"));
    expect(screen.getAllByRole("menu").map((menu) => menu.getAttribute("aria-label"))).toEqual(["Two menu"]);
    // `pushEscapeLayer` dismisses a replaced menu with `restoreFocus` false, or the first button
    // could pull the focus out of the new menu.
    expect(document.activeElement?.textContent).toBe("Apple");
  });

  it("makes the page inert behind a modal layer, and lifts only what it marked", async () => {
    const user = userEvent.setup();
    // This element is inert before any layer opens and must still be so afterwards, which shows
    // that closing lifts only the layer's own marks.
    const hidden = document.createElement("aside");
    hidden.setAttribute("inert", "");
    document.body.append(hidden);
    const { container } = render(
      <Settings>
        <button type="button">First</button>
        <button type="button">Last</button>
      </Settings>,
    );
    await user.click(button("Settings"));
    expect(container.hasAttribute("inert")).toBe(true);
    // The dialog must not stand inside the part that was made inert, or it could not be used
    // either.
    expect(screen.getByRole("dialog").closest("[inert]")).toBeNull();
    await user.tab({ shift: true });
    expect(document.activeElement).toBe(button("Last"));
    await user.tab();
    expect(document.activeElement).toBe(button("First"));
    await user.keyboard("{Escape}");
    expect([container.hasAttribute("inert"), hidden.hasAttribute("inert")]).toEqual([false, true]);
    // It was appended by hand, so the clean-up of `render` would leave it in the page for later
    // tests.
    hidden.remove();
  });

  it("keeps Tab in a popover, which stands at the page's end", async () => {
    const user = userEvent.setup();
    render(
      <OverlayLayer kind="popover" onClose={() => undefined}>
        <button type="button">First</button>
        <button type="button">Last</button>
      </OverlayLayer>,
    );
    // Nothing follows the last button in the page, so without wrapping Tab would leave the
    // popover.
    button("Last").focus();
    await user.tab();
    expect(document.activeElement).toBe(button("First"));
    await user.tab({ shift: true });
    expect(document.activeElement).toBe(button("Last"));
  });

  it.each([
    { what: "a button in the dialog", drop: () => undefined },
    { what: "nothing, as its button was switched off", drop: () => button("Save").blur() },
  ])("returns the focus when the screen takes a dialog away, from $what", ({ drop }) => {
    const page = (open: boolean) => (
      <>
        <button type="button">Edit</button>
        {open && (
          <OverlayLayer kind="modal" label="Editor" onClose={() => undefined}>
            <button type="button">Save</button>
          </OverlayLayer>
        )}
      </>
    );
    const { rerender } = render(page(false));
    button("Edit").focus();
    rerender(page(true));
    expect(document.activeElement).toBe(button("Save"));
    drop();
    // The layer is removed without being dismissed, and its `onClose` does nothing, so the return
    // of the focus has to come with unmounting.
    rerender(page(false));
    expect(document.activeElement).toBe(button("Edit"));
  });

  it("leaves the keyboard in the message box when what opened a dialog is gone", () => {
    const page = (open: boolean) => (
      <main>
        {open ? (
          <OverlayLayer kind="modal" label="Delete message" onClose={() => undefined}>
            <button type="button">Delete</button>
          </OverlayLayer>
        ) : (
          <button type="button">Message</button>
        )}
        <div className="composer">
          <textarea />
        </div>
      </main>
    );
    const { rerender } = render(page(false));
    button("Message").focus();
    rerender(page(true));
    // The "Message" button that comes back is a new element. The one that had the focus is no
    // longer connected, so `focusAgain` turns to the message box in `main`.
    rerender(page(false));
    expect(document.activeElement).toBe(screen.getByRole("textbox"));
  });

  it("gives Escape to a question in front of a dialog", async () => {
    const user = userEvent.setup();
    render(
      <Settings>
        <button type="button">Close</button>
      </Settings>,
    );
    await user.click(button("Settings"));
    const answer = askConfirm({ title: "Discard?" });
    // `askConfirm` draws into a React root of its own, outside the tree given to `render`, so the
    // test waits for the question to appear.
    await screen.findByRole("dialog", { name: "Discard?" });
    await waitFor(() => expect(document.activeElement?.textContent).toBe("Confirm"));
    await user.keyboard("{Escape}");
    expect(await answer).toBe(false);
    expect(screen.queryByRole("dialog", { name: "Settings" })).not.toBeNull();
    // The focus was on "Close" when the question opened, so it returns there and not to the button
    // that opened the settings.
    expect(document.activeElement).toBe(button("Close"));
  });

  it("takes a question away with the session of who was asked", async () => {
    const answer = askText({ title: "Rename Salaries" });
    await screen.findByRole("dialog", { name: "Rename Salaries" });
    // Clearing the session runs the callback that `ask` registered, which answers with the
    // declined value, null for a text. `act` lets React finish the removal before the checks.
    act(clearUserAuth);
    expect(await answer).toBeNull();
    expect(screen.queryByRole("dialog")).toBeNull();
  });
});

describe("menu", () => {
  it("closes by the button that opened it", async () => {
    const user = userEvent.setup();
    render(<MenuButton name="Fruit" />);
    await user.click(button("Fruit"));
    expect(button("Fruit").getAttribute("aria-expanded")).toBe("true");
    // A full click starts with a press outside the menu. If that press closed the menu and the
    // click then toggled it, the menu would be open again.
    await user.click(button("Fruit"));
    expect(screen.queryByRole("menu")).toBeNull();
  });

  it("finds items by typing, and starts anew after a pause", async () => {
    const user = userEvent.setup();
    // The clock is set by hand, so the pauses between keys are exact and the test need not wait
    // for them.
    const now = vi.spyOn(Date, "now").mockReturnValue(0);
    render(<MenuButton name="Fruit" />);
    await user.click(button("Fruit"));
    const typed = async (keys: string, at: number) => {
      now.mockReturnValue(at);
      await user.keyboard(keys);
      return document.activeElement?.textContent;
    };
    // The open menu starts on "Apple", so the letter moves on to the next match.
    expect(await typed("a", 0)).toBe("Avocado");
    // From "Avocado" the search runs past the end and comes round to "Apple".
    expect(await typed("a", 600)).toBe("Apple");
    // Both letters come at the same moment and form one prefix. Taken singly, "b" would find
    // "Banana" and "a" would then leave it for "Apple".
    expect(await typed("ba", 2000)).toBe("Banana");
    // This finds something only because "ba" has been forgotten by 4000; "baav" would match no
    // item.
    expect(await typed("av", 4000)).toBe("Avocado");
    now.mockRestore();
  });

  it("highlights nothing where all is disabled, and still closes", async () => {
    const user = userEvent.setup();
    render(<MenuButton name="Fruit" items={ITEMS.map((item) => ({ ...item, disabled: true }))} />);
    await user.click(button("Fruit"));
    await user.keyboard("{ArrowDown}{Enter}");
    // With no item highlighted, Enter has nothing to choose and the menu stays open until Tab.
    expect(document.querySelector("[data-hi]")).toBeNull();
    await user.keyboard("{Tab}");
    expect(screen.queryByRole("menu")).toBeNull();
    expect(document.activeElement).toBe(button("Fruit"));
  });
});

describe("focus trap", () => {
  it("keeps the focus, lets a menu above it have it, and gives it back", async () => {
    const user = userEvent.setup();
    const page = (open: boolean) => (
      <>
        <button type="button">Outside</button>
        {open && (
          <FocusTrapDialog role="dialog" aria-label="Form">
            <MenuButton name="Type" />
            <input aria-label="Name" />
          </FocusTrapDialog>
        )}
      </>
    );
    const { rerender } = render(page(false));
    button("Outside").focus();
    rerender(page(true));
    // The trap takes the focus in a microtask after mounting, so this has to be waited for.
    await waitFor(() => expect(document.activeElement).toBe(button("Type")));
    // Focusing an element outside fires `focusin`, and the trap answers in the same call, so no
    // wait is needed.
    button("Outside").focus();
    expect(document.activeElement).toBe(button("Type"));
    await user.click(button("Type"));
    // The menu is now the front layer, so the trap's `onFocusIn` leaves the focus alone.
    expect(document.activeElement?.textContent).toBe("Apple");
    await user.keyboard("{Escape}");
    expect(document.activeElement).toBe(button("Type"));
    // "Type" is the first stop in the trap, so going back wraps to the last, the "Name" field.
    await user.tab({ shift: true });
    expect(document.activeElement).toBe(screen.getByLabelText("Name"));
    rerender(page(false));
    expect(document.activeElement).toBe(button("Outside"));
  });
});

describe("questions", () => {
  it("confirms by Enter right after opening", async () => {
    const user = userEvent.setup();
    const confirmed = vi.fn();
    render(<ConfirmDialog open title="Leave #orders?" onConfirm={confirmed} onCancel={() => {}} />);
    // `isUnasked` is not set, so the confirm button is the initial focus and Enter answers at
    // once.
    await waitFor(() => expect(document.activeElement).toBe(button("Confirm")));
    await user.keyboard("{Enter}");
    expect(confirmed).toHaveBeenCalledOnce();
    // Without a message no empty paragraph may be left in the dialog.
    expect(document.querySelector(".confirm p")).toBeNull();
  });

  it.each([
    { keys: "{Enter}", answer: "frost" },
    { keys: "{Escape}", answer: null },
  ])("answers a text question with $answer after $keys", async ({ keys, answer }) => {
    const user = userEvent.setup();
    const asked = askText("New name");
    // A plain string becomes the title, which also names the field through its `aria-label`.
    const field = await screen.findByRole("textbox", { name: "New name" });
    await waitFor(() => expect(document.activeElement).toBe(field));
    // Enter submits the form with what was typed; Escape gives null even though "frost" is already
    // in the field.
    await user.keyboard(`frost${keys}`);
    expect(await asked).toBe(answer);
    expect(screen.queryByRole("dialog")).toBeNull();
  });
});

describe("tooltip", () => {
  it("shows one at a time, after the delay, until Escape", async () => {
    const user = userEvent.setup();
    render(
      <>
        <Tooltip label="Pin to top" delay={10}>
          <button type="button">Pin</button>
        </Tooltip>
        <Tooltip label="Save for later" delay={10}>
          <button type="button">Save</button>
        </Tooltip>
      </>,
    );
    await user.hover(button("Pin"));
    const tooltip = await screen.findByRole("tooltip");
    expect(button("Pin").getAttribute("aria-describedby")).toBe(tooltip.id);
    await user.hover(button("Save"));
    // `getByRole` throws when it finds two matches, so this also proves that the first tooltip has
    // gone.
    await waitFor(() => expect(screen.getByRole("tooltip").textContent).toBe("Save for later"));
    // The pointer still rests on "Save", so it is the key that takes the tooltip away.
    await user.keyboard("{Escape}");
    expect(screen.queryByRole("tooltip")).toBeNull();
  });
});
