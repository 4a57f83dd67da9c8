/** A value that carries its own type. */
export class Variant {
  constructor(
    readonly signature: string,
    readonly value: unknown,
  ) {}
}

export type Properties = { [name: string]: Variant };

/**
 * Types missing here fall back to 4: an array such as "a{sv}" begins with its own four-byte
 * length, so it aligns like a "u", whatever its elements need.
 */
const ALIGNMENT: { [type: string]: number } = { y: 1, g: 1, v: 1, n: 2, q: 2, x: 8, t: 8, d: 8, "(": 8, "{": 8 };
const alignmentOf = (type: string) => ALIGNMENT[type.charAt(0)] ?? 4;

/** "a{sv}i(ii)" → "a{sv}", "i", "(ii)" */
export function completeTypes(signature: string): string[] {
  const types: string[] = [];
  for (let start = 0; start < signature.length; ) {
    let end = start;
    // Leading "a" signs belong to the type after them, so "aas" stays one piece. In "a{sv}i", end
    // moves to 1, the braces take depth to 1 and back to 0, and slice(0, 5) gives "a{sv}"; the
    // next round starts at "i".
    while (signature[end] === "a") end++;
    let depth = 0;
    do {
      if ("({".includes(signature.charAt(end))) depth++;
      if (")}".includes(signature.charAt(end))) depth--;
      end++;
    } while (depth > 0);
    types.push(signature.slice(start, end));
    start = end;
  }
  return types;
}

/** Lays values out as the bus wants them: little-endian, each aligned to its own size. */
export class BusWriter {
  private readonly parts: Buffer[] = [];
  /**
   * Kept equal to the summed size of parts, since padding is counted from the start of this
   * writer.
   */
  length = 0;

  private push(bytes: Buffer): void {
    this.parts.push(bytes);
    this.length += bytes.length;
  }

  align(size: number): void {
    // The outer remainder turns a full step into none: at length 5 a size of 4 gives 3 bytes, at
    // length 8 it gives 0 rather than 4.
    const gap = (size - (this.length % size)) % size;
    if (gap) this.push(Buffer.alloc(gap));
  }

  private number(size: number, fill: (bytes: Buffer) => void): void {
    this.align(size);
    const bytes = Buffer.alloc(size);
    fill(bytes);
    this.push(bytes);
  }

  uint32(value: number): void {
    this.number(4, (bytes) => bytes.writeUInt32LE(value));
  }

  write(type: string, value: unknown): void {
    const kind = type.charAt(0);
    if (kind === "y") this.push(Buffer.from([Number(value)]));
    else if (kind === "b") this.uint32(value ? 1 : 0);
    else if (kind === "u") this.uint32(Number(value));
    else if (kind === "i") this.number(4, (bytes) => bytes.writeInt32LE(Number(value)));
    else if (kind === "x" || kind === "t") this.number(8, (bytes) => bytes.writeBigInt64LE(BigInt(Number(value))));
    else if (kind === "d") this.number(8, (bytes) => bytes.writeDoubleLE(Number(value)));
    else if (kind === "s" || kind === "o") {
      // The bus ends the connection of a program that has one within a text.
      const text = Buffer.from(String(value).replaceAll("\0", ""));
      // Counts UTF-8 bytes, not characters, and leaves out the closing zero byte: "é" is written
      // as length 2 followed by three bytes.
      this.uint32(text.length);
      this.push(Buffer.concat([text, Buffer.alloc(1)]));
    } else if (kind === "g") {
      const text = Buffer.from(String(value));
      this.push(Buffer.concat([Buffer.from([text.length]), text, Buffer.alloc(1)]));
    } else if (kind === "v" && value instanceof Variant) {
      // The signature goes first, because a reader learns from it how to align and read the value
      // behind it.
      this.write("g", value.signature);
      this.write(value.signature, value.value);
    } else if (kind === "a") this.writeArray(type.slice(1), value);
    else if ((kind === "(" || kind === "{") && Array.isArray(value)) {
      this.align(8);
      // Members are matched by position. Dictionary entries come from Object.entries as [key,
      // value] pairs, so they pass through here just like structures.
      completeTypes(type.slice(1, -1)).forEach((inner, at) => {
        this.write(inner, value[at]);
      });
    } else throw new Error(`The message bus has no form for ${type}`);
  }

  private writeArray(inner: string, value: unknown): void {
    const items = inner.startsWith("{") ? Object.entries(value ?? {}) : Array.isArray(value) ? value : [];
    // A placeholder, as the size is known only after the items are written. Padding is pushed
    // before the number, so the last part is the length itself.
    this.uint32(0);
    const length = this.parts[this.parts.length - 1];
    // This padding is written even for an empty array and is not part of the length: an empty
    // "a{sv}" at offset 0 takes 4 bytes of length and 4 of padding, and its length stays 0.
    this.align(alignmentOf(inner));
    const start = this.length;
    for (const item of items) this.write(inner, item);
    // Patches the buffer already held in parts, which works because bytes() joins them only later.
    // Two "i" items give 8.
    length?.writeUInt32LE(this.length - start);
  }

  bytes(): Buffer {
    return Buffer.concat(this.parts);
  }
}

export class BusReader {
  constructor(
    private readonly bytes: Buffer,
    private at = 0,
    private readonly isLittle = true,
  ) {}

  align(size: number): void {
    // Moves on to the next multiple and stays put when already on one: 5 becomes 8 for a size of
    // 4, 8 remains 8.
    this.at = Math.ceil(this.at / size) * size;
  }

  private take(size: number): Buffer {
    this.align(size);
    const part = this.bytes.subarray(this.at, this.at + size);
    this.at += size;
    // Turning big-endian bytes round lets read() use little-endian getters alone. The copy is
    // needed because reverse() works in place and would alter the message itself.
    return this.isLittle ? part : Buffer.from(part).reverse();
  }

  private text(length: number): string {
    const text = this.bytes.toString("utf8", this.at, this.at + length);
    this.at += length + 1;
    return text;
  }

  read(type: string): unknown {
    const kind = type.charAt(0);
    if (kind === "y") return this.take(1).readUInt8();
    if (kind === "b") return this.take(4).readUInt32LE() === 1;
    if (kind === "n") return this.take(2).readInt16LE();
    if (kind === "q") return this.take(2).readUInt16LE();
    if (kind === "i") return this.take(4).readInt32LE();
    if (kind === "u" || kind === "h") return this.take(4).readUInt32LE();
    if (kind === "x") return Number(this.take(8).readBigInt64LE());
    if (kind === "t") return Number(this.take(8).readBigUInt64LE());
    if (kind === "d") return this.take(8).readDoubleLE();
    if (kind === "s" || kind === "o") return this.text(this.take(4).readUInt32LE());
    if (kind === "g") return this.text(this.take(1).readUInt8());
    // Gives the bare value, not a Variant, so nested variants come out fully unwrapped.
    if (kind === "v") return this.read(String(this.read("g")));
    if (kind === "a") return this.readArray(type.slice(1));
    this.align(8);
    return completeTypes(type.slice(1, -1)).map((inner) => this.read(inner));
  }

  private readArray(inner: string): unknown {
    const length = this.take(4).readUInt32LE();
    this.align(alignmentOf(inner));
    // Taken after the alignment, since the length does not count the padding before the first
    // item.
    const end = this.at + length;
    const items: unknown[] = [];
    while (this.at < end) items.push(this.read(inner));
    if (!inner.startsWith("{")) return items;
    return Object.fromEntries(items.map((item) => (Array.isArray(item) ? [String(item[0]), item[1]] : [])));
  }
}
