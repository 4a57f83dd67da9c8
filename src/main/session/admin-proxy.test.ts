/*
 * Sends the admin proxy's requests through the real egress path to a local HTTP server that plays
 * the engine. The server records what arrives before `answer` decides the reply, so a test can
 * check both directions, or that nothing was sent. Token custody is replaced by simple functions,
 * while checks on paths and headers call the helpers directly.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { netFetch } from "../egress/egress";
import { registerSecret } from "../egress/egress-guard";
import { loginAdmin, normalizeHeaders, pinnedAdminUrl, proxyAdminFetch } from "./admin-proxy";

const TOKEN = "admin-token-of-this-test";
// Makes the token known to the egress guard, which the test with a token in the address relies on.
registerSecret("admin-token.test", TOKEN);

let base: string;
let answer: (request: IncomingMessage, response: ServerResponse, body: string) => void;
const requests: { line: string; headers: IncomingMessage["headers"]; body: string }[] = [];
const engine = createServer(async (request, response) => {
  let body = "";
  for await (const chunk of request) body += chunk;
  requests.push({ line: `${request.method} ${request.url}`, headers: request.headers, body });
  answer(request, response, body);
});

beforeAll(async () => {
  // Port 0 lets the system choose a free one, so parallel runs do not collide.
  await new Promise<void>((resolve) => engine.listen(0, "127.0.0.1", resolve));
  const address = engine.address();
  base = `http://127.0.0.1:${typeof address === "object" && address?.port}`;
});
afterAll(() => {
  engine.closeAllConnections();
  engine.close();
});
beforeEach(() => {
  requests.length = 0;
  answer = (_request, response) => response.end("{}");
});
afterEach(() => void vi.restoreAllMocks());

const clearToken = vi.fn(async () => {});
const access = () => ({ base, netFetch, getToken: async () => TOKEN, clearToken });

test("the credential goes out and nothing of it, nor a cookie, comes back", async () => {
  answer = (_request, response) =>
    response.writeHead(302, { Location: "/elsewhere", "Set-Cookie": "a=b", "X-Trace": "t1" }).end("moved");
  // The body is a view of bytes 1 to 4 of a six-byte buffer. Sending the underlying buffer would
  // deliver "xbodyx" instead of "body".
  const result = await proxyAdminFetch(
    {
      path: "/api/admin/agents?page=2",
      method: "patch",
      headers: { "Content-Type": "text/plain", "X-Qor-Admin-Proxy": "1" },
      body: new TextEncoder().encode("xbodyx").subarray(1, 5),
    },
    access(),
  );
  expect(requests).toMatchObject([
    { line: "PATCH /api/admin/agents?page=2", headers: { authorization: `Bearer ${TOKEN}` }, body: "body" },
  ]);
  // The redirect is handed back instead of followed, so the credential does not travel on to the
  // new location.
  expect(result).toMatchObject({ status: 302, statusText: "Found" });
  expect(new TextDecoder().decode(result.body)).toBe("moved");
  expect(Object.fromEntries(result.headers)).toMatchObject({ location: "/elsewhere", "x-trace": "t1" });
  expect(JSON.stringify(result.headers)).not.toMatch(/cookie|admin-token/i);
});

test("without a token every request gets the same local refusal", async () => {
  // This path would be refused by itself. That the answer is the 401 shows that the token is
  // checked first.
  const result = await proxyAdminFetch({ path: "https://elsewhere" }, { ...access(), getToken: async () => null });
  expect(result).toMatchObject({ status: 401, statusText: "Unauthorized" });
  expect(new TextDecoder().decode(result.body)).toBe('{"error":"Admin session unavailable"}');
  expect(requests).toEqual([]);
});

test("a credential that the engine no longer knows is dropped; one that a single request refuses is kept", async () => {
  // After the 401 the proxy tries the token on a second admin address, which answers 200 here. The
  // token is therefore still good, and the page gets the engine's own refusal.
  answer = (request, response) => response.writeHead(request.url === "/api/saved" ? 401 : 200).end("mine");
  const refused = await proxyAdminFetch({ path: "/api/saved" }, access());
  expect([new TextDecoder().decode(refused.body), clearToken.mock.calls]).toEqual(["mine", []]);
  // Now the second attempt fails as well, so exactly this token is cleared.
  answer = (_request, response) => response.writeHead(401).end();
  expect(await proxyAdminFetch({ path: "/api/saved" }, access())).toMatchObject({ status: 401 });
  expect(clearToken.mock.calls).toEqual([[TOKEN]]);
});

describe("a page cannot lead the credential astray", () => {
  const origin = "https://engine.example";
  test.each([
    ["/api", "/api"],
    ["/api/admin/x?y=1", "/api/admin/x?y=1"],
    ["/api/a/../b", "/api/b"],
  ])("%s stays at the engine", (path, resolved) => {
    expect(pinnedAdminUrl(path, origin)).toBe(origin + resolved);
  });

  // The first four fail on the text of the path, the others after it has been resolved. The URL
  // parser reads a backslash as a slash, drops a tab and treats %2e%2e as "..", so each of these
  // looks relative but ends at another host or outside /api/.
  test.each<[unknown, string]>([
    ["https://evil.example/api/x", "only relative"],
    ["//evil.example/api/x", "only relative"],
    [undefined, "only relative"],
    ["/api/x#y", "fragments"],
    ["/\\evil.example/api/x", "escaped"],
    ["/\t/evil.example/api/x", "escaped"],
    ["/api/../admin", "escaped"],
    ["/api/%2e%2e/admin", "escaped"],
    ["/apix", "escaped"],
    ["/API/x", "escaped"],
  ])("%s is refused", (path, reason) => {
    expect(() => pinnedAdminUrl(path, origin)).toThrow(new RegExp(`^admin proxy: .*${reason}`));
  });

  test.each(["Authorization", "Cookie", "X-Admin-Secret", "Host"])("the header %s is refused", (name) => {
    const refusal = `admin proxy: request header "${name.toLowerCase()}" is not allowed`;
    // The same header comes as an object, as pairs and as a Headers instance, since a page may use
    // any of these forms.
    for (const headers of [{ [name]: "x" }, [[name, "x"]], new Headers([[name, "x"]])]) {
      expect(() => normalizeHeaders(headers)).toThrow(refusal);
    }
  });

  test("methods and bodies outside the list are refused, and a secret in the address too", async () => {
    const refused = (request: object) => expect(proxyAdminFetch({ path: "/api/x", ...request }, access())).rejects;
    await refused({ method: "options" }).toThrow("admin proxy: method OPTIONS is not allowed");
    // JSON.parse returns `any`, which gets a plain object past the type checker, as a page's
    // untyped message could.
    await refused({ method: "POST", body: JSON.parse("{}") }).toThrow("must be a string or byte buffer");
    await refused({ path: `/api/x?leak=${TOKEN}` }).toThrow("[egress-guard] blocked");
    expect(requests).toEqual([]);
  });
});

test("a client request id of another form is left out", () => {
  const kept = (id: string) => normalizeHeaders({ "X-Client-Request-Id": id })["x-client-request-id"];
  // The limit is 128 characters, so 129 is just too long. Such an id is dropped while the request
  // itself goes on.
  expect([kept("a.B_9-"), kept("a b"), kept("x".repeat(129))]).toEqual(["a.B_9-", undefined, undefined]);
});

// A missing or unreadable timeout gives the default. Null converts to 0 and is raised to the
// minimum of 1,000, 1500.5 loses its fraction, and 500000 is cut to the maximum of 120,000.
test.each([
  ["{}", 30_000],
  ['{"timeout":"soon"}', 30_000],
  ['{"timeout":null}', 1_000],
  ['{"timeout":500}', 1_000],
  ['{"timeout":1500.5}', 1_500],
  ['{"timeout":500000}', 120_000],
])("a request with %s ends after %i ms, the body included", async (fields, ms) => {
  const controller = new AbortController();
  // The headers and half of the body arrive, but the response does not end. The signal fires 50 ms
  // later, so the call rejects only if the signal still covers the reading of the body.
  answer = (_request, response) => {
    response.write("half");
    setTimeout(() => controller.abort(), 50);
  };
  // Hands the proxy a signal that the test fires itself, so no case waits for its real time limit.
  const timer = vi.spyOn(AbortSignal, "timeout").mockReturnValue(controller.signal);
  await expect(proxyAdminFetch({ path: "/api/x", ...JSON.parse(fields) }, access())).rejects.toThrow();
  expect(timer).toHaveBeenCalledWith(ms);
});

describe("signing in", () => {
  const login = (secret: unknown, stored = { ok: true }) => {
    const setToken = vi.fn(async () => stored);
    return { result: loginAdmin(secret, { base, netFetch, setToken }), setToken };
  };

  test("puts the token into custody and tells only that it worked", async () => {
    answer = (_request, response) => response.end(JSON.stringify({ token: "fresh-token" }));
    const { result, setToken } = login(" the secret ");
    expect(await result).toEqual({ success: true });
    expect(setToken).toHaveBeenCalledWith("fresh-token");
    // The blanks around the secret are sent along; trimming serves just to detect an empty one.
    expect(requests).toMatchObject([{ line: "POST /api/admin/login", body: '{"secret":" the secret "}' }]);
    // A token that could not be stored counts as a failed login, even though the engine accepted
    // the secret.
    expect(await login("x", { ok: false }).result).toEqual({
      success: false,
      error: "Secure admin-token custody is unavailable",
    });
  });

  // Error text from the engine is cut from 400 to 300 characters. A page that is not JSON, or a
  // success without a token, falls back to the fixed message.
  test.each<[string, number, string, string]>([
    ["the engine's own words, cut", 403, JSON.stringify({ error: "x".repeat(400) }), "x".repeat(300)],
    ["a proxy's page", 502, "<html>", "Admin login failed"],
    ["an answer without a token", 200, "{}", "Admin login failed"],
  ])("gives %s", async (_name, status, body, error) => {
    answer = (_request, response) => response.writeHead(status).end(body);
    expect(await login("secret").result).toEqual({ success: false, error });
  });

  test("asks nobody about a secret that cannot be one", async () => {
    // The longest accepted secret has 4,096 characters, so the last one is a single character
    // over.
    for (const secret of ["", "  ", null, "x".repeat(4097)]) {
      expect(await login(secret).result).toEqual({ success: false, error: "Invalid admin secret" });
    }
    expect(requests).toEqual([]);
  });
});
