/*
 * Runs a real shell window with a tool's view laid over it, and checks what its user would see and
 * what the tool receives. Mouse and keys go in through the window's own browser session, so they
 * pass through the layer; results are read from inside the tool, from the window's pixels or from
 * the disk. Window, view and server are set up once and shared, so the tests lean on their order:
 * text typed in the first is copied in the second, and the last closes the view. Much arrives
 * asynchronously, so many checks are polled.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import {
  ANY_POLICY,
  click,
  eventually,
  inPage,
  press,
  pressUntil,
  sessionOf,
  startTestShell,
  type TestShell,
} from "../test-shell";
import type { ShellView, ShellWindow } from "../types";

/** A tool: a field over the whole page, a link that opens a window, and its colour tells what happened. */
const TOOL = `<!doctype html><title>Tool</title>
<style>body{margin:0;background:rgb(0,128,0)}input{position:absolute;left:0;top:50px;width:100%}</style>
<a id=out target=_blank href="https://elsewhere.example/x" style="position:absolute;left:0;top:0;width:100px;height:30px">x</a>
<input id=field><script>document.title = typeof qor + " " + document.cookie</script>`;

let test: TestShell;
let window: ShellWindow;
let view: ShellView;
let server: Server;
let base = "";
/**
 * The shared view's policy adds to this on each popup. A test that counts them needs it empty at
 * its start, so whoever fills it earlier has to drain it.
 */
const popups: string[] = [];
/**
 * Paths that reached the server, which lets a test prove that a page was not even asked for.
 */
const requested: (string | undefined)[] = [];

beforeAll(async () => {
  server = createServer((request, response) => {
    requested.push(request.url);
    response.setHeader("content-type", "text/html");
    // The body stays the same for a refusal, so the status alone tells the two apart.
    if (request.url === "/broken") response.statusCode = 503;
    response.end(TOOL);
  });
  // Port 0 lets the system pick a free one. It is known once the server listens, and the policy
  // and all tool addresses below are built on it.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  base = `http://127.0.0.1:${typeof address === "object" && address?.port}`;

  test = startTestShell();
  window = await test.open(test.page("page.html", `<body><input id=own autofocus><script>own.focus()</script>`));
  view = test.shell.createView({
    partition: "persist:tool:a",
    label: "Tool",
    policy: { ...ANY_POLICY, allowNavigation: ({ url }) => url.startsWith(base), onPopup: (url) => popups.push(url) },
  });
  // The view covers 100 to 500 across and 100 to 400 down, so a point in the tool is the window's
  // point less 100 each way. The link lies at 100 to 200 by 100 to 130 in the window, and the
  // field starts at 150 down.
  view.setBounds({ x: 100, y: 100, width: 400, height: 300 });
  view.attach(window);
}, 60_000);

afterAll(async () => {
  await test.end();
  server.close();
});

/** The colour of one point of the window, as its user sees it. */
async function colorAt(x: number, y: number): Promise<string> {
  const clip = { x, y, width: 1, height: 1, scale: 1 };
  // Taken of the window and not of the tool, so it shows the layer's canvas together with whatever
  // lies above or below it.
  const { data } = await sessionOf(window).send("Page.captureScreenshot", { format: "png", clip });
  return inPage(
    window,
    `(async () => {
      const picture = new Image();
      picture.src = "data:image/png;base64,${data}";
      await picture.decode();
      const paint = new OffscreenCanvas(1, 1).getContext("2d");
      paint.drawImage(picture, 0, 0);
      return [...paint.getImageData(0, 0, 1, 1).data.slice(0, 3)].map((part) => Math.round(part / 16)).join(" ");
    })()`,
  );
}

/**
 * The tool's picture comes as a JPEG, which may shift colours a little, so each part is divided by
 * 16 and rounded: 128 gives 8, as does anything from 120 to 135, and 255 gives 16.
 */
const GREEN = "0 8 0";

it("shows a page with cookies of its own and no bridge, and takes clicks, keys and pasted texts to it", async () => {
  const cookies = test.shell.cookies("persist:tool:a");
  // Set before the page loads, since the tool reads its cookies into its title while loading; it
  // must not be HTTP-only, or the script could not see it.
  await cookies.set({ url: base, name: "seen", value: "1", isHttpOnly: false, isSecure: false });
  await cookies.set({ url: base, name: "gone", value: "1", isHttpOnly: false, isSecure: false });
  await cookies.remove(base, "gone");
  expect(await cookies.get(base, "seen")).toBe("1");
  const statuses: number[] = [];
  view.on("navigated", ({ status }) => statuses.push(status));
  await view.page.loadUrl(`${base}/`);
  // The first word is the type of the bridge's global, which a view made without a bridge lacks.
  // The rest shows that one cookie arrived and the removed one did not.
  expect(await view.evaluate("document.title")).toBe("undefined seen=1");
  expect(statuses).toEqual([200]);
  await eventually(async () => expect(await colorAt(300, 300)).toBe(GREEN));

  // Lands at 50, 60 in the tool, inside its field, and gives the layer the keyboard for the key
  // that follows.
  await click(window, 150, 160);
  await press(window, "a");
  await eventually(async () => expect(await view.evaluate("field.value")).toBe("a"));
  // Comes without any key press, as from an input method, so it takes the layer's input event and
  // reaches the tool as a text.
  await sessionOf(window).send("Input.insertText", { text: "Việt" });
  await eventually(async () => expect(await view.evaluate("field.value")).toBe("aViệt"));
});

it("copies out of the tool and pastes into it", async () => {
  // Presses a letter with Control, which is modifier 2. The key code is that of the capital
  // letter, so "a" gives 65. `commands` names editing that the browser does along with the key.
  const edit = (key: string, commands: string[] = []) =>
    sessionOf(window).send("Input.dispatchKeyEvent", {
      ...{ type: "keyDown", key, code: `Key${key.toUpperCase()}`, modifiers: 2, commands },
      windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0),
    });
  await edit("a");
  await edit("c");
  await eventually(async () => expect(await inPage(window, "navigator.clipboard.readText()")).toBe("aViệt"));
  // Everything is still selected, so this replaces "aViệt" with "x"; the paste then adds the
  // copied text behind it.
  await press(window, "x");
  // The layer lets this key through to its own field, where the command raises the paste event
  // whose text is sent on.
  await edit("v", ["paste"]);
  await eventually(async () => expect(await view.evaluate("field.value")).toBe("xaViệt"));
});

it("is left and entered with F6, and the page's own shortcuts work in it", async () => {
  // Cancelling the event is what claims a shortcut: the layer repeats the key on the page's body
  // first and sends it to the tool if nobody cancelled. This handler stays for the tests after it.
  await inPage(window, `onkeydown = (event) => { if (event.ctrlKey) { event.preventDefault(); title = event.key; } }`);
  await inPage(window, "own.focus()");
  await press(window, "F6");
  // The layer's root is closed, so the page sees its host as focused and not the field within.
  expect(await inPage(window, "document.activeElement.localName")).toBe("tamberlyn-view");
  await press(window, "k", 2);
  await eventually(async () => expect(await inPage(window, "title")).toBe("k"));
  await press(window, "F6");
  expect(await inPage(window, "document.activeElement.id")).toBe("own");
  await inPage(
    window,
    "document.body.append(Object.assign(document.createElement('button'), { id: 'last' })), last.focus()",
  );
  // Entering with the mouse must also remember where the focus was, here the new button, so that
  // F6 leads back to it and not to the earlier field.
  await click(window, 300, 300);
  await press(window, "F6");
  expect(await inPage(window, "document.activeElement.id")).toBe("last");
});

it("lies below the page's menus, and goes and comes back without loading anything", async () => {
  await inPage(
    window,
    `document.body.insertAdjacentHTML("beforeend",
      "<div id=menu style='position:fixed;z-index:2;left:200px;top:200px;width:50px;height:50px;background:rgb(255,0,0)'>")`,
  );
  // The menu's z-index of 2 beats the layer's 1, so red shows inside the view's bounds.
  expect(await colorAt(220, 220)).toBe("16 0 0");
  await inPage(window, "menu.remove()");
  const loading = vi.fn();
  view.on("loading", loading);
  view.detach();
  await eventually(async () => expect(await colorAt(300, 300)).not.toBe(GREEN));
  view.attach(window);
  await eventually(async () => expect(await colorAt(300, 300)).toBe(GREEN));
  expect(loading).not.toHaveBeenCalled();
});

/** The shell's own layer is closed to the page, so the browser is asked. */
async function cursorOfView(): Promise<string> {
  // `pierce` goes into closed shadow roots too. The pattern passes over a cursor that is merely
  // reset to `initial`, as the host's own style may hold, and so finds the one set on the field.
  const { root } = await sessionOf(window).send("DOM.getDocument", { depth: -1, pierce: true });
  return /cursor: (?!initial)([^;]+);/.exec(JSON.stringify(root))?.[1] ?? "";
}

it("shows the pointer that the tool wants, and saves what it hands over", async () => {
  const moveTo = (x: number, y: number) =>
    sessionOf(window).send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y });
  // At 10, 10 in the tool lies its link, and at 10, 60 its field.
  await moveTo(110, 110);
  await eventually(async () => expect(await cursorOfView()).toBe("pointer"));
  await moveTo(110, 160);
  await eventually(async () => expect(await cursorOfView()).toBe("text"));
  const folder = join(test.folder, "Downloads");
  mkdirSync(folder, { recursive: true });
  // Holds the name that the tool will ask for. Taking "plan.txt" then fails because it exists, and
  // the next try is "plan (1).txt".
  writeFileSync(join(folder, "plan.txt"), "my own");
  await view.evaluate(`Object.assign(document.createElement("a"), { href: "data:,x", download: "plan.txt" }).click()`);
  const texts = () => readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), "utf8")]);
  // The free name is first taken with an empty file and the download moved over it, so the folder
  // passes through states that don't match yet.
  await eventually(() =>
    expect(texts().sort()).toEqual([
      ["plan (1).txt", "x"],
      ["plan.txt", "my own"],
    ]),
  );
});

it("does not fill its user's folder by itself", async () => {
  const folder = join(test.folder, "Downloads");
  const before = readdirSync(folder).length;
  await view.evaluate(`(async () => {
    for (let number = 0; number < 40; number++) {
      Object.assign(document.createElement("a"), { href: "data:,x", download: "many-" + number }).click();
      await new Promise((resolve) => setTimeout(resolve, 30));
    }
  })()`);
  // An upper limit would hold too early if it were polled, so late downloads get time to land
  // first.
  await delay(4000);
  // The tool tried 40, and the limit is 30 since its user last did something. The earlier download
  // may have used up one of these, so fewer is fine.
  expect(readdirSync(folder).length - before).toBeLessThanOrEqual(30);
});

it("lets its user hand it a file that they choose, and no other", async () => {
  writeFileSync(join(test.folder, "letter.txt"), "Dear grower");
  await view.evaluate(
    `document.body.insertAdjacentHTML("beforeend", "<input type=file id=file style='top:100px;height:50px'>")`,
  );
  const panel = () => inPage<boolean>(window, `document.querySelector("tamberlyn-panel") !== null`);
  const choose = async (name: string, key: string) => {
    // The file input is at 100 to 150 down in the tool, so this hits it at 40, 120.
    await click(window, 140, 220);
    await eventually(async () => expect(await panel()).toBe(true));
    await sessionOf(window).send("Input.insertText", { text: name });
    await pressUntil(window, key, async () => expect(await panel()).toBe(false));
  };
  // Dismissing comes first, while the input is still empty, so any file found there would have
  // come from the dismissal.
  await choose("", "Escape");
  expect(await view.evaluate("file.files.length")).toBe(0);
  await choose("letter.txt", "Enter");
  await eventually(async () => expect(await view.evaluate("file.files[0]?.name")).toBe("letter.txt"));
  // "Dear grower" has 11 bytes, so the content can be read and not just the name.
  expect(await view.evaluate("file.files[0].size")).toBe(11);
});

it("lets no page lay question after question over the window, or any from a tool that nobody sees", async () => {
  const asked: string[] = [];
  const onPopup = (url: string) => asked.push(url);
  const pushy = test.shell.createView({ partition: "pushy", label: "Pushy", policy: { ...ANY_POLICY, onPopup } });
  await pushy.page.loadUrl(`${base}/`);
  // Marks the panel that it finds, so the same one counts once and a later `true` means another
  // question.
  const isNew = () =>
    inPage<boolean>(
      window,
      `(() => {
        const panel = document.querySelector("tamberlyn-panel:not([name])");
        panel?.setAttribute("name", "seen");
        return panel !== null;
      })()`,
    );
  const pause = () => new Promise((resolve) => setTimeout(resolve, 1500));
  // The timer lets this call return before the loop blocks the page. Nobody pressed anything, so
  // the window it tries to open must not reach `onPopup`.
  await pushy.evaluate(`void setTimeout(() => { open("https://a.example/"); for (;;) alert("Pay first"); })`);
  await pause();
  expect(await isNew()).toBe(false);
  pushy.setBounds({ x: 100, y: 100, width: 400, height: 300 });
  pushy.attach(window);
  for (const _ of [1, 2, 3]) {
    await eventually(async () => expect(await isNew()).toBe(true));
    // Looks for the marked panel alone; a next question that is already up has no mark and doesn't
    // count as the old one.
    const isStill = `document.querySelector("tamberlyn-panel[name]") !== null`;
    await pressUntil(window, "Enter", async () => expect(await inPage(window, isStill)).toBe(false));
  }
  await pause();
  // After three answered questions the loop still runs, yet no fourth one comes up.
  expect([await isNew(), asked]).toEqual([false, []]);
  pushy.close();
  // The next click is for the tool below it.
  await eventually(async () =>
    expect(await inPage(window, `document.querySelectorAll("tamberlyn-view").length`)).toBe(1),
  );
});

it("goes on after its user pressed what opens a window, and finds that closed", async () => {
  const docs = `${base}/docs`;
  await view.evaluate(`addEventListener("click", () => { opened = window.open("${docs}"); }, { once: true })`);
  await click(window, 300, 300);
  await eventually(async () => expect(await view.evaluate("globalThis.opened?.closed")).toBe(true));
  // `splice(0)` also empties the list, as the next test counts from none. The address was handed
  // to the policy, but the server was not asked for it.
  expect([popups.splice(0), requested.includes("/docs")]).toEqual([[docs], false]);
});

it("opens no window, stays on its origin, and tells of refusals by a server and of none being there", async () => {
  const link = { x: 110, y: 110, clickCount: 1, button: "left" } as const;
  // A plain click, a middle click, one with Control and one with Shift. Each must add exactly one
  // popup, so after the round with index 2 there are three.
  for (const [before, how] of [{}, { button: "middle" } as const, { modifiers: 2 }, { modifiers: 8 }].entries()) {
    for (const type of ["mousePressed", "mouseReleased"] as const)
      await sessionOf(window).send("Input.dispatchMouseEvent", { type, ...link, ...how });
    await eventually(() => expect(popups).toEqual(Array(before + 1).fill("https://elsewhere.example/x")));
  }
  // Clicks that the page's script makes up itself. The four popups counted at the end show that
  // these nine added none.
  const byItself = `new MouseEvent("click", { ctrlKey: true, bubbles: true, cancelable: true })`;
  await view.evaluate(`for (let times = 0; times < 9; times++) out.dispatchEvent(${byItself})`);
  await view.evaluate(`location.href = "http://localhost:9/"`);
  const seen: unknown[] = [];
  view.on("navigated", ({ status }) => seen.push(status));
  view.on("failed", ({ code, description }) => seen.push([code, description]));
  await view.page.loadUrl(`${base}/broken`);
  await view.page.loadUrl("http://127.0.0.1:9/").catch(() => {});
  expect(seen[0]).toBe(503);
  await eventually(() => expect(seen).toHaveLength(2));
  expect(popups).toHaveLength(4);
});

it("gives a page of the client's own the bridge and the window's settings, above every tool", async () => {
  await inPage(window, "localStorage.setItem('size', 'large')");
  // Names `chat` before it is declared, which works because the handler runs when the page asks,
  // after the assignment below.
  test.shell.requests.handle("updater-state", ({ page }) => (page === chat.page ? "asked by the card" : "by another"));
  const chat = test.shell.createView({ partition: "own", label: "Chat", bridge: true, policy: ANY_POLICY });
  chat.setBounds({ x: 300, y: 200, width: 200, height: 200 });
  chat.attach(window);
  const body = `<style>body{background:rgb(0,0,255)}</style><script>
    start = localStorage.size;
    qor.onChannelEvent((event) => { heard = event; });
    addEventListener("storage", ({ newValue }) => { told = newValue; });</script>`;
  await chat.page.loadUrl(test.page("chat.html", body));
  expect(await chat.evaluate("start")).toBe("large");
  await chat.evaluate("void qor.updaterState().then((state) => { answer = state; })");
  await eventually(async () => expect(await chat.evaluate("answer")).toBe("asked by the card"));
  test.shell.everyPage.send("qor:channel-event", "to all");
  await eventually(async () => expect(await chat.evaluate("heard")).toBe("to all"));

  // The tool is laid over the window after it, and stays below.
  view.detach();
  // A newly attached view would come last and so on top, but the layer puts it before a card's
  // host. Both cover 400, 300, and the card's blue must win.
  view.attach(window);
  await eventually(async () => expect(await colorAt(400, 300)).toBe("0 0 16"));
  const inHand = () => inPage(window, "document.activeElement.className || document.activeElement.localName");
  await inPage(window, "own.focus()");
  const way = [];
  for (let count = 0; count < 3; count++) {
    await press(window, "F6");
    way.push(await inHand());
  }
  // F6 enters the topmost layer, which is the card, goes from there to the tool below, and then
  // back to the input where it began.
  expect(way).toEqual(["card", "tamberlyn-view", "input"]);

  chat.detach();
  // Changed while the card is off the window, so it has to learn of it when it is attached again.
  await inPage(window, "localStorage.setItem('size', 'small')");
  chat.attach(window);
  await eventually(async () => expect(await chat.evaluate("told")).toBe("small"));
  // Other colours are chosen while it is shown.
  await inPage(window, "localStorage.setItem('size', 'middling')");
  test.shell.theme.setSource("light");
  await eventually(async () => expect(await chat.evaluate("told")).toBe("middling"));
  chat.close();
});

it("puts a title with a cross above a page that a tool opened", async () => {
  const opened = test.shell.createView({
    partition: "persist:tool:a",
    label: "Opened",
    title: "a.example",
    policy: ANY_POLICY,
  });
  let isClosed = false;
  opened.on("closed", () => {
    isClosed = true;
  });
  opened.setBounds({ x: 100, y: 100, width: 400, height: 300 });
  opened.attach(window);
  await opened.page.loadUrl(`${base}/`);
  await eventually(async () => expect(await colorAt(150, 380)).toBe(GREEN));
  // The title bar is 32 high and the cross 32 wide at its right end, so it spans 468 to 500 by 100
  // to 132, with its middle here.
  await click(window, 484, 116);
  await eventually(() => expect(isClosed).toBe(true));
});

it("leaves nothing behind in a partition that was cleared", async () => {
  view.close();
  await test.shell.clearPartition("persist:tool:a");
  // The first test set this cookie, and the shared view had to be closed before its partition was
  // cleared.
  expect(await test.shell.cookies("persist:tool:a").get(base, "seen")).toBeNull();
});
