import { listenerSet } from "../listener-set";
export type Politeness = "polite" | "assertive";

export interface Announcement {
  politeness: Politeness;
  message: string;
  /** Rises by one each time, so that the same text said twice is spoken twice. */
  seq: number;
}

const announcements = listenerSet<[Announcement]>();
let seq = 0;

/** Has a screen reader say a text that nothing on the page takes the focus for. */
export function announce(text: string, politeness: Politeness = "polite"): void {
  const message = text.trim();
  if (!message) return;
  seq += 1;
  announcements.tell({ politeness, message, seq });
}

export const subscribeAnnouncements = announcements.add;
