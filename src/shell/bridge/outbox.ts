/** Once this much waits, it leaves at once: a busy host would otherwise keep it until its event loop turns. */
const FULL_PARCEL = 64 * 1024;
/** What a page that has fallen behind is sent at most before it answers. */
const MOST_UNDER_WAY = 64;

/** The messages of one document, which reach it in their order and many at a time. */
export class Outbox {
  private waiting: string[][] = [[]];
  private size = 0;
  private underWay = 0;
  private isAwaited = false;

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
    // JSON is full of double quotes, which between single ones need no further signs.
    const literal = /[\\']/.test(parcel) ? parcel.replace(/[\\']/g, "\\$&") : parcel;
    const settle = () => {
      this.underWay--;
      if (!this.underWay) this.flush();
    };
    this.deliver(`${this.receiver}('[${literal}]')`).then(settle, settle);
  }
}
