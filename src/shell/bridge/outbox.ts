/** Once this much waits, it leaves at once: a busy host would otherwise keep it until its event loop turns. */
const FULL_PARCEL = 64 * 1024;
/** What a page that has fallen behind is sent at most before it answers. */
const MOST_UNDER_WAY = 64;
/** In characters. The page stands still while it takes one, and answers its user before the next. */
const PIECE = 512 * 1024;

function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (let at = 0; at < text.length; at += PIECE) pieces.push(text.slice(at, at + PIECE));
  return pieces;
}

/** The messages of one document, which reach it in their order and many at a time. */
export class Outbox {
  private waiting: string[][] = [[]];
  private size = 0;
  private underWay = 0;
  private isAwaited = false;
  /** A parcel of several pieces that is on its way. All others keep behind it. */
  private long: Promise<void> | null = null;

  /** `deliver` runs an expression in the document. */
  constructor(
    private readonly receiver: string,
    private readonly deliver: (expression: string) => Promise<unknown>,
  ) {}

  /**
   * Takes a message that is encoded. An answer ends its parcel: the page acts on it a moment later, and a push in the same
   * parcel would overtake it.
   */
  add(message: string, isAnswer = false): void {
    this.waiting.at(-1)?.push(message);
    if (isAnswer) this.waiting.push([]);
    this.size += message.length;
    if (this.size >= FULL_PARCEL && this.underWay < MOST_UNDER_WAY) this.flush();
    else if (!this.isAwaited && !this.underWay) {
      this.isAwaited = true;
      setImmediate(() => {
        this.isAwaited = false;
        this.flush();
      });
    }
  }

  private flush(): void {
    const parcels = this.waiting.filter((messages) => messages.length);
    this.waiting = [[]];
    this.size = 0;
    for (const parcel of parcels) this.send(parcel.join());
  }

  private send(parcel: string): void {
    this.underWay++;
    const pieces = piecesOf(`[${parcel}]`);
    const sending = this.long ? this.long.then(() => this.sendPieces(pieces)) : this.sendPieces(pieces);
    if (this.long || pieces.length > 1) this.long = sending;
    void sending.then(() => {
      if (this.long === sending) this.long = null;
      this.underWay--;
      if (!this.underWay) this.flush();
    });
  }

  private async sendPieces(pieces: readonly string[]): Promise<void> {
    for (const [place, piece] of pieces.entries()) {
      // JSON is full of double quotes, which between single ones need no further signs.
      const literal = /[\\']/.test(piece) ? piece.replace(/[\\']/g, "\\$&") : piece;
      const isLast = place === pieces.length - 1;
      await this.deliver(`${this.receiver}('${literal}', ${isLast})`).catch(() => {});
    }
  }
}
