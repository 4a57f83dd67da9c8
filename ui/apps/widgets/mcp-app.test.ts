/*
 * Tests the checks on an app's resource, the rewriting of its HTML, the answers of the message
 * bridge and the reading of tool results. The refusals are made by changing one field of a valid
 * resource. The bridge needs neither a frame nor a clock here, since messages, state and times are
 * passed in as plain values.
 */
import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import { createMcpAppBridgeState, handleMcpAppMessage } from "./mcp-app-bridge";
import { sanitizeMcpAppDocument, validateMcpAppResource, verifyMcpAppResourceHash } from "./mcp-app-resource";
import { toolResultNotification, toResultPayload } from "./tool-result-payload";

/**
 * The `ä` takes two bytes in UTF-8, so the hash matches only if both sides encode the text the
 * same way.
 */
const html = "<p>ä</p>";
const resource = {
  appId: "notes",
  appName: "Notes",
  appVersion: "1",
  publisherId: "acme",
  resourceUri: "ui://notes/home",
  mimeType: "text/html;profile=mcp-app",
  html,
  sha256: createHash("sha256").update(html).digest("hex"),
  csp: { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] },
};

it("takes a whole resource, and none that was changed behind its hash", async () => {
  const taken = validateMcpAppResource({ resource }, "notes", "UI://Notes/home");
  await verifyMcpAppResourceHash(taken);
  await expect(verifyMcpAppResourceHash({ ...taken, html: `${html} ` })).rejects.toThrow("integrity check");
});

// Validation stops at the first rule that fails, so each row breaks one rule and keeps the earlier
// ones. The `é` row has 1,048,577 characters, which is within the limit as a length, but 2,097,154
// bytes, two too many, so it is the byte count that refuses it.
it.each([
  [{ appId: "other" }, "wrong app identity"],
  [{ publisherId: "" }, "signed identity metadata"],
  [{ resourceUri: "ui://Notes/home" }, "invalid ui:// resource URI"],
  [{ resourceUri: "ui://notes:80/home" }, "invalid ui:// resource URI"],
  [{ resourceUri: "ui://notes/else" }, "does not match the installed manifest"],
  [{ mimeType: "text/html" }, "must use text/html;profile=mcp-app"],
  [{ html: "a\0b" }, "body is invalid"],
  [{ html: "é".repeat(1024 * 1024 + 1) }, "exceeds the 2 MiB client limit"],
  [{ sha256: "AB" }, "hash is invalid"],
  [{ csp: undefined }, "missing its enforced CSP policy"],
  [{ csp: { ...resource.csp, scriptDomains: [] } }, "unsupported CSP field scriptDomains"],
  [{ csp: { ...resource.csp, connectDomains: ["https://a.example"] } }, "connectDomains is unavailable"],
  [{ prefersBorder: "no" }, "border preference is invalid"],
])("refuses a resource with %o", (change, failure) => {
  const answer = { resource: { ...resource, ...change } };
  expect(() => validateMcpAppResource(answer, "notes", "ui://notes/home")).toThrow(failure);
});

it("puts its policy first, and takes out what could weaken it or lead elsewhere", () => {
  // The capital in `Referrer` and the space before `refresh` need names to be trimmed and compared
  // without regard to case.
  const hostile = `<base href="https://a.example"><meta name="Referrer" content="unsafe-url">
    <meta http-equiv=" refresh" content="0;url=https://a.example"><meta http-equiv="Content-Security-Policy" content="default-src *"><b>hi</b>`;
  const cleaned = sanitizeMcpAppDocument(hostile);
  expect(cleaned).not.toContain("a.example");
  expect(cleaned).not.toContain("default-src *");
  expect(cleaned).toMatch(
    /^<!doctype html>\n<html><head><meta http-equiv="Content-Security-Policy" content="default-src 'none'/,
  );
  expect(cleaned).toContain("<b>hi</b>");
});

const context = {
  theme: "light",
  locale: "en",
  timeZone: "UTC",
  maxWidth: 100,
  maxHeight: 480,
  minHeight: 56,
} as const;
const rpc = (fields: object) => ({ jsonrpc: "2.0", ...fields });
const hello = rpc({
  id: 1,
  method: "ui/initialize",
  params: { protocolVersion: "2026-01-26", appCapabilities: {} },
});
const ready = rpc({ method: "ui/notifications/initialized" });

/** What comes of the last of several messages. */
function say(...messages: unknown[]) {
  // Each call starts from a new state, so a row that needs the handshake has to send `hello` and
  // `ready` itself.
  const state = createMcpAppBridgeState();
  return messages.map((message) => handleMcpAppMessage(message, state, context, 1000)).at(-1);
}

const nested = (levels: number): unknown => (levels ? { in: nested(levels - 1) } : 1);
/**
 * Nineteen lists of ten references each take little memory, but written out they would hold 10 to
 * the 19th strings.
 */
const shared = (): unknown => {
  let part: unknown = "x";
  for (let level = 0; level < 19; level++) part = Array(10).fill(part);
  return part;
};
const circle: Record<string, unknown> = {};
circle["self"] = circle;

it.each([
  ["a batch", [[ready]], { error: { code: -32600 }, id: null }],
  ["another version", [{ jsonrpc: "1.0", id: 7, method: "ping" }], { error: { code: -32600 }, id: 7 }],
  ["an id that is none", [rpc({ id: {}, method: "ping" })], { error: { code: -32600 }, id: null }],
  ["a call before the handshake", [rpc({ id: 2, method: "ping" })], { error: { code: -32002 }, id: 2 }],
  ["another protocol", [rpc({ id: 1, method: "ui/initialize", params: {} })], { error: { code: -32602 } }],
  ["a second handshake", [hello, hello], { error: { message: "MCP App is already initialized" } }],
  ["ping", [hello, ready, rpc({ id: "p", method: "ping" })], { id: "p", result: {} }],
  ["a call to a tool", [hello, ready, rpc({ id: 3, method: "tools/call" })], { error: { code: -32601 }, id: 3 }],
])("answers %s", (_, messages, response) => {
  expect(say(...messages)).toMatchObject({ kind: "response", response });
});

// The bounds come from `context`: 10,000 is cut to 480, 0 is raised to 56, and 200.4 becomes 200.
it.each([
  [10_000, 480],
  [0, 56],
  [200.4, 200],
])("gives a widget that wants %i px its height within bounds", (height, given) => {
  const wish = rpc({ method: "ui/notifications/size-changed", params: { height } });
  expect(say(hello, ready, wish)).toEqual({ kind: "height", height: given });
});

// Depth is judged first, then an estimate of the size, and only then is the message written down.
// So 21 levels fail against a limit of 20, and the huge list and the buffer fail without being
// turned into text. The 33,000 `ä` pass the estimate, which counts characters, and fail as 66,000
// bytes against 65,536.
it.each([
  ["nested too deep", nested(21), "message nesting exceeded the safety limit."],
  ["in a circle", circle, "message nesting exceeded the safety limit."],
  ["small, and endless once written down", shared(), "message exceeded the 64 KiB safety limit."],
  ["too long", "ä".repeat(33_000), "message exceeded the 64 KiB safety limit."],
  ["a huge empty list", new Array(4_000_000_000), "message exceeded the 64 KiB safety limit."],
  ["a buffer", new Uint8Array(50_000_000), "message exceeded the 64 KiB safety limit."],
  ["not to be written down", { n: 1n }, "message was not serializable."],
])("breaks off with a message that is %s", (_, message, text) => {
  expect(say(message)).toEqual({ kind: "fatal", text: `MCP App bridge stopped: ${text}` });
});

it("breaks off at the 61st message within ten seconds", () => {
  const state = createMcpAppBridgeState();
  const send = (now: number) => handleMcpAppMessage(ready, state, context, now);
  for (let count = 0; count < 60; count++) expect(send(1000 + count)).toBeNull();
  // The message from 1000 is ten seconds old by now and no longer counts, which leaves room for
  // this one; the next at the same time is the 61st in the window.
  expect(send(11_000)).toBeNull();
  expect(send(11_000)).toMatchObject({ kind: "fatal", text: expect.stringContaining("rate exceeded 60") });
});

const inEnvelope = (value: unknown) => {
  const marker = "<<<UNTRUSTED_DATAXXX>>>";
  return `Found:\n${marker}\n${JSON.stringify(value)}\n${marker}\n`;
};
const titled = Array(50).fill({ title: "a" });

// The texts of the tool server are joined with a line break before parsing, so JSON split over two
// entries still reads as one list. Of the scores, 1.7 is cut to 1, 0.12345 is rounded to 0.123,
// and the negative one is left out.
it.each([
  ["an envelope", inEnvelope({ data: { results: [{ name: " b\u0007 ", score: 1.7 }] } }), [{ title: "b", score: 1 }]],
  [
    "texts of a tool server",
    { content: [{ text: "[" }, {}, { text: '{"title":"c","score":0.12345}]' }] },
    [{ title: "c", score: 0.123 }],
  ],
  [
    "a score below nothing",
    JSON.stringify([{ title: "d", score: -0.2, tags: ["x", " ", 1] }]),
    [{ title: "d", tags: ["x"] }],
  ],
  ["a long list", JSON.stringify(titled), Array(20).fill({ title: "a" })],
])("reads the results in %s", (_, result, items) => {
  expect(toResultPayload(result, { query: " frost " })).toEqual({ schema: "qor.results.v1", items, query: "frost" });
});

// At most three keys are followed, so a list behind four is not found. The 40 blank entries use up
// all that are looked at, and the titled ones after them do not count. The long marker is a single
// line, so it makes no envelope and fails as JSON.
it.each([
  ["empty", '{"items":[]}'],
  ["unrecognised", '{"data":{"data":{"data":{"data":[1]}}}}'],
  ["unrecognised", JSON.stringify([...Array(40).fill({}), ...titled])],
  ["unrecognised", `<<<UNTRUSTED_DATA${"X".repeat(500_000)}>>>`],
  ["unrecognised", 5],
])("tells %s results apart", (kind, result) => {
  expect(toResultPayload(result, null)).toBe(kind);
});

it("sends no notification that would be too large", () => {
  const payload = (summary: string) => ({ schema: "qor.results.v1", items: [{ title: "a", summary }] }) as const;
  expect(toolResultNotification(payload(""))).toMatchObject({ params: { content: [{ text: "1 result" }] } });
  // 25,000 `ä` take 50,000 bytes, over the limit of 49,152, though their number is below it.
  expect(toolResultNotification(payload("ä".repeat(25_000)))).toBeNull();
});
