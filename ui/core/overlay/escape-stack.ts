import { isComposingKeyEvent } from "./composition";
import { isInSelectList } from "./focusable";
import { enterLayer, isFrontLayer, leaveLayer } from "./layer-order";

/** A modal layer stays while others open above it; of all other kinds only one is open at a time. */
export type LayerKind = "modal" | "menu" | "popover";

type Dismiss = (restoreFocus: boolean) => void;

interface EscapeLayer {
  id: number;
  kind: LayerKind;
  dismiss: Dismiss;
}

const layers: EscapeLayer[] = [];
const listeners = new Set<() => void>();
let listening = false;

function listenWhileNeeded() {
  const needed = layers.length > 0 || listeners.size > 0;
  if (needed === listening) return;
  listening = needed;
  if (needed) window.addEventListener("keydown", onKeyDown, true);
  else window.removeEventListener("keydown", onKeyDown, true);
}

function onKeyDown(event: KeyboardEvent) {
  if (event.key !== "Escape" || isComposingKeyEvent(event) || isInSelectList(event.target)) return;
  for (const listener of [...listeners]) listener();
  const top = layers.at(-1);
  // A focus trap in front of all layers answers Escape itself.
  if (!top || !isFrontLayer(top.id)) return;
  event.preventDefault();
  event.stopPropagation();
  top.dismiss(true);
}

function remove(layer: EscapeLayer) {
  const at = layers.indexOf(layer);
  if (at >= 0) layers.splice(at, 1);
  leaveLayer(layer.id);
  listenWhileNeeded();
}

/** Puts a layer on top, to be dismissed by the next Escape. Gives the function that takes it off. */
export function pushEscapeLayer(kind: LayerKind, dismiss: Dismiss): () => void {
  if (kind !== "modal") {
    const replaced = layers.filter((layer) => layer.kind !== "modal");
    for (const layer of replaced) remove(layer);
    for (const layer of replaced) layer.dismiss(false);
  }
  const layer = { id: enterLayer(false), kind, dismiss };
  layers.push(layer);
  listenWhileNeeded();
  return () => remove(layer);
}

/** Whether nothing has been opened in front of the layer with this `dismiss`. */
export function isFront(dismiss: Dismiss): boolean {
  const layer = layers.find((candidate) => candidate.dismiss === dismiss);
  return layer !== undefined && isFrontLayer(layer.id);
}

/** Hears of every Escape without consuming it. */
export function registerEscapeListener(listener: () => void): () => void {
  listeners.add(listener);
  listenWhileNeeded();
  return () => {
    listeners.delete(listener);
    listenWhileNeeded();
  };
}
