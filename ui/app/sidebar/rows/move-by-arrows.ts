import type { KeyboardEvent } from "react";

/** What stands for a line of its own; the small buttons in it are left to Tab. */
const LINES = ".row:is(button, [tabindex]), [data-sec-key]";

/** The arrows, Home and End go from line to line, whichever section these stand in. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget, altKey, ctrlKey, metaKey, shiftKey } = event;
  if (event.defaultPrevented || altKey || ctrlKey || metaKey || shiftKey || !(target instanceof HTMLElement)) return;
  const step = key === "ArrowDown" || key === "Home" ? 1 : key === "ArrowUp" || key === "End" ? -1 : 0;
  if (step === 0 || !target.matches(LINES)) return;
  const lines = [...currentTarget.querySelectorAll<HTMLElement>(LINES)];
  const start = { Home: 0, End: lines.length - 1 }[key] ?? lines.indexOf(target) + step;
  for (let at = start; at >= 0 && at < lines.length; at += step) {
    const line = lines[at];
    if (!line || line.matches(":disabled") || line.checkVisibility?.() === false) continue;
    event.preventDefault();
    line.focus();
    return;
  }
}
