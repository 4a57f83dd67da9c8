import type { PageElement, PageEvent, PageWorld } from "../drawn/page-world";
import type { Rect } from "../types";
import type { ViewInput } from "./view-input";

export interface LayerLook {
  id: string;
  /** For those who hear the page. */
  label: string;
  backgroundColor: string;
  /** Shown above it, with a cross, when the tool itself opened it. */
  title: string | null;
  /** Lies above the tools, with round corners and a shadow. */
  isCard: boolean;
}

/** Kept in the shell's own script world, which the page cannot see. */
export interface ViewLayer {
  place(rect: Rect): void;
  draw(jpeg: string): Promise<void>;
  /** As the tool wants it where the pointer is. */
  point(cursor: string): void;
  /** Takes the keys; what had them before gets them back. */
  enter(before: PageElement | null): void;
  remove(): void;
}

/**
 * Lays a view over the page: a canvas with the tool's picture, and on it a field that takes what a person does there. It
 * lies above the page's content and below its menus, dialogs and toasts. It runs in the page as text, so it may use
 * nothing from outside itself.
 */
export function openLayer(page: PageWorld, look: LayerLook): void {
  const { document } = page;
  page.tamberlynViews ??= {};
  page.tamberlynViews[look.id]?.remove();
  // As with panels, the page can't define it and so get at its root.
  const host = document.implementation.createHTMLDocument("").createElement("tamberlyn-view");
  host.style.cssText = "all: initial; position: fixed; z-index: 1; overflow: hidden;";
  host.style.setProperty("background", look.backgroundColor);
  if (look.isCard) {
    host.className = "card";
    host.style.setProperty("border-radius", "var(--radius, 8px)");
    host.style.setProperty("box-shadow", "0 0 0 1px rgb(128 128 128 / 35%), 0 16px 40px rgb(0 0 0 / 40%)");
  }
  const root = host.attachShadow({ mode: "closed", delegatesFocus: true });
  const card = look.isCard ? null : document.documentElement.querySelector(`${host.tagName}.card`);
  if (card) card.before(host);
  else document.documentElement.append(host);
  const sheet = new page.CSSStyleSheet();
  sheet.replaceSync(`
    :host { display: flex !important; flex-direction: column !important; }
    header { display: flex; align-items: center; justify-content: space-between; height: 32px; padding-left: 12px;
      font: 400 13px/18px var(--font, system-ui, sans-serif); color: var(--text, #e4e6ea); background: var(--raised, #161b23); }
    header[hidden] { display: none; }
    button { width: 32px; height: 32px; border: 0; font: inherit; color: inherit; background: none; }
    main { position: relative; flex: 1; min-height: 0; }
    canvas, textarea { position: absolute; inset: 0; width: 100%; height: 100%; }
    textarea { box-sizing: border-box; padding: 0; border: 0; resize: none; overflow: hidden; cursor: default;
      color: transparent; caret-color: transparent; background: none; outline: none; }
    textarea::selection { background: none; }
    textarea.keys:focus, button:focus-visible { outline: 2px solid var(--accent, #3f6bf0); outline-offset: -2px; }`);
  root.adoptedStyleSheets = [sheet];
  root.innerHTML =
    '<header><span></span><button aria-label="Close">✕</button></header><main><canvas aria-hidden="true"></canvas><textarea spellcheck="false" autocomplete="off"></textarea></main>';
  const canvas = root.querySelector("canvas");
  const field = root.querySelector("textarea");
  const header = root.querySelector("header");
  const title = root.querySelector("span");
  const cross = root.querySelector("button");
  if (!canvas || !field || !header || !title || !cross) return;
  if (look.title === null) header.remove();
  else title.textContent = look.title;
  field.setAttribute("aria-label", `${look.label}. F6 goes back to the page.`);

  const send = (input: ViewInput) => page.tellShell?.(JSON.stringify(["view", look.id, input]));
  const modifiersOf = (event: PageEvent) =>
    (event.altKey ? 1 : 0) + (event.ctrlKey ? 2 : 0) + (event.metaKey ? 4 : 0) + (event.shiftKey ? 8 : 0);
  const pointOf = (event: PageEvent) => ({
    x: event.offsetX,
    y: event.offsetY,
    modifiers: modifiersOf(event),
    buttons: event.buttons,
  });
  const on = (type: string, listener: (event: PageEvent) => void) =>
    field.addEventListener(type, (event) => {
      if (event.isTrusted) listener(event);
    });
  const clear = () => {
    field.value = "";
  };

  cross.addEventListener("click", (event) => event.isTrusted && send(["close"]));
  let isPointed = false;
  on("pointerdown", (event) => {
    isPointed = true;
    field.setPointerCapture(event.pointerId);
  });
  on("mousedown", (event) => {
    event.preventDefault();
    field.focus({ preventScroll: true });
    send(["mouse", "mousePressed", pointOf(event), event.detail, event.button]);
  });
  on("mouseup", (event) => send(["mouse", "mouseReleased", pointOf(event), event.detail, event.button]));
  on("mousemove", (event) => {
    const held = event.buttons & 1 ? 0 : event.buttons & 4 ? 1 : 2;
    send(["mouse", "mouseMoved", pointOf(event), 0, held]);
  });
  on("wheel", (event) => {
    event.preventDefault();
    send(["wheel", pointOf(event), event.deltaX, event.deltaY]);
  });
  // The tool has menus of its own.
  on("contextmenu", (event) => event.preventDefault());

  let before: PageElement | null = null;
  const leave = () => {
    if (before?.isConnected) before.focus({ preventScroll: true, focusVisible: true });
    else field.blur();
  };
  const enter = (from: PageElement | null) => {
    before = from;
    field.focus({ preventScroll: true });
  };
  on("focus", ({ relatedTarget: last }) => {
    // Entered with Tab or the mouse, it is left to where its user was as well.
    if (last && last.tagName !== host.tagName) before = last;
    field.className = isPointed ? "" : "keys";
    isPointed = false;
  });
  const comeOrGo = (event: PageEvent) => {
    const isInside = root.activeElement === field;
    // Of several, the one on top.
    const isNext = !isInside && [...document.documentElement.querySelectorAll(host.tagName)].at(-1) === host;
    const isElsewhere = !isInside && document.activeElement?.tagName === host.tagName;
    if (event.key !== "F6" || !event.isTrusted || isElsewhere || !(isInside || isNext)) return;
    event.stopImmediatePropagation();
    if (!isInside) return enter(document.activeElement);
    // From a card the way leads on to the tool below it.
    const below = look.isCard && Object.values(page.tamberlynViews ?? {}).findLast((view) => view !== layer);
    if (below) below.enter(before);
    else leave();
  };
  page.addEventListener("keydown", comeOrGo);

  const keysOf = (event: PageEvent) => ({
    key: event.key,
    code: event.code,
    keyCode: event.keyCode,
    modifiers: modifiersOf(event),
    isRepeat: event.repeat,
  });
  on("keydown", (event) => {
    const hasCommand = event.ctrlKey || event.metaKey;
    const isComposed = event.isComposing || ["Process", "Dead", "Unidentified"].includes(event.key);
    // Pasting comes as an event of its own; quitting and zooming belong to the window.
    if (event.key === "F6" || (hasCommand && /^[-+=0q]$/i.test(event.key))) return;
    event.stopPropagation();
    if (isComposed || (hasCommand && event.key.toLowerCase() === "v")) return;
    event.preventDefault();
    if (hasCommand || event.altKey) {
      // The client's own shortcuts, such as its search, work here too; the tool gets the others.
      const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event;
      const how = { bubbles: true, cancelable: true };
      const asked = new page.KeyboardEvent("keydown", { key, code, ctrlKey, metaKey, shiftKey, altKey, ...how });
      if (!document.body.dispatchEvent(asked)) return;
    }
    send(["key", "keyDown", keysOf(event)]);
  });
  on("keyup", (event) => {
    if (event.key === "F6") return;
    event.stopPropagation();
    send(["key", "keyUp", keysOf(event)]);
  });
  on("paste", (event) => {
    event.preventDefault();
    send(["text", event.clipboardData?.getData("text/plain") ?? ""]);
  });
  on("compositionend", (event) => {
    send(["text", event.data ?? ""]);
    clear();
  });
  on("input", (event) => {
    if (event.isComposing) return;
    if (event.data && field.value) send(["text", event.data]);
    clear();
  });

  const context = canvas.getContext("2d");
  let drawn = 0;
  const layer: ViewLayer = {
    enter,
    place({ x, y, width, height }) {
      for (const [name, size] of Object.entries({ left: x, top: y, width, height }))
        host.style.setProperty(name, `${size}px`);
    },
    async draw(jpeg) {
      drawn += 1;
      const turn = drawn;
      const bytes = Uint8Array.from(atob(jpeg), (letter) => letter.charCodeAt(0));
      const picture = await page.createImageBitmap(new Blob([bytes], { type: "image/jpeg" }));
      if (turn !== drawn) return;
      canvas.width = picture.width;
      canvas.height = picture.height;
      context.drawImage(picture, 0, 0);
    },
    point(cursor) {
      field.style.setProperty("cursor", cursor);
    },
    remove() {
      if (root.activeElement) leave();
      page.removeEventListener("keydown", comeOrGo);
      host.remove();
      if (page.tamberlynViews) delete page.tamberlynViews[look.id];
    },
  };
  page.tamberlynViews[look.id] = layer;
}

/** Gives how many points the screen has for one of the page's. */
export function placeLayer(page: PageWorld, id: string, rect: Rect): number {
  page.tamberlynViews?.[id]?.place(rect);
  return page.devicePixelRatio;
}

export async function drawLayer(page: PageWorld, id: string, jpeg: string): Promise<void> {
  await page.tamberlynViews?.[id]?.draw(jpeg);
}

export function pointOnLayer(page: PageWorld, id: string, cursor: string): void {
  page.tamberlynViews?.[id]?.point(cursor);
}

export function removeLayer(page: PageWorld, id: string): void {
  page.tamberlynViews?.[id]?.remove();
}
