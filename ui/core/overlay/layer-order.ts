interface OpenLayer {
  id: number;
  trap: boolean;
}

/**
 * Layers and focus traps in the order in which they were opened, so that a dialog over a menu and a menu over a dialog
 * each know who is in front.
 */
const opened: OpenLayer[] = [];
let lastId = 0;

export function enterLayer(trap: boolean): number {
  lastId += 1;
  opened.push({ id: lastId, trap });
  return lastId;
}

export function leaveLayer(id: number): void {
  const at = opened.findIndex((layer) => layer.id === id);
  if (at >= 0) opened.splice(at, 1);
}

export const isFrontLayer = (id: number) => opened.at(-1)?.id === id;

export const isFrontTrap = (id: number) => opened.findLast((layer) => layer.trap)?.id === id;
