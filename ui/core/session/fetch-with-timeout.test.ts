/*
 * Sends requests through `fetchWithTimeout` and `requestJson` to a fake engine, or to a fake host
 * where one has the needed members, and judges them by what arrived there and what the caller got
 * back. The engine's address is stubbed before the import because the API base is fixed while the
 * modules load. Before each test the host is replaced by a bare one, the user's token is "held"
 * and the engine answers with success; a test then changes only what it is about. Request keys,
 * tokens and line state live in the modules, so they outlast a single request.
 */
import type { AdminFetchRequest, LongAnswerHead } from "@shared/bridge";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type Answering, type EngineAnswer, startFakeEngine } from "./testing/fake-engine";
import { installFakeHost } from "./testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
const { fetchWithTimeout, onLineBack, setUserToken, requestJson } = await import("./index");
afterAll(engine.stop);

const DECISION = "/api/admin/approvals/a1/approve";
const decide = () => fetchWithTimeout(DECISION, { method: "POST", body: "{}" });
const keys = () => engine.requests.map((request) => request.headers["x-client-request-id"]);
/**
 * `ok` decides whether the refresh succeeds. After a success the token is "renewed", so a repeated
 * request can be told from the first, which carried "held".
 */
const refreshing = (ok: boolean) => {
  const refreshToken = vi.fn(async () => ({ ok, invalid: false }));
  installFakeHost({ refreshToken, getAuth: async () => ({ token: "renewed", user: null }) });
  return refreshToken;
};

beforeEach(() => {
  installFakeHost();
  setUserToken("held");
  engine.answer(() => ({}));
});

it.each(["hang", "halt"] as const)(
  "asks once more what a dead connection keeps from its answer (%s), once the line is back, and changes nothing twice",
  async (end) => {
    const host = installFakeHost();
    engine.answer(() => end);
    const [question, change] = [fetchWithTimeout("/api/a"), fetchWithTimeout("/api/b", { method: "POST" })];
    // Nobody waits for the change, which stays without an answer; its late failure must not
    // surface as an unhandled rejection.
    change.catch(() => undefined);
    await vi.waitFor(() => expect(engine.requests).toHaveLength(2));
    engine.answer(() => ({ json: "here" }));
    // The line has to go down first, since only a return after that makes the open question go out
    // again.
    for (const connected of [false, true]) host.push("onConnectionChange", { slug: "lab", connected });
    expect(await (await question).json()).toBe("here");
    // Only the GET is repeated. A POST may already have taken effect, so it is sent straight,
    // without the asking again that questions get.
    expect(engine.requests.map(({ path }) => path)).toEqual(["/api/a"]);
  },
);

describe("what takes some seconds", () => {
  const ASK_AGAIN_MS = 5_000;
  // Only the two timer functions are faked, because the exchange with the fake engine is real and
  // needs the rest of the clockwork to run.
  beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
  afterEach(() => void vi.useRealTimers());
  const host = (type: string) => {
    // Each request has its own id and so its own two pieces; the read after them finds nothing
    // left and gives `null`, which ends the answer.
    const pieces = new Map<string, string[]>();
    const openAnswer = vi.fn(async (id: string): Promise<LongAnswerHead> => {
      pieces.set(id, ["from ", "the host"]);
      return { status: 200, headers: [["content-type", type]] };
    });
    installFakeHost({
      openAnswer,
      readAnswer: async (id) => pieces.get(id)?.shift() ?? null,
      leaveAnswer: async () => ({ ok: true }),
    });
    return openAnswer;
  };

  // A text is taken from the host as it is. The image's answer is cancelled and the question goes
  // to the engine by the browser after all, because the host passes on only texts.
  it.each([
    ["text/plain", "from the host"],
    ["image/png", "from the engine"],
  ])("is asked of the host too, since all of the browser's connections may be dead (%s)", async (type, expected) => {
    host(type);
    // The first request hangs for good, so whatever answers must have come from the second
    // attempt.
    engine.answer(() => (engine.requests.length === 1 ? "hang" : { text: "from the engine" }));
    const question = fetchWithTimeout("/api/a");
    await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
    await vi.advanceTimersByTimeAsync(ASK_AGAIN_MS);
    expect(await (await question).text()).toBe(expected);
  });

  it("is no broken line; one that is tells when it stands again, also without a channel's socket", async () => {
    const host = installFakeHost();
    const lookAgain = vi.fn();
    const stop = onLineBack(lookAgain);
    // All but the health check hangs, which makes the request slow on a line that stands. Its end
    // must not be told as a return of the line.
    const answer = vi.fn<Answering>(({ path }) => (path === "/api/health" ? {} : "hang"));
    engine.answer(answer);
    const leave = new AbortController();
    const slow = fetchWithTimeout("/api/slow", { signal: leave.signal }).catch(() => undefined);
    await vi.waitFor(() => expect(answer).toHaveReturnedWith({}));
    leave.abort();
    await slow;
    expect(lookAgain).not.toHaveBeenCalled();

    host.push("onConnectionChange", { slug: "lab", connected: false });
    const breakOff = vi.fn<Answering>(() => "drop");
    engine.answer(breakOff);
    await expect(fetchWithTimeout("/api/a")).rejects.toThrow("Network error");
    // The second call shows that the engine was tried again and still dropped the connection, so
    // the success set up next is a real return.
    await vi.waitFor(() => expect(breakOff).toHaveBeenCalledTimes(2));
    engine.answer(() => ({}));
    await vi.waitFor(() => expect(lookAgain).toHaveBeenCalledOnce());
    // What is told on a channel's socket was missed until now.
    host.push("onConnectionChange", { slug: "lab", connected: true });
    expect(lookAgain).toHaveBeenCalledTimes(2);
    stop();
  });

  it("is not asked again while it comes", async () => {
    const openAnswer = host("text/plain");
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
    const line = writable.getWriter();
    // The body is a stream the test writes to, which lets it choose the moment of each piece.
    const fetching = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(readable));
    const question = fetchWithTimeout("/api/a");
    for (let piece = 0; piece < 3; piece++) {
      // Three pauses of 4,999 ms make almost 15 seconds, far beyond the 5 after which silence
      // brings a second attempt. Each piece starts that wait anew, so the host is left alone.
      await vi.advanceTimersByTimeAsync(ASK_AGAIN_MS - 1);
      await line.write(new TextEncoder().encode("long "));
    }
    void line.close();
    expect(await (await question).text()).toBe("long long long ");
    expect(openAnswer).not.toHaveBeenCalled();
    fetching.mockRestore();
  });
});

describe("credentials", () => {
  it("adds the user's token unless the caller brings a credential", async () => {
    await fetchWithTimeout("/api/a");
    // The capital letter matters: names are lowered before the check for a credential, otherwise
    // the user's token would be added beside this one.
    await fetchWithTimeout("/api/b", { headers: { Authorization: "Basic x" } });
    expect(engine.requests.map((request) => request.headers["authorization"])).toEqual(["Bearer held", "Basic x"]);
  });

  it("repeats a refused request once, with the renewed token", async () => {
    const refreshToken = refreshing(true);
    // Both tries are refused, so the second 401 must come back to the caller instead of starting
    // another refresh.
    engine.answer([{ status: 401 }, { status: 401 }]);
    const response = await fetchWithTimeout("/api/a", { method: "PUT", body: "text" });
    expect(response.status).toBe(401);
    expect(refreshToken).toHaveBeenCalledOnce();
    expect(engine.requests.map(({ headers, body }) => [headers["authorization"], body])).toEqual([
      ["Bearer held", "text"],
      ["Bearer renewed", "text"],
    ]);
  });

  // Only a refresh that was tried and failed calls the login gate. The other two rows return the
  // 401 before any refresh: one by the option, one because the credential does not start with
  // "Bearer ".
  it.each([
    ["the refresh fails", {}, true],
    ["the caller wants no refresh", { _noAuthRetry: true }, false],
    ["the credential is not the user's", { headers: { authorization: "Basic x" } }, false],
  ])("gives the 401 back when %s", async (_, options, tellsGate) => {
    refreshing(false);
    const onFailed = vi.fn();
    window.addEventListener("qor:auth-failed", onFailed, { once: true });
    engine.answer([{ status: 401 }]);
    expect((await fetchWithTimeout("/api/a", options)).status).toBe(401);
    expect(engine.requests).toHaveLength(1);
    expect(onFailed).toHaveBeenCalledTimes(tellsGate ? 1 : 0);
    // `once` removes the listener only when the event came; in the rows without it, it would stay
    // for the next test.
    window.removeEventListener("qor:auth-failed", onFailed);
  });
});

describe("a request without an answer", () => {
  const late = (seconds: number) =>
    `Request timed out after ${seconds}s. The server did not respond — your request may not have been received. Please retry.`;

  it("times out by the option before the default", async () => {
    engine.answer(() => "hang");
    // The option's 1000 ms win over the 60,000 of the third argument, and the sentence names 1s.
    await expect(fetchWithTimeout("/api/a", { timeout: 1000 }, 60_000)).rejects.toThrow(late(1));
  });

  it("says the same when the caller gives up", async () => {
    engine.answer(() => "hang");
    const caller = new AbortController();
    const request = fetchWithTimeout("/api/a", { signal: caller.signal });
    caller.abort();
    // The caller's abort runs through the same controller as the timer, so the text names the full
    // 30 seconds although nobody waited that long. The next call, with a signal already aborted,
    // fails before anything is sent.
    await expect(request).rejects.toThrow(late(30));
    await expect(fetchWithTimeout("/api/a", { signal: caller.signal })).rejects.toThrow(late(30));
  });

  it("names a broken connection", async () => {
    engine.answer(() => "drop");
    await expect(fetchWithTimeout("/api/a", { method: "delete" })).rejects.toThrow(
      "Network error — could not reach the server. Check your connection and retry.",
    );
  });
});

describe("request keys", () => {
  // A key is kept while the outcome is unknown, that is after a broken line or while the first is
  // still running. Any decided answer, even a refusal, lets it go, and the next press gets a new
  // one.
  it.each<[string, EngineAnswer | "drop", boolean]>([
    ["a broken connection", "drop", true],
    ["an answer that the first still runs", { status: 409, json: { error: "idempotency_in_progress" } }, true],
    ["another refusal", { status: 409, json: { error: "decided" } }, false],
    ["success", {}, false],
  ])("after %s the next press is the same action: %s", async (_, first, isSame) => {
    engine.answer(() => (engine.requests.length === 1 ? first : {}));
    await decide().catch(() => {});
    await decide();
    const [one, two] = keys();
    expect(one).toMatch(/^qor\./);
    expect(two === one).toBe(isSame);
  });

  it("stays with a decision through a renewed token and a broken connection", async () => {
    refreshing(true);
    // The first request is refused, the repeat with the renewed token breaks off, and the third is
    // the user's next press. All three must carry one key, or the engine could take the decision
    // twice.
    engine.answer(() => [{ status: 401 }, "drop" as const, {}][engine.requests.length - 1] ?? {});
    await expect(decide()).rejects.toThrow("Network error");
    await decide();
    expect(keys()).toHaveLength(3);
    expect(new Set(keys()).size).toBe(1);
  });

  it("are the same for what is made again without an answer, and others for equal things one after the other", async () => {
    let failure: EngineAnswer | "drop" | null = null;
    engine.answer(() => failure ?? {});
    const make = () => requestJson("/api/items", { method: "POST", json: { title: "Milk" }, makesOne: true });
    /** For each request the first one that had its key. */
    const taken = () => {
      // Keys k1, k1, k2 become 0, 0, 2. The list is emptied afterwards, so that every call counts
      // from its own first request.
      const all = keys();
      engine.requests.length = 0;
      return all.map((key) => all.indexOf(key));
    };
    await make();
    await make();
    expect(taken()).toEqual([0, 1]);
    // On a slow connection somebody presses again.
    await Promise.all([make(), make()]);
    await make();
    expect(taken()).toEqual([0, 0, 2]);
    // The loop assigns the outer `failure`, which the engine reads at each request. A 504 keeps
    // the key like a broken line does, since the item may still be in the making; the repeat
    // shares it, and the one after its success does not.
    for (failure of ["drop", { status: 504 }] as const) {
      await expect(make()).rejects.toThrow();
      failure = null;
      await make();
      await make();
      expect(taken()).toEqual([0, 0, 2]);
    }
  });

  it("are the same when the page was loaded anew before an answer came", async () => {
    engine.answer(() => "drop");
    const milk = { method: "POST", json: { title: "Milk" }, makesOne: true };
    await expect(requestJson("/api/items", milk)).rejects.toThrow();
    const [lost] = keys();
    engine.answer(() => ({}));
    // Fresh modules have no memory of the first request, so its key can match only if it was kept
    // outside them.
    vi.resetModules();
    const { requestJson: askAgain } = await import("./request-json");
    await askAgain("/api/items", milk);
    await askAgain("/api/items", milk);
    const [again, another] = keys().slice(-2);
    expect([again === lost, another === lost]).toEqual([true, false]);
  });
});

describe("administrator requests", () => {
  // The odd capitals check that the mark is found in any spelling. The mark and the credential are
  // both taken out, which leaves only `x-other` for the host.
  const marked = { "x-QOR-admin-proxy": "1", Authorization: "Bearer mine", "X-Other": "2" };
  const host = (status: number) => {
    const adminFetch = vi.fn(async (_: AdminFetchRequest) => ({
      status,
      statusText: "",
      headers: [["x-from", "host"]] satisfies [string, string][],
      body: new TextEncoder().encode("{}"),
    }));
    installFakeHost({ adminFetch });
    return adminFetch;
  };

  it("go through the host, without a credential of the page", async () => {
    const adminFetch = host(409);
    const response = await fetchWithTimeout("/api/admin/x", {
      method: "post",
      headers: marked,
      body: new URLSearchParams({ a: "b c" }),
    });
    expect(response.status).toBe(409);
    expect(response.headers.get("x-from")).toBe("host");
    expect(engine.requests).toHaveLength(0);
    expect(adminFetch).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ path: "/api/admin/x", body: "a=b+c", timeout: 30_000, headers: { "x-other": "2" } }),
    );
  });

  it("are questions that are asked once more when the line is back", async () => {
    // The first call stays open for good, so the 200 can come only from the question's second
    // attempt.
    const adminFetch = host(200).mockReturnValueOnce(new Promise(() => {}));
    const { push } = installFakeHost({ adminFetch });
    const question = fetchWithTimeout("/api/admin/x", { headers: marked });
    for (const connected of [false, true]) push("onConnectionChange", { slug: "lab", connected });
    expect((await question).status).toBe(200);
  });

  it("go out with the user's own right once the administrator's session has ended", async () => {
    host(401);
    const response = await fetchWithTimeout("/api/admin/x", { method: "PUT", headers: marked, body: "text" });
    expect(response.status).toBe(200);
    // The credential is the user's own "held", not the "Bearer mine" that came with the mark, and
    // the body goes along a second time.
    expect(engine.requests).toMatchObject([{ headers: { authorization: "Bearer held" }, body: "text" }]);
  });

  it("give an answer without a body where there is none", async () => {
    // The fake host sends bytes even here. A `Response` with status 204 must not be given a body,
    // as its constructor would throw.
    host(204);
    expect((await fetchWithTimeout("/api/admin/x", { headers: marked })).body).toBeNull();
  });

  it.each([
    [() => engine.url, undefined, "Secure admin request proxy is unavailable"],
    [() => "/api/admin/x", new FormData(), "Secure admin request body is not supported"],
  ])("refuse what the host cannot send", async (path, body, message) => {
    host(200);
    const request = fetchWithTimeout(path(), { method: "POST", headers: marked, body: body ?? null });
    // These messages reach the caller unchanged, since only aborts and a `TypeError` are put into
    // other words.
    await expect(request).rejects.toThrow(message);
  });
});

describe("requestJson", () => {
  // Success becomes an object and failure a plain string, so one comparison covers both and cannot
  // mistake one for the other.
  const outcome = (path: string, options?: Parameters<typeof requestJson>[1]) =>
    requestJson(path, options).then(
      (json) => ({ json }),
      (error: Error) => error.message,
    );

  // Deleting what is already gone counts as done. A change whose answer holds no JSON has still
  // succeeded and gives `{}`, whereas a GET was asked for its content and fails.
  it.each([
    ["DELETE", "/api/x", { status: 404, json: { error: "gone" } }, { json: {} }],
    ["DELETE", "/api/x", { status: 500, json: {} }, "HTTP 500"],
    ["POST", "/api/x", { status: 404, json: { error: "No such agent." } }, "No such agent."],
    ["POST", "/api/x", { status: 201, json: { id: 1 } }, { json: { id: 1 } }],
    ["POST", "/api/x", { status: 204 }, { json: {} }],
    ["POST", "/api/x", { text: "Done" }, { json: {} }],
    ["GET", "/api/x", { text: "Done" }, "The server's answer could not be read. Please retry."],
    ["GET", "/api/admin/x", { status: 401 }, "Admin session expired — re-enter the admin secret to continue."],
  ])("%s %s answered %o", async (method, path, answer, expected) => {
    engine.answer([answer]);
    // Without `_noAuthRetry` the 401 row would first try to renew the token.
    expect(await outcome(path, { method, _noAuthRetry: true })).toEqual(expected);
  });

  it("prefers the action's own text, and fails on an answer that is not what was asked for", async () => {
    engine.answer([{ status: 500, json: { error: "Internal" } }]);
    expect(await outcome("/api/x", { failure: "Failed to save" })).toBe("Failed to save");
    engine.answer([{ json: { agents: null } }]);
    // The parser's own error is for developers; the user gets the general sentence about an
    // unreadable answer.
    const parse = () => {
      throw new Error("no list");
    };
    expect(await requestJson("/api/x", { parse }).catch(String)).toContain("could not be read");
  });

  it("sends JSON", async () => {
    await requestJson("/api/x", { method: "POST", json: { a: 1 }, headers: { "X-Other": "2" } });
    expect(engine.requests[0]).toMatchObject({
      body: '{"a":1}',
      headers: { "content-type": "application/json", "x-other": "2" },
    });
  });
});
