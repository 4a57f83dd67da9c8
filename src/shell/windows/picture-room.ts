import { PIECE } from "../browser/read-stream";

/** In bytes. Each picture alone may have half of it. */
const MOST_TOGETHER = 64 * 2 ** 20;
/** For the next piece of a picture that others wait for. */
const PATIENCE_MS = 20_000;

/** The oldest first: it always gets on. */
const taken = new Set<PictureRoom>();
let waiting: (() => void)[] = [];

/** What a picture on its way through the host takes of its memory. Hundreds may come at once, and some never end. */
export class PictureRoom {
  private bytes = 0;
  private giveUp = (_why: Error) => {};
  /** Fails when others have waited too long for it. */
  readonly lost = new Promise<never>((_, reject) => {
    this.giveUp = reject;
  });

  private readonly piece: number;

  /** A gallery on a slow line has many small ones on their way. */
  constructor(length = PIECE) {
    this.piece = Math.min(length, PIECE);
    this.lost.catch(() => {});
    taken.add(this);
  }

  private get isOldest(): boolean {
    return taken.values().next().value === this;
  }

  /** Resolves when there is room for another piece. */
  async takeMore(): Promise<void> {
    const together = () => [...taken].reduce((sum, { bytes }) => sum + bytes, this.piece);
    while (!this.isOldest && together() > MOST_TOGETHER) await this.wait();
    this.bytes += this.piece;
  }

  private wait(): Promise<void> {
    const [oldest] = taken;
    const before = oldest?.bytes;
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        if (oldest?.bytes === before) oldest?.giveUp(new Error("Nothing more comes of this picture"));
        resolve();
      }, PATIENCE_MS);
      waiting.push(() => {
        clearTimeout(timer);
        resolve();
      });
    });
  }

  /** It is where it belongs, or nobody wants it any more. */
  leave(): void {
    taken.delete(this);
    const all = waiting;
    waiting = [];
    for (const goOn of all) goOn();
  }
}
