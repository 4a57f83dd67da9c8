export interface Codec {
  encode(value: unknown): string;
  /** For messages that the other half of this program encoded. */
  decode<Message>(text: string): Message;
}

/**
 * JSON that keeps bytes, and undefined in lists, as they are. What JSON lacks travels as a text with a sign in front that
 * ordinary texts do not begin with. This function runs in the pages too, so it may use nothing from outside itself.
 */
export function makeCodec(toBase64: (bytes: Uint8Array) => string, fromBase64: (text: string) => Uint8Array): Codec {
  const sign = "\u0001";
  function pack(this: Record<string, unknown>, key: string, value: unknown): unknown {
    // A Buffer has already become a list of numbers in `value`.
    const original = this[key];
    if (original instanceof Uint8Array) return `${sign}b${toBase64(original)}`;
    if (original === undefined) return Array.isArray(this) ? `${sign}u` : undefined;
    return typeof value === "string" && value.startsWith(sign) ? `${sign}t${value}` : value;
  }
  function unpack(_key: string, value: unknown): unknown {
    if (typeof value !== "string" || !value.startsWith(sign)) return value;
    if (value[1] === "b") return fromBase64(value.slice(2));
    return value[1] === "t" ? value.slice(2) : undefined;
  }
  /** Nearly every message is, and is written several times faster without the replacer. */
  function isPlainJson(value: unknown, level: number): boolean {
    if (typeof value === "string") return !value.startsWith(sign);
    if (typeof value !== "object" || value === null) return true;
    // A record that contains itself ends here, and the replacer's walk names the fault.
    if (value instanceof Uint8Array || "toJSON" in value || level > 100) return false;
    const isList = Array.isArray(value);
    for (const item of isList ? value : Object.values(value))
      if ((isList && item === undefined) || !isPlainJson(item, level + 1)) return false;
    return true;
  }
  return {
    encode: (value) => (isPlainJson(value, 0) ? JSON.stringify(value) : JSON.stringify(value, pack)),
    // Nearly every message does without, and a plain parse is several times faster.
    decode: (text) => (text.includes("\\u0001") ? JSON.parse(text, unpack) : JSON.parse(text)),
  };
}
