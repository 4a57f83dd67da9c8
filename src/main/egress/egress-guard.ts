import { Readable } from "node:stream";

const MIN_SECRET_LENGTH = 8;
const MAX_SCAN_DEPTH = 100;
const SECRET_FIELD_RE = /^admin[-_]?(?:token|secret)$/i;

/** Label to the texts in which its value could leave: as it is, URI-encoded, in base64. */
const registry = new Map<string, string[]>();

export class EgressGuardViolation extends Error {
  readonly code = "EGRESS_GUARD_VIOLATION";

  constructor(context: string, detail: string) {
    super(`[egress-guard] blocked ${context}: ${detail}`);
    this.name = "EgressGuardViolation";
  }
}

/** From now on the value cannot leave the process. A short value is ignored: it would match ordinary text. */
export function registerSecret(label: string, value: unknown): void {
  if (typeof value !== "string" || value.length < MIN_SECRET_LENGTH) return;
  const forms = [value, encodeURIComponent(value), Buffer.from(value, "utf8").toString("base64")];
  registry.set(label, [...new Set(forms)]);
}

export function findSecretLeak(text: unknown): { label: string } | null {
  if (typeof text !== "string" || !text) return null;
  for (const [label, forms] of registry) if (forms.some((form) => text.includes(form))) return { label };
  return null;
}

export function assertNoSecret(text: unknown, context: string): void {
  const leak = findSecretLeak(String(text ?? ""));
  if (leak) throw new EgressGuardViolation(context, `payload contains secret value "${leak.label}"`);
}

export function redactSecrets(text: string): string;
export function redactSecrets(text: unknown): unknown;
export function redactSecrets(text: unknown): unknown {
  if (typeof text !== "string" || !text) return text;
  let redacted = text;
  for (const [label, forms] of registry)
    for (const form of forms) redacted = redacted.replaceAll(form, () => `[redacted:${label}]`);
  return redacted;
}

export function bytesToText(value: unknown): string | null {
  if (ArrayBuffer.isView(value)) return Buffer.from(value.buffer, value.byteOffset, value.byteLength).toString("utf8");
  if (value instanceof ArrayBuffer || value instanceof SharedArrayBuffer) return Buffer.from(value).toString("utf8");
  return null;
}

/** What a value says once it is sent, or null when it is none of the kinds that leave as one known text. */
function scannableText(value: unknown): string | null {
  if (typeof value === "string") return value;
  if (typeof value === "number" || typeof value === "boolean" || typeof value === "bigint") return String(value);
  // Their serialised form writes "!" or a blank in a way of its own, so the plain texts are looked at too.
  if (value instanceof URLSearchParams) return [value, ...[...value].flat()].join("\n");
  return bytesToText(value);
}

function unscannable(value: unknown, context: string): EgressGuardViolation {
  // The prototype's constructor, since the payload's own field of that name could hold anything.
  const typeName: unknown = Object.getPrototypeOf(value)?.constructor?.name;
  const type = typeof typeName === "string" && typeName ? typeName : typeof value;
  return new EgressGuardViolation(context, `unscannable ${type} body (fail closed)`);
}

/** For a request body: only what can be read here as exactly the bytes that will be sent may pass. */
export function assertScannableBody(body: unknown, context: string): void {
  if (body === null || body === undefined) return;
  const text = scannableText(body);
  if (text === null) throw unscannable(body, context);
  assertNoSecret(text, context);
}

/** A list, or a record as JSON gives it: most of what is looked through, and none of the special kinds. */
function isPlain(value: object): boolean {
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
}

function isStreamLike(value: object): boolean {
  return (
    value instanceof Blob || value instanceof ReadableStream || value instanceof Readable || value instanceof FormData
  );
}

/** Looks through a payload of any shape for registered values and for fields named for the admin credential. */
export function assertNoSecretFields(payload: unknown, context: string): void {
  const visited = new Set<object>();

  const checkName = (kind: "field" | "header", name: unknown, value: unknown): void => {
    if (typeof name !== "string") return;
    if (value && SECRET_FIELD_RE.test(name))
      throw new EgressGuardViolation(context, `${kind} "${name}" carries the admin credential`);
    assertNoSecret(name, context);
  };

  const scan = (value: unknown, level: number): void => {
    if (value === null || value === undefined) return;
    if (typeof value !== "object" || !isPlain(value)) {
      const text = scannableText(value);
      if (text !== null) assertNoSecret(text, context);
      if (text !== null || typeof value !== "object") return;
      if (value instanceof Headers) {
        for (const [name, header] of value) {
          checkName("header", name, header);
          assertNoSecret(header, context);
        }
        return;
      }
      if (isStreamLike(value)) throw unscannable(value, context);
    }
    if (visited.has(value)) return;
    visited.add(value);
    if (level > MAX_SCAN_DEPTH)
      throw new EgressGuardViolation(context, "payload nesting exceeds scan depth (fail closed)");
    if (value instanceof Set) {
      for (const element of value) scan(element, level + 1);
      return;
    }
    const entries: Iterable<[unknown, unknown]> = value instanceof Map ? value : Object.entries(value);
    for (const [name, field] of entries) {
      checkName("field", name, field);
      scan(field, level + 1);
    }
    // What crosses to a page is JSON, and a URL, for one, shows its text only there.
    if ("toJSON" in value && typeof value.toJSON === "function") scan(value.toJSON(), level + 1);
  };

  scan(payload, 0);
}

/** JSON text for the log: bytes as their text, a container met again as "[Circular]". */
export function safeStringify(value: unknown): string {
  const written = new Set<unknown>();
  try {
    const json: string | undefined = JSON.stringify(value, function (this: object, key, field: unknown) {
      // Before its toJSON: a byte buffer would arrive here as a list of numbers.
      const original: unknown = Reflect.get(this, key);
      const bytes = bytesToText(original);
      if (bytes !== null) return bytes;
      if (typeof field !== "object" || field === null) return field;
      if (written.has(original)) return "[Circular]";
      written.add(original);
      return field;
    });
    return json ?? "";
  } catch {
    return plainText(value);
  }
}

function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return "[unprintable]";
  }
}
