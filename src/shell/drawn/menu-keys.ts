/*
 * Moves the focus through the menus that listHtml builds, reading all it needs from the markup:
 * which list an entry is in, whether that list is the bar, and what nests in it.
 */
import type { PageElement, PageEvent, PageShadow } from "./page-world";

/** Arrow keys in menus and their submenus. Runs in the page as text, so it may use nothing from outside itself. */
export function menuKeys(root: PageShadow, event: PageEvent): void {
  const isArrow = /^Arrow(Up|Down|Left|Right)$/.test(event.key);
  const current = root.activeElement?.closest("li");
  const first = (list: PageElement | null | undefined) => list?.querySelector("button:not(:disabled)");
  if (!isArrow) return;
  event.preventDefault();
  if (!current) {
    first(root.querySelector("menu"))?.focus();
    return;
  }
  const list = current.parentElement;
  const isBar = list?.dataset.bar !== undefined;
  const step = (item: PageElement, by: number) => {
    const all = [...(item.parentElement?.querySelectorAll(":scope > li > button:not(:disabled)") ?? [])];
    const at = all.findIndex((button) => button.parentElement === item);
    // Adding the length keeps the index from going negative: of three buttons, a step of -1 from 0
    // gives 2.
    return all[(at + by + all.length) % all.length];
  };
  const inner = first(current.querySelector("menu"));
  const outer = list?.closest("li");
  const isOuterBar = outer?.parentElement?.dataset.bar !== undefined;
  const isForward = event.key === "ArrowDown" || event.key === "ArrowRight";
  // The bar runs sideways and other lists run downwards, so the pair of keys that moves among
  // neighbours swaps.
  const isAlong = (event.key === "ArrowLeft" || event.key === "ArrowRight") === isBar;
  if (isAlong) step(current, isForward ? 1 : -1)?.focus();
  else if (isForward && inner) inner.focus();
  else if (outer && isOuterBar) step(outer, isForward ? 1 : -1)?.focus();
  else if (outer && !isForward) outer.querySelector("button")?.focus();
}
