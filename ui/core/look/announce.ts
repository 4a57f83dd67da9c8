export type Politeness = "polite" | "assertive";

export interface Announcement {
  politeness: Politeness;
  message: string;
  /** Rises by one each time, so that the same text said twice is spoken twice. */
  seq: number;
}

type Listener = (announcement: Announcement) => void;

const listeners = new Set<Listener>();
let seq = 0;

/** Has a screen reader say a text that nothing on the page takes the focus for. */
export function announce(text: string, politeness: Politeness = "polite"): void {
  const message = text.trim();
  if (!message) return;
  seq += 1;
  for (const listener of [...listeners]) listener({ politeness, message, seq });
}

export function subscribeAnnouncements(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
