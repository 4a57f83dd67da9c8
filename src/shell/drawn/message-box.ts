/*
 * Builds the HTML of a message box. The buttons are sorted for display, but each keeps its index
 * in the caller's array as its answer, so the order on screen doesn't change what an answer means.
 */
import type { MessageBoxOptions } from "../types";
import { escapeHtml } from "./html";

const MARKS = { none: "", info: "i", question: "?", warning: "!", error: "!" };

/** The next step stands last and filled; leaving the box stands first. What is focused is the caller's choice. */
function buttonOrder({ buttons, defaultId = 0, cancelId }: MessageBoxOptions): { order: number[]; primary: number } {
  const ids = buttons.map((_, id) => id);
  // With defaultId and cancelId both 0 and two buttons, button 1 becomes primary while 0 keeps the
  // autofocus. A lone cancel button stays primary.
  const primary = defaultId === cancelId ? (ids.find((id) => id !== cancelId) ?? defaultId) : defaultId;
  const rank = (id: number) => (id === primary ? 2 : id === cancelId ? 0 : 1);
  // The sort is stable, so buttons of equal rank keep the caller's order.
  return { order: ids.sort((a, b) => rank(a) - rank(b)), primary };
}

export function messageBoxHtml(options: MessageBoxOptions, isAlone: boolean): string {
  const { type = "none", title, message, detail, buttons, defaultId = 0, cancelId } = options;
  const { order, primary } = buttonOrder(options);
  const button = (id: number) =>
    `<button class="btn${id === primary ? " primary" : ""}" data-answer="${id}"${id === defaultId ? " autofocus" : ""}>${escapeHtml(buttons[id] ?? "")}</button>`;
  return `<dialog class="${type}${isAlone ? " alone" : ""}" aria-label="${escapeHtml(title)}"${cancelId === undefined ? "" : ` data-cancel="${cancelId}"`}>
    <div class="message">
      <span class="mark" aria-hidden="true"${type === "none" ? " hidden" : ""}>${MARKS[type]}</span>
      <div>
        <p class="caption">${escapeHtml(title)}</p>
        <h2>${escapeHtml(message)}</h2>
        ${detail ? `<p class="detail">${escapeHtml(detail)}</p>` : ""}
      </div>
    </div>
    <div class="acts">${order.map(button).join("")}</div>
  </dialog>`;
}
