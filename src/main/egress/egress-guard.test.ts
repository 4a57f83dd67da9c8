/*
 * Checks a guard that searches outgoing text, payloads and request bodies for registered secret
 * values and for fields named like the admin credential, and the two helpers that make text fit
 * for logs. Registered values live in the guard's module and are not cleared between tests, so the
 * order matters: the payload tests rely on "8-chars!", which an earlier group registers. What the
 * guard cannot read is refused, not let through.
 */
import { Readable } from "node:stream";
import { describe, expect, it } from "vitest";
import {
  assertNoSecret,
  assertNoSecretFields,
  assertScannableBody,
  findSecretLeak,
  redactSecrets,
  registerSecret,
  safeStringify,
} from "./egress-guard";

/**
 * The blanks and the ampersand make the URI-encoded form differ from the raw one, so each form is
 * really tested by itself.
 */
const SECRET = "s3cret & value!";
registerSecret("first", SECRET);

const blocked = (detail: string) => `[egress-guard] blocked here: ${detail}`;
const FOUND = blocked('payload contains secret value "first"');

/**
 * Wraps the value in that many records: nested(2, x) is { inside: { inside: x } }.
 */
function nested(levels: number, inside: unknown): unknown {
  return levels === 0 ? inside : { inside: nested(levels - 1, inside) };
}

describe("registered values", () => {
  it("are found raw, URI-encoded and in base64, and in no longer text's base64", () => {
    expect(findSecretLeak(`Bearer ${SECRET}`)).toEqual({ label: "first" });
    expect(findSecretLeak("https://x.example/?t=s3cret%20%26%20value!")).toEqual({ label: "first" });
    expect(findSecretLeak(`Basic ${Buffer.from(SECRET).toString("base64")}`)).toEqual({ label: "first" });
    // Base64 turns three bytes at a time into four characters. One byte in front shifts every
    // group, so the secret's own base64 no longer occurs in the result.
    expect(findSecretLeak(Buffer.from(`x${SECRET}`).toString("base64"))).toBeNull();
    expect(findSecretLeak("")).toBeNull();
  });

  it("count from eight characters on", () => {
    // A value of seven characters is passed over without an error; it would match too much
    // ordinary text.
    registerSecret("short", "7-chars");
    registerSecret("long enough", "8-chars!");
    expect(findSecretLeak("7-chars")).toBeNull();
    expect(findSecretLeak("8-chars!")).toEqual({ label: "long enough" });
  });

  it("are replaced under their label, which keeps its place", () => {
    registerSecret("a", "old value of a");
    registerSecret("b", "value of b");
    registerSecret("a", "new value of a");
    expect(findSecretLeak("old value of a")).toBeNull();
    // Both values occur and b's stands first in the text, yet a is reported: replacing its value
    // kept its earlier place in the order of registration.
    expect(findSecretLeak("value of b, new value of a")).toEqual({ label: "a" });
  });

  it("that cannot be encoded are refused whole", () => {
    // Half of a surrogate pair makes URI encoding throw. The next check shows that the raw form
    // was not kept either, so a failed call leaves nothing half registered.
    expect(() => registerSecret("broken", "unpaired \ud800")).toThrow(URIError);
    expect(findSecretLeak("unpaired \ud800")).toBeNull();
  });

  it("are replaced in every form, and a label is no pattern", () => {
    // In a replacement string "$&" stands for the matched text, so a label used that way would put
    // the secret back into the output.
    registerSecret("$&", "dollar-value");
    expect(redactSecrets(`${SECRET} ${encodeURIComponent(SECRET)} dollar-value`)).toBe(
      "[redacted:first] [redacted:first] [redacted:$&]",
    );
  });
});

describe("payloads", () => {
  const circular: Record<string, unknown> = { ordinary: "x" };
  circular.self = circular;
  // A short Buffer usually lies inside a larger shared block, so the view below needs its offset
  // and length, while the block of bytes is made from a copy.
  const bytes = Buffer.from(`xx${SECRET}`);

  it.each<[string, unknown]>([
    ["a text", `x${SECRET}`],
    ["a field", { list: [{ note: SECRET }] }],
    ["a field's name", { [SECRET]: 1 }],
    ["a map", new Map([["x", SECRET]])],
    ["a set", new Set([SECRET])],
    ["bytes", { bytes }],
    ["a view onto bytes", new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength)],
    ["a block of bytes", new Uint8Array(bytes).buffer],
    ["headers", { headers: new Headers({ "x-debug": SECRET }) }],
    ["query parameters", new URLSearchParams({ t: SECRET })],
    ["a record that contains itself", { circular, note: SECRET }],
    ["an address object, whose text shows in JSON only", { link: new URL("https://x.example/?t=8-chars!") }],
  ])("with a secret in %s are refused", (_, payload) => {
    // The label is left open because the address holds another registered value than the other
    // rows.
    expect(() => assertNoSecretFields(payload, "here")).toThrow(/blocked here: payload contains secret value/);
  });

  it.each(["adminToken", "admin_token", "admin-token", "adminSecret", "ADMIN_SECRET", "AdminSecret"])(
    "with a filled field %s are refused, whatever it holds",
    (name) => {
      expect(() => assertNoSecretFields({ auth: { [name]: "x" } }, "here")).toThrow(
        blocked(`field "${name}" carries the admin credential`),
      );
      // An empty record still counts as a filled field, and a map's key counts as a field's name.
      // Null and empty text do not count as filled.
      expect(() => assertNoSecretFields(new Map([[name, {}]]), "here")).toThrow(name);
      expect(() => assertNoSecretFields({ [name]: null, more: { [name]: "" } }, "here")).not.toThrow();
    },
  );

  it("with a header of that name are refused", () => {
    // Headers puts names in lower case, so the message shows "admin-token" however it was written.
    expect(() => assertNoSecretFields([new Headers({ "Admin-Token": "x" })], "here")).toThrow(
      blocked('header "admin-token" carries the admin credential'),
    );
  });

  // xAdminToken and adminTokenId pass because the whole name has to match. Functions are not
  // called and symbol keys are not read, so the secrets there go unnoticed.
  it.each<[string, unknown]>([
    [
      "an event",
      { type: "tool", id: 7, agent: "mira", done: false, at: new Date(), xAdminToken: "x", adminTokenId: "x" },
    ],
    ["a record that contains itself", circular],
    ["functions", { run: () => SECRET, [Symbol("x")]: SECRET }],
    ["nothing", undefined],
  ])("without one pass: %s", (_, payload) => {
    expect(() => assertNoSecretFields(payload, "here")).not.toThrow();
  });

  it("are read down to 101 containers", () => {
    // 100 wrappers and the empty record inside make 101 containers; one wrapper more is refused,
    // because what lies deeper would go unread.
    expect(() => assertNoSecretFields(nested(100, {}), "here")).not.toThrow();
    expect(() => assertNoSecretFields(nested(101, {}), "here")).toThrow(
      blocked("payload nesting exceeds scan depth (fail closed)"),
    );
  });

  it.each([new Blob(["x"]), new FormData(), new ReadableStream(), Readable.from(["x"])])(
    "that only show while they are sent are refused: %s",
    (payload) => {
      expect(() => assertNoSecretFields({ payload }, "here")).toThrow(/unscannable \w+ body \(fail closed\)/);
    },
  );
});

describe("request bodies", () => {
  it("pass as text, bytes, parameters or nothing, unless they hold a secret", () => {
    for (const body of [null, undefined, "x", 7, Buffer.from("x"), new URLSearchParams({ q: "x" })])
      expect(() => assertScannableBody(body, "here")).not.toThrow();
    for (const body of [SECRET, Buffer.from(SECRET), new URLSearchParams({ q: SECRET })])
      expect(() => assertScannableBody(body, "here")).toThrow(/payload contains secret value/);
    expect(() => assertScannableBody(SECRET, "here")).toThrow(FOUND);
  });

  it("of any other kind are refused unread", () => {
    // Throws an error whose text does not match the expected refusal, so a guard that touches the
    // body fails the test.
    const unread = () => {
      throw new Error("the body was read");
    };
    // The type in the message must not come from the body's own constructor field, which holds the
    // secret here. A record without a prototype has no constructor to name. The stream's mark of 0
    // keeps it from pulling as soon as it is made.
    const bodies: [unknown, string][] = [
      [{ toString: unread }, "Object"],
      [Object.create(null), "object"],
      [{ constructor: { name: SECRET } }, "Object"],
      [new Blob(["x"]), "Blob"],
      [new FormData(), "FormData"],
      [new ReadableStream({ pull: unread }, { highWaterMark: 0 }), "ReadableStream"],
      [{ [Symbol.asyncIterator]: unread }, "Object"],
      [["x"], "Array"],
      [unread, "Function"],
    ];
    for (const [body, type] of bodies)
      expect(() => assertScannableBody(body, "here")).toThrow(blocked(`unscannable ${type} body (fail closed)`));
  });
});

it("a refusal names the label and carries its code, never the value", () => {
  try {
    assertNoSecret(`x ${SECRET}`, "here");
    // This throws into the catch below, where its error lacks the expected code, so a guard that
    // lets the text pass still fails the test.
    expect.unreachable();
  } catch (error) {
    expect(error).toMatchObject({ code: "EGRESS_GUARD_VIOLATION", message: FOUND });
  }
});

describe("the log's JSON", () => {
  // Stands twice in one list without forming a circle; the second place still prints as
  // "[Circular]", since any record met before is marked so.
  const shared = { name: "x" };
  const circular: Record<string, unknown> = { bytes: Buffer.from("text") };
  circular.self = circular;

  // JSON cannot hold a bigint, so the value's plain text is used. A record without a prototype has
  // no such text either and ends as "[unprintable]", so logging does not throw.
  it.each<[unknown, string]>([
    [Buffer.from("text"), '"text"'],
    [circular, '{"bytes":"text","self":"[Circular]"}'],
    [[shared, shared], '[{"name":"x"},"[Circular]"]'],
    [{ at: new Date(0) }, '{"at":"1970-01-01T00:00:00.000Z"}'],
    [undefined, ""],
    [() => 1, ""],
    [{ big: 1n }, "[object Object]"],
    [Object.assign(Object.create(null), { big: 1n }), "[unprintable]"],
  ])("%# is %s", (value, text) => {
    expect(safeStringify(value)).toBe(text);
  });
});
