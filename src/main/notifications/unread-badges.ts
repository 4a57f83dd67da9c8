import { endsAtQuit } from "../boot/lifetimes";
import { REFRESH_INTERVAL_MS } from "./unread-total";

const REPAINT_MS = 5_000;

export interface UnreadCounter {
  total(): number;
  refresh(options?: { force?: boolean }): Promise<boolean>;
  settled(): Promise<void>;
  isDoubtful(): boolean;
  markRead(slug: string): Promise<boolean>;
  reset(): void;
  isNew(slug: string): boolean;
  forget(slug: string): void;
}

export interface UnreadBadges {
  onRead(slug: string): void;
  onConnect(slug: string): void;
  onReconnect(): void;
  onReset(): void;
  onStranger(slug: string): void;
  onWindowFocus(): void;
  start(): void;
  stop(): void;
}

/** Keeps the tray and the taskbar at the counter's total. */
export function createUnreadBadges(counter: UnreadCounter, paint: (total: number) => void): UnreadBadges {
  let timers: NodeJS.Timeout[] = [];
  const repaint = () => paint(counter.total());
  /** What is known at once is shown at once; the engine's answer follows, unless it has been asked again meanwhile. */
  const repaintAround = (answer: Promise<unknown>) => {
    repaint();
    void answer.then(counter.settled).then(repaint);
  };

  const badges: UnreadBadges = {
    onRead: (slug) => repaintAround(counter.markRead(slug)),
    /** What was written in a new channel before its socket was there is told of by the engine's answer. */
    onConnect(slug) {
      if (counter.isNew(slug)) badges.onReconnect();
    },
    onReconnect: () => repaintAround(counter.refresh({ force: true })),
    /** Comes with a sign-out, and before a sign-in, whose credentials are there a moment later. */
    onReset() {
      counter.reset();
      repaint();
      queueMicrotask(() => repaintAround(counter.refresh({ force: true })));
    },
    onStranger: counter.forget,
    onWindowFocus: () => repaintAround(counter.refresh()),
    /** It runs even when the launch began signed out: a later sign-in then needs nothing more. */
    start() {
      badges.stop();
      endsAtQuit("timers", "unread badges", badges.stop);
      timers = [
        setInterval(() => (counter.isDoubtful() ? repaintAround(counter.refresh()) : repaint()), REPAINT_MS),
        setInterval(() => repaintAround(counter.refresh()), REFRESH_INTERVAL_MS),
      ];
      repaintAround(counter.refresh());
    },
    stop() {
      for (const timer of timers) clearInterval(timer);
      timers = [];
    },
  };
  return badges;
}
