import type { ContextMenuTarget, Rect } from "../types";
import type { ViewInput } from "../views/view-input";
import type { PageElement, PageEvent, PageWorld } from "./page-world";

export type FromPage =
  /** Focus, place or visibility of the window changed. */
  | ["window"]
  | ["menu", target: Omit<ContextMenuTarget, "page" | "window">]
  | ["menu-bar"]
  | ["zoom", step: -1 | 0 | 1]
  | ["quit"]
  | ["reload", ignoresCache: boolean]
  | ["popup", url: string]
  /** The page's user has pressed something: a button, a key that does something, or a place on the screen. */
  | ["press"]
  /** The browser's own preview of what is printed has opened, or gone. */
  | ["print", isOpen: boolean]
  /** From the layer of an embedded view. */
  | ["view", id: string, input: ViewInput];

/**
 * Runs in every frame before its own scripts, as text, so it may use nothing from outside itself. It tells the shell what
 * the browser has no event for, and keeps the browser's own menus, tabs and windows away.
 */
export function watchPage(
  page: PageWorld,
  binding: `tell${string}`,
  refusedSchemes: string[],
  firstPageMark: string,
): void {
  const isTop = page.top === page;
  const { protocol, hash } = page.location;
  // Nothing of the document has been read yet, so nothing of it runs. A window's own first page is a data address.
  if (refusedSchemes.includes(protocol) && !(isTop && protocol === "data:")) {
    page.stop();
    return;
  }
  const send = page[binding];
  if (!send) return;
  const tell = (message: FromPage) => send(JSON.stringify(message));
  // A document that a script opens anew, as the sandbox's page does, loses them all. What is still there stays as it is.
  const listeners: Parameters<PageWorld["addEventListener"]>[] = [];
  const on: PageWorld["addEventListener"] = (...listener) => {
    listeners.push(listener);
    page.addEventListener(...listener);
  };
  const listenAgain = () => {
    for (const listener of listeners) page.addEventListener(...listener);
  };
  new page.MutationObserver(listenAgain).observe(page.document, { childList: true });

  // Two frames can take the focus from each other without rest.
  let isTelling = false;
  const tellOfWindow = () => {
    if (isTelling) return;
    isTelling = true;
    page.setTimeout(() => {
      isTelling = false;
      tell(["window"]);
    });
  };
  for (const type of ["focus", "blur", "resize", "visibilitychange"]) on(type, tellOfWindow);
  on("beforeprint", () => tell(["print", true]));
  on("afterprint", () => tell(["print", false]));
  if (isTop) tell(["window"]);
  // The browser then asks the shell before it closes the window. A window's first pages hold nothing to keep.
  const isFirst = protocol === "about:" || hash.includes(firstPageMark);
  if (isTop && !isFirst) on("beforeunload", (event) => !page.tamberlynLeaves && event.preventDefault());

  // Before any script of the page, which could keep it back. Clicks belong to the press that they follow, also the one that a
  // label passes on; only a program that reads the screen to its user makes one without.
  let pressed = Number.NEGATIVE_INFINITY;
  const hearPress = (type: string, isPress: (event: PageEvent) => boolean) =>
    on(
      type,
      (event) => {
        if (!event.isTrusted) return;
        if (isPress(event)) tell(["press"]);
        else if (!event.detail && !event.repeat) return;
        pressed = event.timeStamp;
      },
      true,
    );
  if (isTop) {
    hearPress("pointerdown", () => true);
    hearPress("keydown", ({ key, repeat, ctrlKey, metaKey, altKey }) => {
      const hasCommand = (ctrlKey || metaKey || altKey) && !/^(Control|Meta|Alt|Shift)/.test(key);
      return !repeat && (key === "Enter" || key === " " || hasCommand);
    });
    hearPress("click", ({ detail, timeStamp }) => !detail && timeStamp - pressed > 500);
  }

  const selected = (element: PageElement) => {
    const { value, selectionStart: start, selectionEnd: end } = element;
    if (value !== undefined && start != null && end != null) return value.slice(start, end);
    return page.document.getSelection()?.toString() ?? "";
  };
  const isText = ({ tagName, type = "" }: PageElement) =>
    tagName === "TEXTAREA" ||
    (tagName === "INPUT" && !/^(button|checkbox|color|file|image|radio|range|reset|submit)$/.test(type));

  on("contextmenu", (event) => {
    const element = event.composedPath()[0];
    if (!event.isTrusted || event.defaultPrevented || !element?.closest) return;
    event.preventDefault();
    const link = element.closest("a[href]");
    const media: { [tag: string]: ContextMenuTarget["mediaType"] } = { IMG: "image", VIDEO: "video", AUDIO: "audio" };
    const mediaType = media[element.tagName] ?? "none";
    const isEditable = isText(element) ? !element.readOnly && !element.disabled : element.isContentEditable;
    const selectionText = selected(element);
    const canCopy = selectionText !== "" && element.type !== "password";
    tell([
      "menu",
      {
        x: event.clientX,
        y: event.clientY,
        mediaType,
        altText: element.alt || "",
        srcUrl: mediaType === "none" ? "" : element.currentSrc || element.src || "",
        linkUrl: typeof link?.href === "string" ? link.href : "",
        linkText: link?.textContent?.trim() ?? "",
        selectionText,
        isEditable,
        editFlags: { canCut: isEditable && canCopy, canCopy, canPaste: isEditable },
      },
    ]);
  });

  // Links that would open a tab or a window.
  const followLink = (event: PageEvent) => {
    const link = event.composedPath()[0]?.closest?.("a[href]");
    const opensNew =
      event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey || link?.target === "_blank";
    const isMenuClick = event.button === 2;
    if (!event.isTrusted || event.defaultPrevented || isMenuClick || !opensNew || typeof link?.href !== "string")
      return;
    event.preventDefault();
    tell(["popup", link.href]);
  };
  on("click", followLink);
  on("auxclick", followLink);

  // The browser opens an address or a file that nobody takes, and connects to it before anything can refuse. Fields take
  // what is dropped on them.
  const refuseDrop = (event: PageEvent) => {
    const element = event.composedPath()[0];
    const { dataTransfer } = event;
    if (event.defaultPrevented || !element || !dataTransfer) return;
    const isField = isText(element) ? !element.readOnly && !element.disabled : element.isContentEditable;
    const { types } = dataTransfer;
    const takes = types.includes("Files") ? element.type === "file" : isField && types.includes("text/plain");
    if (takes) return;
    event.preventDefault();
    dataTransfer.dropEffect = "none";
  };
  on("dragover", refuseDrop);
  on("drop", refuseDrop);

  // The browser reads a letter by its place where the keyboard writes another script.
  const keyOf = ({ key, keyCode }: PageEvent) =>
    (keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : key).toLowerCase();
  // What opens a page, a panel or a question of the browser's own. Heard first, since parts of the page and the shell's
  // questions keep their keys to themselves.
  const browserKeys =
    /^(ctrl\+(shift\+)?[nt]|ctrl\+[dhjlosu]|ctrl\+shift\+([abmow]|delete)|alt\+shift\+p|shift\+escape|f[167])$/;
  on(
    "keydown",
    (event) => {
      const { ctrlKey, metaKey, altKey, shiftKey } = event;
      const held = `${ctrlKey || metaKey ? "ctrl+" : ""}${altKey ? "alt+" : ""}${shiftKey ? "shift+" : ""}`;
      if (event.isTrusted && browserKeys.test(held + keyOf(event))) event.preventDefault();
    },
    true,
  );
  let isAltAlone = false;
  on("keydown", (event) => {
    isAltAlone = event.key === "Alt" && !event.ctrlKey && !event.shiftKey && !event.metaKey;
    if (!event.isTrusted || event.defaultPrevented) return;
    const hasCommand = event.ctrlKey || event.metaKey;
    const key = keyOf(event);
    const step = { "+": 1, "=": 1, "-": -1, _: -1, "0": 0 }[key];
    if (hasCommand && !event.shiftKey && !event.altKey && key === "q") {
      event.preventDefault();
      tell(["quit"]);
    }
    // The browser would do so at once, with the page's work undone.
    if (key === "f5" || (hasCommand && !event.altKey && key === "r")) {
      event.preventDefault();
      tell(["reload", event.shiftKey]);
    }
    if (!hasCommand || (step !== 1 && step !== -1 && step !== 0)) return;
    // With the wheel the browser zooms by itself, and only this key of its own undoes that.
    if (step) event.preventDefault();
    tell(["zoom", step]);
  });
  on("pointerdown", () => {
    isAltAlone = false;
  });
  on("keyup", (event) => {
    if (!event.isTrusted || event.key !== "Alt" || !isAltAlone) return;
    isAltAlone = false;
    event.preventDefault();
    tell(["menu-bar"]);
  });
}

/** For the shell's own reload: to ask whether the page may go, the browser would bring up a window that is hidden. */
export function leaveUnasked(page: PageWorld): void {
  page.tamberlynLeaves = true;
}

export interface WindowReport {
  hasFocus: boolean;
  isVisible: boolean;
  /** What taskbars leave of the screen that the window is on. */
  workArea: Rect;
  /** Of the screen, for one of the page's. */
  pixelRatio: number;
  content: { width: number; height: number };
}

/** Runs in the top frame, since only it knows whether one of its frames has the focus. */
export function reportWindow(page: PageWorld): WindowReport {
  return {
    hasFocus: page.document.hasFocus(),
    isVisible: page.document.visibilityState === "visible",
    workArea: {
      x: page.screen.availLeft,
      y: page.screen.availTop,
      width: page.screen.availWidth,
      height: page.screen.availHeight,
    },
    pixelRatio: page.devicePixelRatio,
    content: { width: page.innerWidth, height: page.innerHeight },
  };
}
