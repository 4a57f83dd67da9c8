import { format } from "node:util";
import { afterEach, expect, it, vi } from "vitest";
import { registerSecret } from "./egress-guard";
import { log } from "./log";

const SECRET = "launch-credential-1";
registerSecret("cred", SECRET);

afterEach(() => void vi.restoreAllMocks());

/** What the log gives to the console, and the line that the console makes of it. */
function logged(...args: unknown[]): { args: unknown[]; line: string } {
  const spy = vi.spyOn(console, "warn").mockImplementation(() => {});
  log.warn(...args);
  const given = spy.mock.lastCall ?? [];
  return { args: given, line: format(...given) };
}

class Failure extends Error {
  override name = "Failure";
  request = { token: SECRET };
}

it.each<[string, unknown]>([
  ["a text", `token ${SECRET}`],
  ["its base64", Buffer.from(SECRET).toString("base64")],
  ["a record", { deep: { token: SECRET } }],
  ["a record beyond the console's depth", { a: { b: { c: { d: SECRET } } } }],
  ["bytes", { body: Buffer.from(SECRET) }],
  ["an error", new TypeError(`bad header ${SECRET}`)],
  ["an error in a record", { err: new Error(SECRET) }],
  ["a map", new Map([["token", SECRET]])],
  ["a set", new Set([SECRET])],
  ["headers", new Headers({ authorization: `Bearer ${SECRET}` })],
  ["an error's cause", new Error("failed", { cause: new Error(SECRET) })],
  ["an error's own field", new Failure("failed")],
])("a secret in %s does not reach the console", (_, value) => {
  const { line } = logged("[test] value:", value);
  expect(line).toContain("[test] value:");
  expect(line).not.toContain(SECRET);
  expect(line).not.toContain(Buffer.from(SECRET).toString("base64"));
});

it("an error that held one keeps its name, its text and its place in the code", () => {
  const { args } = logged(new TypeError(`bad header ${SECRET}`));
  expect(args[0]).toMatchObject({ name: "TypeError", message: "bad header [redacted:cred]" });
  expect(format(args[0])).toMatch(/TypeError\]?: bad header \[redacted:cred\]\n\s+at .*log\.test/);
});

it("clean values go out as they are", () => {
  const record = { agent: "mira" };
  const error = new Error("failed", { cause: record });
  expect(logged("[test]", record, error).args).toEqual(["[test]", record, error]);
  expect(logged(record).args[0]).toBe(record);
  expect(logged(error).args[0]).toBe(error);
});

it("a per cent sign in the first text is no place to fill", () => {
  expect(logged("[test] /%d1%81 is 100%", { a: 1 }).line).toBe("[test] /%d1%81 is 100% { a: 1 }");
  expect(logged("100%d").line).toBe("100%d");
});

it("a value that cannot be read does not fail the caller", () => {
  const hostile = {
    get [Symbol.toStringTag](): string {
      throw new Error("no");
    },
  };
  expect(() => logged(hostile)).not.toThrow();
});
