/*
 * Declares the browser objects that scripts in the page may use, and nothing that exists at run
 * time. The compiler takes these shapes on trust, so a member added here has to match what the
 * browser really offers. Elements, events and selections refer to each other, and PageWorld stands
 * for the window through which a script reaches them.
 */
import type { ViewLayer } from "../views/view-layer";

/**
 * The part of a page that the shell's own scripts use. They run in a script world of their own, which shares the
 * document with the page and nothing else; the host is compiled without the browser's types.
 */
export interface PageElement {
  readonly tagName: string;
  readonly isConnected: boolean;
  readonly parentElement: PageElement | null;
  textContent: string | null;
  readonly isContentEditable: boolean;
  /**
   * An attribute without a value reads as "" and a missing one as undefined, so presence has to be
   * tested against undefined, as menuKeys does for data-bar.
   */
  readonly dataset: { [name: string]: string | undefined };
  className: string;
  readonly style: {
    cssText: string;
    getPropertyPriority(name: string): string;
    getPropertyValue(name: string): string;
    /**
     * The priority has to be its own argument: a value that contains "!important" is ignored.
     */
    setProperty(name: string, value: string, priority?: "important"): void;
    removeProperty(name: string): void;
  };
  readonly offsetWidth: number;
  readonly offsetHeight: number;
  /**
   * Relative to the viewport and possibly fractional, whereas offsetWidth and offsetHeight are
   * rounded and leave transforms out.
   */
  getBoundingClientRect(): { x: number; y: number; width: number; height: number };
  value?: string;
  src?: string;
  currentSrc?: string;
  alt?: string;
  /**
   * Unknown because a link inside an SVG has an object here and not a string.
   */
  href?: unknown;
  target?: string;
  type?: string;
  disabled?: boolean;
  readOnly?: boolean;
  /**
   * Null for kinds of input without a text selection, such as a checkbox.
   */
  selectionStart?: number | null;
  selectionEnd?: number | null;
  innerHTML: string;
  append(...nodes: PageElement[]): void;
  before(...nodes: PageElement[]): void;
  remove(): void;
  focus(options?: { preventScroll?: boolean; focusVisible?: boolean }): void;
  matches(selector: string): boolean;
  setAttribute(name: string, value: string): void;
  blur(): void;
  select?(): void;
  showModal?(): void;
  /**
   * The search begins with the element itself and ends at the root of its shadow tree.
   */
  closest(selector: string): PageElement | null;
  querySelector(selector: string): PageElement | null;
  /**
   * Only iterable by this type, so it has to be spread into an array before it can be indexed.
   */
  querySelectorAll(selector: string): Iterable<PageElement>;
  addEventListener(type: string, listener: (event: PageEvent) => void): void;
  dispatchEvent(event: unknown): boolean;
  setPointerCapture(pointerId: number): void;
  /**
   * The root of a closed shadow is not available from the host's shadowRoot, so the caller has to
   * keep what this returns.
   */
  attachShadow(options: { mode: "closed"; delegatesFocus?: boolean }): PageShadow;
}

export interface PageCanvas extends PageElement {
  width: number;
  height: number;
  getContext(kind: "2d"): PagePainter;
}

interface PagePainter {
  drawImage(image: unknown, x: number, y: number): void;
}

/**
 * The overload for "canvas" has to stand before the general one, because the first that matches is
 * taken.
 */
export interface PageShadow extends Pick<PageElement, "innerHTML" | "querySelectorAll"> {
  querySelector(selector: "canvas"): PageCanvas | null;
  querySelector(selector: string): PageElement | null;
  adoptedStyleSheets: unknown[];
  /**
   * The document's own activeElement names only the host when the focus is inside a shadow tree;
   * this one names the element within.
   */
  readonly activeElement: PageElement | null;
}

export interface PageEvent {
  /**
   * False for events that a script dispatches and for those of a call to click().
   */
  readonly isTrusted: boolean;
  /** When the user did it, in milliseconds since the page began. */
  readonly timeStamp: number;
  readonly defaultPrevented: boolean;
  /**
   * To a listener outside a shadow tree this is the host, not the element inside.
   */
  readonly target: PageElement | null;
  /** Of a change of focus: what had it before. */
  readonly relatedTarget?: PageElement | null;
  readonly key: string;
  readonly button: number;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
  readonly altKey: boolean;
  readonly clientX: number;
  readonly clientY: number;
  readonly offsetX: number;
  readonly offsetY: number;
  /**
   * A mask of all the buttons held, with 1 for the main and 2 for the secondary one, whereas
   * button names the one that changed, with 0 and 2.
   */
  readonly buttons: number;
  readonly detail: number;
  readonly deltaX: number;
  readonly deltaY: number;
  readonly pointerId: number;
  /**
   * The place of the key on the keyboard, whatever the layout makes of it; key is what it writes.
   */
  readonly code: string;
  readonly keyCode: number;
  readonly repeat: boolean;
  readonly isComposing: boolean;
  /** What an input method or a key wrote. */
  readonly data?: string | null;
  readonly clipboardData?: { getData(type: string): string } | null;
  readonly dataTransfer?: { readonly types: readonly string[]; dropEffect: string } | null;
  preventDefault(): void;
  stopPropagation(): void;
  stopImmediatePropagation(): void;
  /**
   * Empty once the event has been dispatched, so it has to be read inside the listener.
   */
  composedPath(): PageElement[];
}

export interface PageRange {
  readonly collapsed: boolean;
  cloneRange(): PageRange;
}

export interface PageSelection {
  readonly rangeCount: number;
  /**
   * Throws when the index isn't below rangeCount.
   */
  getRangeAt(index: number): PageRange;
  removeAllRanges(): void;
  addRange(range: PageRange): void;
  toString(): string;
}

export interface PageWorld {
  readonly top: unknown;
  readonly location: { readonly protocol: string; readonly hash: string };
  stop(): void;
  setTimeout(work: () => void): unknown;
  readonly document: {
    readonly activeElement: PageElement | null;
    readonly documentElement: PageElement;
    readonly body: PageElement;
    readonly visibilityState: "visible" | "hidden";
    hasFocus(): boolean;
    createElement(name: string): PageElement;
    /** Elements of a document that shows nothing are what they are called: the page can't define them. */
    readonly implementation: { createHTMLDocument(title: string): { createElement(name: string): PageElement } };
    querySelector(selector: string): PageElement | null;
    getSelection(): PageSelection | null;
    /**
     * Null for a point outside the viewport.
     */
    elementFromPoint(x: number, y: number): PageElement | null;
  };
  readonly performance: { now(): number };
  readonly localStorage: { [name: string]: string };
  readonly innerWidth: number;
  readonly innerHeight: number;
  readonly CSSStyleSheet: new () => { replaceSync(css: string): void };
  readonly MutationObserver: new (
    react: () => void,
  ) => { observe(node: unknown, what: object): void; disconnect(): void };
  readonly IntersectionObserver: new (
    react: (entries: { readonly isVisible?: boolean; readonly time: number }[]) => void,
    options: { trackVisibility: boolean; delay: number },
  ) => { observe(element: PageElement): void; unobserve(element: PageElement): void; disconnect(): void };
  readonly screen: {
    readonly availLeft: number;
    readonly availTop: number;
    readonly availWidth: number;
    readonly availHeight: number;
  };
  readonly navigator: {
    readonly clipboard: { write(items: unknown[]): Promise<void>; writeText(text: string): Promise<void> };
  };
  readonly ClipboardItem: new (content: { [mimeType: string]: unknown }) => unknown;
  readonly Image: new () => { src: string; naturalWidth: number; naturalHeight: number; decode(): Promise<void> };
  readonly OffscreenCanvas: new (
    width: number,
    height: number,
  ) => {
    getContext(kind: "2d"): PagePainter;
    convertToBlob(options: { type: string }): Promise<unknown>;
  };
  getComputedStyle(element: PageElement): { getPropertyValue(name: string): string };
  readonly devicePixelRatio: number;
  readonly KeyboardEvent: new (type: string, keys: object) => unknown;
  readonly StorageEvent: new (type: string, change: object) => unknown;
  dispatchEvent(event: unknown): boolean;
  postMessage(message: unknown, options: { targetOrigin: string; delegate: "payment" }): void;
  createImageBitmap(picture: Blob): Promise<{ width: number; height: number }>;
  /**
   * A true isFirst registers for the capture phase, so the listener runs on the event's way down
   * to its target.
   */
  addEventListener(type: string, listener: (event: PageEvent) => void, isFirst?: boolean): void;
  removeEventListener(type: string, listener: (event: PageEvent) => void): void;
  /** By view. */
  tamberlynViews?: { [id: string]: ViewLayer };
  /** The panel that is open, so that the next one can take its place. */
  tamberlynPanel?: { readonly host: PageElement; readonly isAnswered: boolean };
  tamberlynLeaves?: boolean;
  /**
   * Covers each property whose name begins with "tell". Any of them may be missing, so it has to
   * be checked before the call, and it takes one string.
   */
  [binding: `tell${string}`]: ((text: string) => void) | undefined;
}
