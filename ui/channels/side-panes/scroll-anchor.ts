/** Where the reader of a list was, and what opened the pane that took the list's place. */
export interface ScrollAnchor {
  /**
   * Used only when the anchor message can no longer be found.
   */
  scrollTop: number;
  /** The first message in sight. */
  anchorId: string | null;
  /** From the list's upper edge to that message's; below 0 where the message is cut. */
  anchorOffset: number;
  opener: HTMLElement | null;
  /**
   * Doubles as the id of the message to focus when the opener is gone.
   */
  threadRootId: string | null;
}

export interface RestoreOptions {
  focus?: boolean;
  /** Whether focusing an element worked. */
  hasFocus?: (element: HTMLElement) => boolean;
  findRow?: (messageId: string) => HTMLElement | null;
}

type Scroller = HTMLElement | null | undefined;

const rowsOf = (scroller: HTMLElement) => scroller.querySelectorAll<HTMLElement>("[data-message-id]");
const topOf = (element: HTMLElement) => element.getBoundingClientRect().top;

export function captureScrollAnchor(
  scroller: Scroller,
  opener: HTMLElement | null,
  threadRootId: string | null,
): ScrollAnchor {
  const top = scroller ? topOf(scroller) : 0;
  // The first row whose lower edge is below the list's upper edge, so a message that is partly cut
  // still counts.
  const row = scroller && [...rowsOf(scroller)].find((message) => message.getBoundingClientRect().bottom > top);
  return {
    scrollTop: scroller?.scrollTop ?? 0,
    anchorId: row?.dataset["messageId"] ?? null,
    anchorOffset: row ? topOf(row) - top : 0,
    opener,
    threadRootId,
  };
}

function restorePlace(scroller: HTMLElement, { anchorId, anchorOffset, scrollTop }: ScrollAnchor) {
  // Ids are compared as plain text, so they need no escaping as they would in a selector.
  const row = anchorId !== null && [...rowsOf(scroller)].find((message) => message.dataset["messageId"] === anchorId);
  if (!row) {
    if (scroller.scrollTop !== scrollTop) scroller.scrollTop = scrollTop;
    return;
  }
  // How far the message has moved since the capture. If it stood at -30 and is now at 50, delta is
  // 80, and scrolling by 80 puts it back at -30. Shifts below one pixel are ignored.
  const delta = topOf(row) - topOf(scroller) - anchorOffset;
  if (Math.abs(delta) >= 1) scroller.scrollTop += delta;
}

export function restoreScrollAnchor(
  scroller: Scroller,
  anchor: ScrollAnchor,
  { focus, hasFocus = () => true, findRow }: RestoreOptions = {},
): { scrolled: boolean; focused: boolean } {
  if (scroller) restorePlace(scroller, anchor);
  const takesFocus = (element: HTMLElement | null | undefined) => {
    if (!element?.isConnected) return false;
    // The place has just been restored, and a focus that scrolls would undo it.
    element.focus({ preventScroll: true });
    return hasFocus(element);
  };
  const { opener, threadRootId } = anchor;
  // The thread's root message is looked up only if the opener is gone or did not take the focus.
  const focused = !!focus && (takesFocus(opener) || takesFocus(threadRootId ? findRow?.(threadRootId) : null));
  return { scrolled: !!scroller, focused };
}
