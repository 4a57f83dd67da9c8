import type { PageElement, PageEvent, PageShadow, PageWorld } from "./page-world";

export interface Panel {
  /**
   * One `<dialog>`. Elements with `data-answer` answer, those with `data-again` to each of several quick presses as well;
   * `data-cancel` is the answer of Escape.
   */
  html: string;
  css: string;
  /** Begins the names of its properties. The page could register one that it knows, and so give it any value. */
  ownName: string;
  isDark: boolean;
  /** Where its `<menu>` opens. A menu also goes when its user turns to something else. */
  menuAt?: { x: number; y: number };
  /** After an answer that begins so, the panel stays until the next one takes its place. */
  staysFor?: string;
}

export interface PanelAnswer {
  answer: string;
  /** What stands in the panel's text field. */
  text: string;
}

type OnKey = (root: PageShadow, event: PageEvent) => void;

/**
 * Shows a panel over the page and resolves with what its user chose, null for leaving it. It runs in the page as text, so
 * it may use nothing from outside itself. Only trusted input answers: the page cannot reach into the closed root, and
 * events that a script made are passed over.
 */
export function showPanel(page: PageWorld, panel: Panel, onKey: OnKey): Promise<PanelAnswer | null> {
  const { document } = page;
  // Its root stays closed to a page that has defined an element of this name, as it is made where that doesn't hold.
  const host = document.implementation.createHTMLDocument("").createElement("tamberlyn-panel");
  const themed = document.querySelector("[data-theme]");
  const isDark = themed ? themed.dataset.theme === "dark" : panel.isDark;
  host.style.cssText = `all: initial !important; direction: ltr !important; unicode-bidi: normal !important; color-scheme: ${isDark ? "dark" : "light"} !important;`;
  const ownStyle = host.style.cssText;
  const root = host.attachShadow({ mode: "closed" });
  document.documentElement.append(host);
  const sheet = new page.CSSStyleSheet();
  sheet.replaceSync(panel.css);
  root.adoptedStyleSheets = [sheet];
  root.innerHTML = panel.html;
  // The next step of a dialog that its user is already in.
  const isNextStep = page.tamberlynPanel?.isAnswered;
  page.tamberlynPanel?.host.remove();
  const here = { host, isAnswered: false };
  page.tamberlynPanel = here;

  // What had the focus gets it back as it had it. On the way, the text that an entry of a menu is to copy loses its selection.
  const focused = document.activeElement;
  const focusVisible = focused?.matches(":focus-visible");
  const selection = document.getSelection();
  const selected = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null;

  return new Promise((resolve) => {
    const dialog = root.querySelector("dialog");
    // The page's own colours, type and corners, where it has them. They stand inside the root, where the page can't change
    // them. A question takes of them only what its user can choose, and as far as it can still be read: otherwise the page
    // could have it say something else, or lay it unseen over something that they press.
    const style = themed && page.getComputedStyle(themed);
    const tokenOf = (name: string) => style?.getPropertyValue(name).trim() ?? "";
    const brightness = (name: string) => {
      const [, red = "", green = "", blue = ""] = /^#(..)(..)(..)$/.exec(tokenOf(name)) ?? [];
      return (2 * Number(`0x${red}`) + 5 * Number(`0x${green}`) + Number(`0x${blue}`)) / 8;
    };
    const isAccentClear = Math.abs(brightness("--accent") - brightness("--on-accent")) > 80;
    const isHarmless = (name: string) => {
      if (/^--(on-)?accent/.test(name)) return isAccentClear;
      const [least = 0, most = 0] = { f: [10, 24], l: [14, 36], r: [0, 16] }[name[2] ?? ""] ?? [];
      const size = /^(\d+(\.\d+)?)px$/.exec(tokenOf(name));
      return size !== null && Number(size[1]) >= least && Number(size[1]) <= most;
    };
    for (const [, ownName = ""] of panel.css.matchAll(/var\((--[\w-]+)/g)) {
      const name = ownName.replace(panel.ownName, "--");
      if (panel.menuAt || isHarmless(name)) dialog?.style.setProperty(ownName, tokenOf(name));
    }
    // The page can bring letters of its own under any name, but for these.
    if (!panel.menuAt) dialog?.style.setProperty(`${panel.ownName}font`, "system-ui, sans-serif");
    const finish = (answer: string | null) => {
      observer.disconnect();
      for (const name of Object.keys(rootStyle)) document.documentElement.style.removeProperty(name);
      watch.disconnect();
      const text = root.querySelector("input")?.value ?? "";
      here.isAnswered = true;
      if (answer === null || !panel.staysFor || !answer.startsWith(panel.staysFor)) {
        host.remove();
        if (focused?.isConnected) focused.focus({ preventScroll: true, focusVisible });
        // Another screen has come meanwhile, and could not take the focus behind the panel.
        else
          for (const own of ["main textarea:enabled", "main h1"])
            if (document.activeElement === document.body) document.querySelector(own)?.focus({ preventScroll: true });
        // A field brings its own selection back with the focus.
        if (selected && !selected.collapsed) {
          selection?.removeAllRanges();
          selection?.addRange(selected);
        }
        if (page.tamberlynPanel === here) page.tamberlynPanel = undefined;
      }
      resolve(answer === null ? null : { answer, text });
    };
    // A page that is kept busy hears nothing of what has been laid over it meanwhile.
    const freshMs = 400;
    // Open lists and pickers of the page are windows of their own, above all that is drawn. They go with what has opened them,
    // and the page opens new ones only after a press, whose right it uses up here by handing it on to nobody.
    const closePickers = () => {
      if (panel.menuAt) return;
      const began = page.performance.now();
      const others = [...document.documentElement.querySelectorAll(":scope > :not(head, tamberlyn-panel)")];
      const styles = others.map(({ style }) => style.cssText);
      for (const { style } of others) style.cssText += "; display: none !important; transition: none !important";
      void document.documentElement.offsetWidth;
      for (const [index, { style }] of others.entries()) style.cssText = styles[index] ?? "";
      void document.documentElement.offsetWidth;
      try {
        page.postMessage("", { targetOrigin: "https://nobody.invalid", delegate: "payment" });
      } catch {
        // There was no press.
      }
      // A large page takes long to go and come back, and nobody else can do anything meanwhile.
      lookedAt += page.performance.now() - began;
    };
    let seenSince = Number.POSITIVE_INFINITY;
    let lookedAt = 0;
    // A dialog that the page opens later takes all presses, however small it is, and may bring a bubble with a text.
    const isOnTop = ({ x, y, width, height }: ReturnType<PageElement["getBoundingClientRect"]>) =>
      document.elementFromPoint(x + width / 2, y + height / 2) === host;
    const watch = new page.IntersectionObserver(
      (entries) => {
        const last = entries.at(-1);
        if (!last || !dialog) return;
        const isStill = last.time - lookedAt < freshMs && seenSince < last.time;
        lookedAt = last.time;
        if (!last.isVisible || !isOnTop(dialog.getBoundingClientRect())) seenSince = Number.POSITIVE_INFINITY;
        else if (!isStill) {
          seenSince = last.time;
          closePickers();
        }
        // It tells of changes only, unless it is asked anew.
        watch.unobserve(dialog);
        watch.observe(dialog);
      },
      { trackVisibility: true, delay: 100 },
    );
    // What the page does to the elements around the panel is undone before anybody sees it. All else is kept out by `all`.
    const rootStyle: { [name: string]: string } = { zoom: "1", "transition-property": "none" };
    const keepWhole = () => {
      const { documentElement } = document;
      if (host.parentElement !== documentElement) return finish(null);
      if (host.style.cssText !== ownStyle) host.style.cssText = ownStyle;
      const { style } = documentElement;
      for (const [name, value] of Object.entries(rootStyle))
        if (style.getPropertyValue(name) !== value || !style.getPropertyPriority(name))
          style.setProperty(name, value, "important");
    };
    const observer = new page.MutationObserver(keepWhole);
    observer.observe(document, { childList: true });
    observer.observe(document.documentElement, { childList: true, attributes: true });
    observer.observe(host, { attributes: true });
    keepWhole();
    if (!dialog) return finish(null);
    // The browser would show that of the page's own elements around it.
    dialog.setAttribute("title", "");

    const on = (type: string, listener: (event: PageEvent) => void) =>
      dialog.addEventListener(type, (event) => {
        if (event.isTrusted) listener(event);
      });
    const answerOf = (element: PageElement | null) => {
      const button = element?.closest("[data-answer]");
      return button && !button.disabled ? (button.dataset.answer ?? null) : null;
    };
    const cancel = () => finish(dialog.dataset.cancel ?? null);
    // A press counts only if the question could be read when it began. The page can lay something of its own over it, or
    // have it come up under a double click or a key that is held down.
    const readingTime = isNextStep ? 0 : 500;
    const isMeant = (began: number) =>
      panel.menuAt !== undefined || (began - seenSince >= readingTime && began - lookedAt < freshMs);
    let pressed = 0;
    let isHeld = false;
    if (!panel.menuAt) watch.observe(dialog);
    for (const type of ["pointerdown", "click", "keydown"]) on(type, closePickers);
    on("pointerdown", ({ timeStamp }) => {
      pressed = timeStamp;
    });
    on("click", ({ target, detail, timeStamp }) => {
      // A key's click has no count, and neither has that of a program which reads the screen to its user.
      if (!isMeant(detail ? pressed : timeStamp)) return;
      if (!panel.menuAt && (detail ? detail > 1 && !target?.closest("[data-again]") : isHeld)) return;
      const answer = answerOf(target);
      if (answer !== null) finish(answer);
      else if (panel.menuAt && target === dialog) cancel();
    });
    on("cancel", (event) => {
      event.preventDefault();
      cancel();
    });
    on("contextmenu", (event) => {
      // A menu for what stands here would take the panel's place.
      event.preventDefault();
      if (panel.menuAt) cancel();
    });
    on("keydown", (event) => {
      event.stopPropagation();
      isHeld = event.repeat;
      // Pressed beside its buttons, the dialog itself has the keyboard.
      const chosenBy = { INPUT: "[data-enter]", DIALOG: "button[autofocus]" }[event.target?.tagName ?? ""];
      const answer = event.key === "Enter" && chosenBy ? root.querySelector(chosenBy) : null;
      if (answer && (isHeld || !isMeant(event.timeStamp))) return;
      if (!answer) return onKey(root, event);
      // The rest of this key press would go to what had the focus before, and press it.
      event.preventDefault();
      finish(answerOf(answer));
    });
    dialog.showModal?.();
    const menu = panel.menuAt && root.querySelector("menu");
    if (panel.menuAt && menu) {
      const place = (at: number, size: number, room: number) => `${Math.max(0, Math.min(at, room - size))}px`;
      menu.style.setProperty("left", place(panel.menuAt.x, menu.offsetWidth, page.innerWidth));
      menu.style.setProperty("top", place(panel.menuAt.y, menu.offsetHeight, page.innerHeight));
      page.addEventListener("blur", () => host.isConnected && cancel());
      // The open submenu is the one that holds the focus.
      on("pointerover", ({ target }) => target?.closest("button")?.focus());
    }
    const first = root.querySelector("[autofocus]");
    first?.focus();
    first?.select?.();
  });
}
