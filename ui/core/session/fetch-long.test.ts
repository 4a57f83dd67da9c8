/*
 * Sets `fetchLong` between a fake engine and a fake host whose pieces are scripted, and checks
 * which of the two serves a request and how a failure or an abort comes out. The engine's address
 * has to be on the global object before the module is imported, because the API base is worked out
 * once while it loads; hence the import in the middle. Each test then installs its own host, while
 * the engine's answer is set afresh before it.
 */
import type { LongAnswerHead, LongAnswerRequest } from "@shared/bridge";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "./testing/fake-engine";
import { installFakeHost } from "./testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
const { fetchLong } = await import("./fetch-long");
afterAll(engine.stop);

const CHAT = `${engine.url}/api/chat/almanac`;
const turn = { method: "POST", headers: { Authorization: "Bearer t" }, body: "{}" };
const head: LongAnswerHead = { status: 200, headers: [["x-sign", "yes"]] };

/** Gives the pieces one by one, then never answers again. */
function host(pieces: (string | null | Error)[], opened: LongAnswerHead | null | Error = head) {
  const openAnswer = vi.fn(async (_id: string, _request: LongAnswerRequest) => {
    if (opened instanceof Error) throw opened;
    return opened;
  });
  const readAnswer = async () => {
    // After the last piece a read stays open, so a test that wants the answer to end must list
    // `null` itself.
    const piece = pieces.length ? pieces.shift() : await new Promise<null>(() => {});
    if (piece instanceof Error) throw piece;
    return piece ?? null;
  };
  const leaveAnswer = vi.fn(async (_id: string) => ({ ok: true }) as const);
  installFakeHost({ openAnswer, readAnswer, leaveAnswer });
  return { openAnswer, leaveAnswer };
}

beforeEach(() => engine.answer(() => ({ text: "from the engine" })));

it("has the host hold the connection, and gives the answer as it comes", async () => {
  const { openAnswer } = host(["Grü", "ße", null]);
  const response = await fetchLong(CHAT, turn);
  expect([response.status, response.headers.get("x-sign")]).toEqual([200, "yes"]);
  expect(await response.text()).toBe("Grüße");
  // The path has lost the engine's origin, and the header's name is in lower case because it went
  // through `Headers`.
  const request = { path: "/api/chat/almanac", method: "POST", headers: { authorization: "Bearer t" }, body: "{}" };
  expect(openAnswer).toHaveBeenCalledExactlyOnceWith(expect.any(String), request);
  expect(engine.requests).toEqual([]);
});

it.each([
  ["before its head is there", false],
  ["in the middle", true],
])("tells the host when an answer is given up %s", async (_when, hasBegun) => {
  const { openAnswer, leaveAnswer } = host(["one"]);
  // Without a head the abort has to break the wait for it; with one it has to fail the open body.
  if (!hasBegun) openAnswer.mockReturnValue(new Promise(() => {}));
  const abort = new AbortController();
  const text = fetchLong(CHAT, { ...turn, signal: abort.signal }).then((response) => response.text());
  await vi.waitFor(() => expect(openAnswer).toHaveBeenCalled());
  setTimeout(() => abort.abort(), 10);
  await expect(text).rejects.toMatchObject({ name: "AbortError" });
  expect(leaveAnswer).toHaveBeenCalledExactlyOnceWith(openAnswer.mock.calls[0]?.[0]);
});

it("says of a line that is down what the browser says, and sends by itself what the host may not", async () => {
  host([], new Error("fetch failed"));
  await expect(fetchLong(CHAT, turn)).rejects.toBeInstanceOf(TypeError);
  // Here the head has come, so the error surfaces only while the body is read.
  host(["half", new Error("terminated")]);
  await expect((await fetchLong(CHAT, turn)).text()).rejects.toBeInstanceOf(TypeError);
  host([], null);
  expect(await (await fetchLong(CHAT, turn)).text()).toBe("from the engine");
});
