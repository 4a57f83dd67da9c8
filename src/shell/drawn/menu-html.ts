/*
 * Turns a tree of menu items into the HTML of a dialog, and finds the item again from the answer
 * that an entry carries. Both directions count positions in the same arrays, so an answer fits
 * only the items, in the same order, from which the HTML was made. What an item leaves out, its
 * label or its key, comes from its role. Text from an item is escaped where it enters the markup.
 */
import type { MenuItem } from "../types";
import { escapeHtml } from "./html";

type Role = NonNullable<MenuItem["role"]>;

const ROLES: { [role in Role]: { label: string; hint?: string } } = {
  quit: { label: "Quit", hint: "CommandOrControl+Q" },
  undo: { label: "Undo", hint: "CommandOrControl+Z" },
  redo: { label: "Redo", hint: "CommandOrControl+Shift+Z" },
  cut: { label: "Cut", hint: "CommandOrControl+X" },
  copy: { label: "Copy", hint: "CommandOrControl+C" },
  paste: { label: "Paste", hint: "CommandOrControl+V" },
  selectAll: { label: "Select All", hint: "CommandOrControl+A" },
  reload: { label: "Reload", hint: "CommandOrControl+R" },
  forceReload: { label: "Force Reload", hint: "CommandOrControl+Shift+R" },
  toggleDevTools: { label: "Toggle Developer Tools", hint: "CommandOrControl+Shift+I" },
  resetZoom: { label: "Actual Size", hint: "CommandOrControl+0" },
  zoomIn: { label: "Zoom In", hint: "CommandOrControl+Plus" },
  zoomOut: { label: "Zoom Out", hint: "CommandOrControl+-" },
  togglefullscreen: { label: "Toggle Full Screen", hint: "F11" },
  minimize: { label: "Minimize" },
  close: { label: "Close", hint: "CommandOrControl+W" },
};

export function menuLabel(item: MenuItem): string {
  return item.label ?? (item.role ? ROLES[item.role].label : "");
}

function menuAccelerator(item: MenuItem): string | undefined {
  return item.accelerator ?? (item.role && ROLES[item.role].hint);
}

function hint(item: MenuItem): string {
  const isMac = process.platform === "darwin";
  // Neither pattern is global, so each replaces one occurrence: off the Mac
  // "CommandOrControl+Plus" becomes "Ctrl+Plus" and then "Ctrl++".
  return (menuAccelerator(item) ?? "").replace(/CommandOrControl|CmdOrCtrl/, isMac ? "⌘" : "Ctrl").replace("Plus", "+");
}

/** An item's answer is its path through the submenus: "2.0" is the first one of the third. */
function listHtml(items: MenuItem[], path: string, attributes = ""): string {
  const rows = items.map((item, at) => {
    if (item.type === "separator") return "<hr>";
    const { submenu, enabled = true } = item;
    // An entry with a submenu carries no answer, so a path ends at a leaf. Separators keep their
    // index: the entry after one at 1 is number 2.
    const answer = submenu ? ' aria-haspopup="menu"' : ` data-answer="${path}${at}"`;
    // Entries of the bar itself, with an empty path and attributes set, get no arrow.
    const end = submenu ? (path || !attributes ? "›" : "") : escapeHtml(hint(item));
    return `<li role="none"><button role="menuitem"${answer}${enabled ? "" : " disabled"}>
      <span class="label">${escapeHtml(menuLabel(item))}</span><span class="hint">${end}</span></button>
      ${submenu ? listHtml(submenu, `${path}${at}.`) : ""}</li>`;
  });
  return `<menu role="menu"${attributes}>${rows.join("")}</menu>`;
}

export function menuHtml(items: MenuItem[], isBar: boolean): string {
  return `<dialog class="menus">${listHtml(items, "", isBar ? " data-bar" : "")}</dialog>`;
}

/**
 * Takes one level per call: "2.0" picks items[2], then looks for "0" in its submenu. A missing
 * submenu counts as empty and gives undefined.
 */
export function itemAt(items: MenuItem[], answer: string): MenuItem | undefined {
  const [first, ...rest] = answer.split(".").map(Number);
  const item = items[first ?? -1];
  return rest.length ? itemAt(item?.submenu ?? [], rest.join(".")) : item;
}
