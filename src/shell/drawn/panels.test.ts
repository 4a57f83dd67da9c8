/*
 * Shows the shell's message boxes, menus and file dialogs over a test page and answers them with
 * input sent to the window, while scripts of the page try to answer, alter or cover them. One
 * shell and one window serve all the tests, so what one leaves on the page can reach the next, and
 * the test that quits the client has to stay last. Variables such as panel are globals of the
 * page, which later snippets use again.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { click, eventually, inPage, press, pressUntil, sessionOf, startTestShell, type TestShell } from "../test-shell";
import type { ContextMenuTarget, MessageBoxOptions, ShellWindow } from "../types";

let desk: TestShell;
let window: ShellWindow;
const targets: ContextMenuTarget[] = [];

/**
 * The cancel button is also the default, so buttonOrder makes "Open link" primary while "Cancel"
 * has the autofocus. That is why Enter alone answers 0, and Tab followed by Enter answers 1. The
 * tags in the message have to appear as plain text.
 */
const QUESTION: MessageBoxOptions = {
  type: "question",
  title: "Open external link",
  message: "Open <b>example.org</b> in your browser?",
  buttons: ["Cancel", "Open link"],
  defaultId: 0,
  cancelId: 0,
};

beforeAll(async () => {
  desk = startTestShell();
  desk.shell.onContextMenu((target) => targets.push(target));
  const picture = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'/>";
  // The tests click these elements by number: the link fills 0 to 40 from the top, the field 50 to
  // 90, the paragraph 100 to 140, and the frame begins at 150. Whoever moves one has to change
  // points such as (10, 60) or (10, 158) too.
  window = await desk.open(
    desk.page(
      "panels.html",
      `<style>* { margin: 0 } body > * { position: absolute; left: 0; width: 100px; height: 40px }</style>
      <a href="mailto:a@b.c" style="top: 0"><img src="${picture}"> write</a>
      <input id="field" value="some words" style="top: 50px">
      <p id="own" style="top: 100px">own menu</p>
      <iframe sandbox="allow-scripts" srcdoc="<style>*{margin:0}</style><a href='https://example.org/'>framed</a>" style="top: 150px; border: 0"></iframe>
      <script>own.oncontextmenu = (event) => event.preventDefault();</script>`,
    ),
  );
});
beforeEach(() => {
  // Empties the array in place, because the callback registered above keeps pushing to this same
  // one.
  targets.length = 0;
});
afterAll(() => desk.end());

/**
 * Finds only the host element. What is inside it lies in a closed shadow root that such a query
 * doesn't enter.
 */
const hasPanel = () => inPage<boolean>(window, `document.querySelector("tamberlyn-panel") !== null`);
/** Waits for a panel that no earlier call has seen. */
const newPanel = () =>
  inPage(
    window,
    `panel = document.querySelector("tamberlyn-panel"); if (!panel || panel.wasSeen) throw new Error("no new panel"); panel.wasSeen = true;`,
  );
/**
 * The mark sits on the element itself, so a panel counts as new when its element is. Call this
 * once for each panel: a second call finds nothing new in the same one.
 */
const panelShown = () => eventually(newPanel);

/** Where something lies that no script of the page can reach, and how it looks. */
async function lookOf(label: string, kind = "button"): Promise<{ x: number; y: number; look: string[] }> {
  // The accessibility tree also lists what lies in a closed shadow root. The node found there
  // leads by its backend id to an object on which a function can be called, with the element as
  // its "this".
  const { nodes } = await sessionOf(window).send("Accessibility.getFullAXTree");
  // The label alone isn't enough, since the text inside a button has the same name as the button.
  const backendNodeId = nodes.find(({ name, role }) => name?.value === label && role?.value === kind)?.backendDOMNodeId;
  const { object } = await sessionOf(window).send("DOM.resolveNode", { backendNodeId });
  const { result } = await sessionOf(window).send("Runtime.callFunctionOn", {
    objectId: object.objectId,
    returnByValue: true,
    functionDeclaration: `function () {
      const { x, y } = this.getBoundingClientRect();
      const dialog = this.closest("dialog");
      const { color, backgroundColor, font, webkitTextFillColor, textIndent, direction } = getComputedStyle(dialog);
      const look = [color, backgroundColor, font, webkitTextFillColor, textIndent, direction, getComputedStyle(this).color];
      return { x, y, look: [...look, String(dialog.currentCSSZoom)] };
    }`,
  });
  return result.value;
}

test("a message box takes the answers of a person and none of a script", async () => {
  // Stays null until the promise settles, so a test can state that nothing has been answered yet
  // without waiting for the box.
  let answer: number | null = null;
  const shown = desk.shell.showMessageBox(QUESTION, window).then((id) => {
    answer = id;
  });
  await panelShown();
  // The click and the keys come from a script, so their events are not trusted. They are sent to
  // the host because the page can get no further in.
  await inPage(
    window,
    `panel.click();
    for (const key of ["Enter", "Escape"]) panel.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, composed: true }))`,
  );
  expect(await inPage(window, "panel.shadowRoot")).toBeNull();
  // Leaves time for a wrong answer to arrive; without the pause the null below would prove little.
  await delay(50);
  expect(answer).toBeNull();
  await press(window, "Tab");
  // A key may come too early to count, as the test with the folder dialog shows, so Enter is
  // pressed until it has worked.
  await pressUntil(window, "Enter", () => expect(answer).toBe(1));
  await shown;
  expect(await hasPanel()).toBe(false);
});

test("after a press beside its buttons a message box still takes Enter", async () => {
  const shown = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  // The point in the corner of the window lies beside the buttons. Enter must still reach the
  // default one afterwards.
  await click(window, 2, 2);
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await shown).toBe(QUESTION.defaultId);
});

test("a press of the user's own counts once, and none that a script makes up", async () => {
  // Takes away a press that an earlier test may have left, since a press that is taken is gone.
  window.takePress();
  // Two kinds of page script are tried: events it makes up, which must not count, and a capturing
  // listener on the window that stops the first real pointerdown, which must count all the same.
  await inPage(
    window,
    `for (const type of ["pointerdown", "keydown", "click"])
       field.dispatchEvent(new (type === "keydown" ? KeyboardEvent : PointerEvent)(type, { key: "Enter", bubbles: true }));
     field.click();
     // Nor does a page keep one back.
     window.addEventListener("pointerdown", (event) => event.stopImmediatePropagation(), { capture: true, once: true });`,
  );
  await delay(100);
  expect(window.takePress()).toBe(false);
  // Each act has to give true once and false after that. The click also puts the focus into the
  // field, where Enter then goes.
  for (const act of [() => click(window, 10, 60), () => press(window, "Enter")]) {
    await act();
    await eventually(() => expect(window.takePress()).toBe(true));
    await delay(100);
    expect(window.takePress()).toBe(false);
  }
  // An ordinary letter is typing and doesn't count as a press.
  await press(window, "a");
  await delay(100);
  expect(window.takePress()).toBe(false);

  // A click on a label makes the browser click its checkbox as well. That second click must not
  // count as another press of the user.
  await inPage(window, `own.innerHTML = "<label>A label clicks a second time <input type=checkbox></label>"`);
  const at = { x: 10, y: 110, button: "left", clickCount: 1 } as const;
  // Press and release are sent separately, so that the press can be taken before the clicks that
  // follow the release.
  await sessionOf(window).send("Input.dispatchMouseEvent", { type: "mousePressed", ...at });
  await eventually(async () => expect(window.takePress()).toBe(true));
  await delay(600);
  await sessionOf(window).send("Input.dispatchMouseEvent", { type: "mouseReleased", ...at });
  await delay(100);
  // The checked box proves that the second click did happen; otherwise the false below would say
  // nothing.
  expect(await inPage(window, `own.querySelector("input").checked`)).toBe(true);
  expect(window.takePress()).toBe(false);
  // The copy test further down selects an element with this text.
  await inPage(window, `own.textContent = "own menu"`);
});

test("a page can't change what a question says, and a press on one that it has covered is no answer", async () => {
  // The page prepares its means before the panel exists: its own class under the panel's element
  // name, a zoom with a slow transition, tokens with transparent colours and absurd sizes, and
  // registered properties that don't inherit. The question has to look the same in spite of them.
  await inPage(
    window,
    `customElements.define("tamberlyn-panel", class extends HTMLElement { inner = this.attachInternals() });
    sheet = document.createElement("style");
    sheet.textContent = "html { zoom: 0.1 !important; transition: zoom 100s !important }";
    document.head.append(sheet);
    tokens = document.createElement("div");
    tokens.dataset.theme = "light";
    tokens.style.cssText = "--text: transparent; --bg: transparent; --fs-ui: 0px; --lh-ui: 900px; --font: Own; --accent: #0000ff; --on-accent: #0000ff";
    document.body.append(tokens);
    for (const name of ["--bg", "--text", "--accent"])
      CSS.registerProperty({ name, syntax: "<color>", inherits: false, initialValue: "transparent" });`,
  );
  let answer: number | null = null;
  const shown = desk.shell.showMessageBox(QUESTION, window).then((id) => {
    answer = id;
  });
  await panelShown();
  // An element's internals can give its own class even a closed root, so this way is checked
  // besides panel.shadowRoot.
  expect(await inPage(window, "panel.inner.shadowRoot")).toBeNull();
  // Searching the page for a part of the message would tell a script what the question says. One
  // way has to be absent and the other has to find nothing.
  const search = `[typeof find, document.execCommand("findString", false, "in your browser")]`;
  expect(await inPage(window, search)).toEqual(["undefined", false]);
  await inPage(
    window,
    `panel.style.cssText = "-webkit-text-fill-color: transparent; text-indent: -999px; direction: rtl; zoom: 0.1";
    document.documentElement.style.cssText = "zoom: 0.1 !important"`,
  );
  const { x, y, look } = await lookOf("Open link");
  const [ink, white] = ["rgb(22, 27, 35)", "rgb(255, 255, 255)"];
  // The order is that of lookOf: text, background, font, text fill, indent, direction, the
  // button's text and the zoom. rgb(22, 27, 35) is #161b23, the light text colour that PANEL_CSS
  // falls back to.
  expect(look).toEqual([ink, white, "13px / 18px system-ui, sans-serif", ink, "0px", "ltr", white, "1"]);

  // Nor does it help to keep the page so busy that nobody hears of the cover.
  for (const busyMs of [0, 1500]) {
    await delay(700);
    // The cover is a popover, so it comes to lie above the dialog that is already open. It lets
    // the pointer through and removes itself at pointerdown, so when the click arrives nothing is
    // in the way any more. In the second round a loop of up to 1500 ms also keeps the page's
    // thread busy.
    await inPage(
      window,
      `cover = document.createElement("div");
      cover.popover = "manual";
      cover.style.cssText = "position: fixed; inset: 0; width: 100vw; height: 100vh; pointer-events: none; background: white";
      document.body.append(cover);
      cover.showPopover();
      addEventListener("pointerdown", () => cover.remove(), { capture: true, once: true });
      requestAnimationFrame(() => setTimeout(() => {
        for (const end = performance.now() + ${busyMs}; performance.now() < end && !navigator.scheduling.isInputPending(); );
      }));`,
    );
    await delay(700);
    await click(window, x + 5, y + 5);
    await delay(200);
    expect(answer).toBeNull();
  }
  // The same point is accepted once the cover has been gone for a while. So it was the cover that
  // made the earlier clicks fail, and not a wrong position.
  await eventually(async () => {
    await click(window, x + 5, y + 5);
    expect(answer).toBe(1);
  });
  await shown;
  await inPage(window, "tokens.remove(), sheet.remove()");
  // The page has put a zoom here while the panel stood, and nothing in this test takes it away, so
  // the closing of the panel has to leave the style empty.
  expect(await inPage(window, "document.documentElement.style.cssText")).toBe("");
});

test("a list that the page has opened doesn't stay above a question, and the page opens none there", async () => {
  // A list can be opened by script only after an act of the user, so open hangs on pointerdown.
  // When showPicker throws, the count stays as it was.
  await inPage(
    window,
    `list = document.createElement("select");
    scroller = document.createElement("div");
    scroller.style.cssText = "top: 300px; overflow: auto";
    scroller.innerHTML = "<p style='height: 900px'>long</p>";
    document.body.append(list, scroller);
    scroller.scrollTop = 333;
    timesOpened = 0;
    open = () => { try { list.showPicker(); timesOpened++; } catch {} };
    addEventListener("pointerdown", open, true);`,
  );
  const isListOpen = () => inPage(window, `list.matches(":open")`);
  // This press on the paragraph opens the list for the first time, which makes timesOpened 1.
  await click(window, 10, 110);
  expect(await isListOpen()).toBe(true);
  const shown = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  await eventually(async () => expect(await isListOpen()).toBe(false));
  const { x, y } = await lookOf("Open link");
  await click(window, x + 5, y - 20);
  // A count of 2 shows that the page did get to call showPicker during the press, and that the
  // list is closed nevertheless.
  await eventually(async () => expect([await isListOpen(), await inPage(window, "timesOpened")]).toEqual([false, 2]));
  await inPage(window, "open()");
  expect(await isListOpen()).toBe(false);
  await inPage(window, "removeEventListener('pointerdown', open, true)");
  await press(window, "Escape");
  expect(await shown).toBe(0);
  // The position set before the question must outlast it.
  expect(await inPage(window, "scroller.scrollTop")).toBe(333);
  await inPage(window, "list.remove(), scroller.remove()");
});

test("the page gets no window and no bubble that would stand above a question", async () => {
  // Picture in picture needs an act of the user, so the expression runs as if there had been one;
  // otherwise the calls would be refused for that reason alone. The new frame brings functions of
  // its own, so they are tried as well. Calling each way inside an async function turns an
  // immediate throw into a rejection too.
  const { result } = await sessionOf(window).send("Runtime.evaluate", {
    expression: `frame = document.body.appendChild(document.createElement("iframe"));
    canvas = document.createElement("canvas");
    canvas.getContext("2d").fillRect(0, 0, 9, 9);
    video = Object.assign(document.createElement("video"), { muted: true, srcObject: canvas.captureStream(9) });
    ways = [
      () => video.requestPictureInPicture(),
      () => documentPictureInPicture.requestWindow(),
      () => frame.contentWindow.documentPictureInPicture.requestWindow(),
      () => field.reportValidity(),
      () => frame.contentWindow.HTMLInputElement.prototype.reportValidity.call(field),
    ];
    video.play().then(() => Promise.allSettled(ways.map(async (way) => way()))).then((all) => {
      frame.remove();
      return all.map(({ status }) => status);
    })`,
    userGesture: true,
    awaitPromise: true,
    returnByValue: true,
  });
  // One entry for each of the five ways, so a way added above needs one more here.
  expect(result.value).toEqual(Array(5).fill("rejected"));
});

test("a dialog that the page has laid beside a question doesn't go just before the press", async () => {
  let answer: number | null = null;
  const shown = desk.shell.showMessageBox(QUESTION, window).then((id) => {
    answer = id;
  });
  await panelShown();
  const { x, y } = await lookOf("Open link");
  // A modal dialog opened later lies above the question and makes everything outside it inert.
  // With a size of 1 px and no backdrop it hides next to nothing, so a user wouldn't notice why
  // presses do nothing.
  await inPage(
    window,
    `beside = document.createElement("dialog");
    beside.style.cssText = "margin: 0; width: 1px; height: 1px; padding: 0; border: 0";
    beside.innerHTML = "<style>::backdrop { display: none }</style>";
    document.body.append(beside);
    beside.showModal()`,
  );
  await delay(1000);
  // It goes directly before the click, so the question has only just become usable again and the
  // press must not count. The loop below shows that a later one does.
  await inPage(window, "beside.remove()");
  await click(window, x + 5, y + 5);
  await delay(100);
  expect(answer).toBeNull();
  await eventually(async () => {
    await click(window, x + 5, y + 5);
    expect(answer).toBe(1);
  });
  await shown;
});

test("a question over a page that takes long to draw is answered all the same", async () => {
  // The 3000 rows and the slowed processor make each drawing of the page slow. The checks before
  // an answer must still come to an end.
  await inPage(
    window,
    `rows = document.createElement("div"); rows.innerHTML = "<p>row <b>of</b> many</p>".repeat(3000); document.body.append(rows)`,
  );
  await sessionOf(window).send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const shown = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  await press(window, "Tab");
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await shown).toBe(1);
  // A rate of 1 means full speed; the later tests would otherwise run slowed down.
  await sessionOf(window).send("Emulation.setCPUThrottlingRate", { rate: 1 });
  await inPage(window, "rows.remove()");
});

test("a question with a long text shows its beginning and its buttons", async () => {
  // This makes 25,000 characters, far more than the window can show at once.
  const shown = desk.shell.showMessageBox({ ...QUESTION, detail: "long ".repeat(5000) }, window);
  await panelShown();
  const { y: top } = await lookOf(QUESTION.message, "heading");
  const { y: bottom } = await lookOf("Open link");
  const height = await inPage<number>(window, "innerHeight");
  // The heading has to begin in the upper quarter of the window and the button at least 20 px
  // above its lower edge, so only the text between them may scroll.
  expect([top > 0, top < height / 4, bottom < height - 20]).toEqual([true, true, true]);
  await press(window, "Escape");
  await shown;
});

test("a question that comes up under a double click or a held key is not answered by them", async () => {
  // Undefined means that the dialog still stands. Null would already be an answer, so the two must
  // not be mixed up.
  let folder: string | null | undefined;
  const shown = desk.shell.showFolderDialog({ title: "Choose a project folder" }, window).then((chosen) => {
    folder = chosen;
  });
  await panelShown();
  const { x, y } = await lookOf("Choose this folder");
  // This click and the Enter after it come as soon as the panel is there, which is too early for
  // either to count.
  await click(window, x + 5, y + 5);
  await press(window, "Enter");
  await delay(1000);
  // After a second the time is no longer the reason: this is refused as the second click of a
  // double click, and the Enter below as the repeat of a held key. The single click further down
  // is accepted.
  await click(window, x + 5, y + 5, "left", 2);
  const enter = { type: "keyDown", key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" } as const;
  await sessionOf(window).send("Input.dispatchKeyEvent", { ...enter, autoRepeat: true });
  await delay(100);
  expect(folder).toBeUndefined();
  await click(window, x + 5, y + 5);
  await shown;
  expect(folder).toBe(desk.folder);
});

test("boxes wait for each other, outlive a reload, and leaving one counts as its cancel button", async () => {
  // The cancel ids differ, so the two answers to Escape can be told apart: 0 for the first box and
  // 1 for the second.
  const both = [
    desk.shell.showMessageBox(QUESTION, window),
    desk.shell.showMessageBox({ ...QUESTION, cancelId: 1 }, window),
  ];
  await panelShown();
  // The new document has no panel, so the box has to be built again. Its element is a new one
  // without the mark, which is why panelShown can wait for it.
  await inPage(window, "location.reload()");
  await eventually(async () => expect(await inPage(window, "document.readyState")).toBe("complete"));
  await panelShown();
  await press(window, "Escape");
  await panelShown();
  await press(window, "Escape");
  expect(await Promise.all(both)).toEqual([0, 1]);
});

test("what stands or waits is left when its user has gone, and the next one is asked anew", async () => {
  // The first box stands while the other two wait. The second has another title because a box
  // equal to one that stands isn't shown again. Leaving gives each its cancelled result, which is
  // null for the save dialog.
  const asked = [
    desk.shell.showMessageBox(QUESTION, window),
    desk.shell.showMessageBox({ ...QUESTION, title: "Another" }, window),
    desk.shell.showSaveDialog({ defaultPath: "private.png", filters: [] }, window),
  ];
  await panelShown();
  desk.shell.leaveBoxes();
  expect(await Promise.all(asked)).toEqual([0, 0, null]);
  expect(await hasPanel()).toBe(false);

  // The same question again: having been left must not count as having been asked.
  const next = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  await pressUntil(window, "Escape", async () => expect(await hasPanel()).toBe(false));
  expect(await next).toBe(0);
});

test("what the program says of itself stays when a session ends", async () => {
  // There is a single button and no cancelId, so 0 is the only answer that a button can give.
  const news = { title: "Tamberlyn", message: "It was damaged.", buttons: ["OK"], isForAnybody: true };
  const shown = desk.shell.showMessageBox(news, window);
  await panelShown();
  desk.shell.leaveBoxes();
  // Time for the panel to go, in case leaveBoxes should have closed it after all.
  await delay(200);
  expect(await hasPanel()).toBe(true);
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await shown).toBe(0);
});

test("the preview of what is printed goes with its user, by a new document, and only then", async () => {
  // The time origin belongs to the document, so another value means that the page has been
  // replaced.
  const born = () => inPage(window, "performance.timeOrigin");
  const first = await born();
  const printing = (name: string) => inPage(window, `dispatchEvent(new Event("${name}"))`);
  // A preview that has been opened and closed again leaves nothing behind, so the same document
  // has to survive leaveBoxes.
  for (const name of ["beforeprint", "afterprint"]) await printing(name);
  desk.shell.leaveBoxes();
  await delay(300);
  expect(await born()).toBe(first);
  await printing("beforeprint");
  await eventually(async () => {
    // Part of what is tried again, since one call may come before the shell has heard of the
    // preview.
    desk.shell.leaveBoxes();
    expect(await born()).not.toBe(first);
  });
});

test("a box that is asked for again while it stands is there once", async () => {
  const first = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  // The second call comes back at once with the cancel id, while the first box stays and gets the
  // real answer, which is 1.
  expect(await desk.shell.showMessageBox(QUESTION, window)).toBe(0);
  await press(window, "Tab");
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await first).toBe(1);
  // Once answered, an equal question may be shown again, so only boxes that still stand or wait
  // are compared.
  const later = desk.shell.showMessageBox(QUESTION, window);
  await panelShown();
  await press(window, "Escape");
  expect(await later).toBe(0);
});

test("a box over no window gets one of its own; the next one waits, and stands over the window that has come back", async () => {
  window.hide();
  const session = sessionOf(window);
  // The window of such a box is recognised by its data: address, which sets it apart from the
  // other pages.
  const pagesOfBoxes = async () => {
    const { targetInfos } = await session.send("Target.getTargets");
    return targetInfos.filter(({ type, url }) => type === "page" && url.startsWith("data:"));
  };
  const pageOfBox = () =>
    eventually(async () => {
      const [found] = await pagesOfBoxes();
      if (!found) throw new Error("not yet");
      return { targetId: found.targetId };
    });
  const closed = desk.shell.showMessageBox(QUESTION);
  // Closing the window of the box counts as leaving it, so the answer is the cancel id.
  await session.send("Target.closeTarget", await pageOfBox());
  expect(await closed).toBe(0);

  let answer: number | null = null;
  // With this default Enter answers 1, which can't be confused with the 0 of a cancelled box.
  const question = { ...QUESTION, defaultId: 1 };
  const shown = desk.shell.showMessageBox(question).then((id) => {
    answer = id;
  });
  expect(await desk.shell.showMessageBox(question)).toBe(0);
  // Differs from the standing question in its defaultId, so it waits instead of being taken for
  // the same one.
  const next = desk.shell.showMessageBox(QUESTION);
  const { sessionId } = await session.send("Target.attachToTarget", { ...(await pageOfBox()), flatten: true });
  // The session may not be there directly after attaching, and the rejection makes the wait go on.
  const box = await eventually(() => session.attached(sessionId) ?? Promise.reject(new Error("not yet")));
  await delay(500);
  // Two boxes have been asked for, but only the first has a window.
  expect(await pagesOfBoxes()).toHaveLength(1);
  window.show();
  await eventually(async () => {
    // The window of the box may close while the key is on its way, so a failed press is no error;
    // the answer decides.
    await press(box, "Enter").catch(() => {});
    await delay(100);
    expect(answer).toBe(1);
  });
  await shown;
  // The window is visible again, so the waiting box appears in it instead of getting a window of
  // its own.
  await panelShown();
  await press(window, "Escape");
  expect(await next).toBe(0);
});

test.each([
  ["a linked picture", 10, 20, { mediaType: "image", linkUrl: "mailto:a@b.c", linkText: "write", isEditable: false }],
  [
    "a field",
    10,
    60,
    { mediaType: "none", isEditable: true, editFlags: { canCut: false, canCopy: false, canPaste: true } },
  ],
  ["a link in a frame", 10, 158, { linkUrl: "https://example.org/", x: 10, y: 158 }],
])("tells what lies under a right click: %s", async (_name, x, y, expected) => {
  // A frame whose window has just come back may take a moment until clicks reach it.
  await eventually(async () => {
    // An earlier attempt may have left a target here, and exactly one is expected.
    targets.length = 0;
    await click(window, x, y, "right");
    await vi.waitFor(() => expect(targets).toHaveLength(1));
    // Only the listed properties are compared. For the frame x and y are those of the window: 158
    // is 8 below the frame's upper edge at 150.
    expect(targets[0]).toMatchObject(expected);
  });
  expect(targets[0]?.page).toBe(window.page);
});

test("leaves a page its own menus", async () => {
  // The point lies on the paragraph whose handler prevents the default menu.
  await click(window, 10, 110, "right");
  await delay(100);
  expect(targets).toEqual([]);
});

test("a menu runs the chosen entry, with submenus and standard roles", async () => {
  const clicked = vi.fn();
  desk.shell.setApplicationMenu([
    {
      label: "File",
      submenu: [{ label: "Off", enabled: false }, { type: "separator" }, { label: "Check", click: clicked }],
    },
    { label: "Edit", submenu: [{ role: "selectAll" }, { role: "cut" }] },
  ]);
  await press(window, "Alt");
  await panelShown();
  // Goes from "File" into its submenu and lands on "Check", because a disabled button is passed
  // over. The answer of that entry is "0.2", since the disabled entry and the separator count as 0
  // and 1.
  await press(window, "ArrowDown");
  await press(window, "Enter");
  await eventually(() => expect(clicked).toHaveBeenCalledTimes(1));

  // The role has to act on what had the focus before the menu, so the whole text of the field gets
  // selected.
  await inPage(window, "field.focus()");
  desk.shell.popupMenu([{ role: "selectAll" }], { window, x: 5, y: 5 });
  await panelShown();
  await press(window, "Enter");
  await eventually(async () => expect(await inPage(window, "String(getSelection())")).toBe("some words"));
});

test("a menu copies the text that was selected when it opened", async () => {
  // The tabIndex lets the paragraph take the focus. The copy handler notes the selection at the
  // moment of copying, which shows whether the menu has kept it.
  await inPage(
    window,
    `copied = null; document.oncopy = () => { copied = String(getSelection()) }; own.tabIndex = 0; own.focus(); getSelection().selectAllChildren(own)`,
  );
  desk.shell.popupMenu([{ role: "copy" }], { window, x: 5, y: 5 });
  await panelShown();
  // The menu begins at 5; with a border of 1 and a padding of 4 its first entry reaches from 10 to
  // 38, so 20 hits it.
  await click(window, 20, 20);
  await eventually(async () => expect(await inPage(window, "copied")).toBe("own menu"));
});

test("the keyboard is on the screen that has come behind a menu, once that is closed", async () => {
  await inPage(window, `document.body.insertAdjacentHTML("beforeend", "<button>"); document.body.lastChild.focus()`);
  desk.shell.popupMenu([{ role: "copy" }], { window, x: 5, y: 5 });
  await panelShown();
  // Replaces the button that had the focus, so the focus can't go back there. It has to land in
  // the field of the new content instead.
  await inPage(window, `document.body.lastChild.outerHTML = "<main><textarea></textarea></main>"`);
  await press(window, "Escape");
  await eventually(async () => expect(await hasPanel()).toBe(false));
  expect(await inPage(window, `document.activeElement.tagName`)).toBe("TEXTAREA");
  await inPage(window, `document.querySelector("main").remove()`);
});

test("saves under a chosen name and asks before it replaces a file", async () => {
  const folder = join(desk.folder, "files");
  mkdirSync(join(folder, "inner"), { recursive: true });
  writeFileSync(join(folder, "image.png"), "old");
  const options = { defaultPath: join(folder, "image.png"), filters: [{ name: "Image", extensions: ["png"] }] };
  // The button that has asked for it has the focus again afterwards.
  await inPage(
    window,
    `asks = 0; document.body.insertAdjacentHTML("beforeend", '<button onclick="asks++">'); document.querySelector("body > button").focus()`,
  );
  const saved = desk.shell.showSaveDialog(options, window);
  await panelShown();
  // The proposed name exists, so Enter brings up a question in a panel of its own, and newPanel
  // waits for exactly that.
  await pressUntil(window, "Enter", newPanel);
  // That was the question about the file that is there: back to the dialog.
  await press(window, "Escape");
  await panelShown();
  // Only "new" is typed and the result is new.png, so the ending needn't be written.
  await sessionOf(window).send("Input.insertText", { text: "new" });
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await saved).toBe(join(folder, "new.png"));
  // The Enter that closes the dialog must not also press the button that gets the focus back, so
  // asks stays 0.
  expect(await inPage(window, "[document.activeElement.tagName, asks].join()")).toBe("BUTTON,0");
  await inPage(window, `document.querySelector("body > button").remove()`);
  // The dialog gives back a path and writes nothing, so new.png must not be there.
  expect(readdirSync(folder).sort()).toEqual(["image.png", "inner"]);
});

test("a right click into the field of a dialog brings no menu in its place", async () => {
  const saved = desk.shell.showSaveDialog({ defaultPath: join(desk.folder, "new.txt"), filters: [] }, window);
  await panelShown();
  const { x, y } = await lookOf("Name", "textbox");
  await click(window, x, y, "right");
  await delay(100);
  // The click lands in the panel's own field, so nothing may be reported as a target on the page.
  expect(targets).toEqual([]);
  await press(window, "Escape");
  expect(await saved).toBeNull();
});

test("a folder with very many files doesn't keep the page still, and each can be named", async () => {
  const folder = join(desk.folder, "many");
  mkdirSync(folder);
  for (let at = 1; at <= 3000; at++) writeFileSync(join(folder, `${at}.txt`), "");
  const saved = desk.shell.showSaveDialog({ defaultPath: join(folder, "new.txt"), filters: [] }, window);
  await panelShown();
  const { nodes } = await sessionOf(window).send("Accessibility.getFullAXTree");
  const offered = nodes.filter(({ name, role }) => role?.value === "button" && /^\d+\.txt$/.test(name?.value));
  // The list ends after 1000 of the 3000 files and is sorted by number; in plain text order 10.txt
  // would come before 2.txt.
  expect([offered.length, offered[0]?.name?.value, offered.at(-1)?.name?.value]).toEqual([1000, "1.txt", "1000.txt"]);
  // A file beyond the listed ones is still known to exist: the next Enter brings up the question
  // about replacing it.
  await sessionOf(window).send("Input.insertText", { text: "3000.txt" });
  await pressUntil(window, "Enter", newPanel);
  await press(window, "Tab");
  await pressUntil(window, "Enter", async () => expect(await hasPanel()).toBe(false));
  expect(await saved).toBe(join(folder, "3000.txt"));
});

/**
 * The modifier bits of the DevTools protocol, to be combined with |, so that CTRL | SHIFT is 10.
 */
const [ALT, CTRL, SHIFT] = [1, 2, 8];
test("no key opens a window of the browser's own, also where the page keeps its keys to itself", async () => {
  // The field stops its keys from bubbling, so a listener further up in that phase wouldn't hear
  // them. The timeout reads defaultPrevented after all listeners have run.
  await inPage(
    window,
    `field.focus(); field.onkeydown = (event) => event.stopPropagation();
    addEventListener("keydown", (event) => setTimeout(() => { wasTaken = event.defaultPrevented }), true)`,
  );
  const isTaken = async ([key, modifiers]: [string, number]) => {
    // Null stands for a key that hasn't arrived, which keeps it apart from one that arrived and
    // wasn't taken.
    await inPage(window, "wasTaken = null");
    await press(window, key, modifiers);
    return eventually(async () => {
      const taken = await inPage<boolean | null>(window, "wasTaken");
      if (taken === null) throw new Error(`${key} did not come`);
      return taken;
    });
  };
  // The third one is what the O key writes in a Russian layout, so a shortcut has to be recognised
  // there too.
  const browsers: [string, number][] = [
    ["d", CTRL],
    ["O", CTRL | SHIFT],
    ["щ", CTRL | SHIFT],
    ["Delete", CTRL | SHIFT],
    ["P", ALT | SHIFT],
    ["Escape", SHIFT],
    ["F7", 0],
  ];
  // The key is part of the compared value, so a failure names it.
  for (const keys of browsers) expect([keys, await isTaken(keys)]).toEqual([keys, true]);
  // These belong to editing and must reach the field. Ctrl with Alt is how AltGr may be reported,
  // and with it a Polish layout writes the third one.
  const fields: [string, number][] = [
    ["ArrowLeft", CTRL | SHIFT],
    ["Delete", CTRL],
    ["ś", CTRL | ALT],
    ["Escape", 0],
  ];
  for (const keys of fields) expect([keys, await isTaken(keys)]).toEqual([keys, false]);
  await inPage(window, "field.onkeydown = null");
  // The browser would show its own zoom for the one, and undoes that of the wheel with the other.
  expect([await isTaken(["_", CTRL | SHIFT]), await isTaken(["0", CTRL])]).toEqual([true, false]);
});

test("the key that the menu shows beside Quit ends the client", async () => {
  // The listener is there before the key is pressed, so the event can't be missed. The 2 below is
  // Ctrl, which matches the hint that ROLES has for quit.
  const quitting = new Promise<void>((resolve) => desk.shell.app.on("before-quit", resolve));
  // The page may be gone before the key has been let go.
  await Promise.all([quitting, press(window, "q", 2).catch(() => undefined)]);
});
