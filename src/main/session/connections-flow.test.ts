import { expect, test } from "vitest";
import { createConnectionsFlow, publicConnection } from "./connections-flow";

const TICKET = "one-time-ticket-of-this-test";
const account = { id: "c1", provider_slug: "github", provider_name: "GitHub", account_label: "ada", status: "active" };

interface Call {
  url: string;
  headers: Record<string, string>;
  body: unknown;
}

/** The flow against an engine that answers as it is told. */
function flowWith(answer: { status?: number; body?: unknown } | Error, { token = "jwt", opens = true } = {}) {
  const calls: Call[] = [];
  const opened: string[] = [];
  const events: unknown[] = [];
  const session = { number: 1 };
  const flow = createConnectionsFlow({
    apiBase: "https://engine.example",
    getSession: () => session.number,
    getToken: () => token,
    request: async (url, { headers, body }) => {
      calls.push({ url, headers: Object.fromEntries(new Headers(headers)), body: JSON.parse(String(body)) });
      if (answer instanceof Error) throw answer;
      return new Response(JSON.stringify(answer.body), { status: answer.status ?? 200 });
    },
    openBrowser: async (url) => {
      if (!opens) throw new Error("no browser");
      opened.push(url);
    },
    emit: (channel, event) => events.push([channel, event]),
  });
  return { flow, calls, opened, events, session };
}

const authorizeUrl = "https://provider.example/authorize?state=secret-state";
const started = (authorize_url?: unknown) => ({ body: { authorize_url, expires_at: "2030-01-01T00:00:00Z" } });

test("a start opens the provider's page and tells the page only until when", async () => {
  const { flow, calls, opened } = flowWith(started(authorizeUrl));
  expect(await flow.start("github")).toEqual({ ok: true, expiresAt: "2030-01-01T00:00:00Z" });
  expect(opened).toEqual([authorizeUrl]);
  expect(calls).toEqual([
    {
      url: "https://engine.example/api/connections/start",
      headers: { "content-type": "application/json", authorization: "Bearer jwt" },
      body: { provider_slug: "github", return_to: "qor://connections/github" },
    },
  ]);
});

test.each([
  "http://provider.example/",
  "javascript:alert(1)",
  "file:///etc/passwd",
  "https://user:pass@provider.example/",
  `https://provider.example/${"a".repeat(4096)}`,
  "",
  undefined,
])("the browser is not sent to %s", async (address) => {
  const { flow, opened } = flowWith(started(address));
  expect(await flow.start("github")).toEqual({ ok: false, code: "server_error" });
  expect(opened).toEqual([]);
});

test("nothing is sent for a provider that cannot be one or without a user", async () => {
  const strange = flowWith(started(authorizeUrl));
  expect(await strange.flow.start("../admin")).toEqual({ ok: false, code: "invalid_provider" });
  const signedOut = flowWith(started(authorizeUrl), { token: "" });
  expect(await signedOut.flow.start("github")).toEqual({ ok: false, code: "not_signed_in" });
  expect([...strange.calls, ...signedOut.calls]).toEqual([]);
  const noBrowser = flowWith(started(authorizeUrl), { opens: false });
  expect(await noBrowser.flow.start("github")).toEqual({ ok: false, code: "open_failed" });
});

test.each<[string, { status?: number; body?: unknown } | Error]>([
  ["feature_off", { status: 404, body: { error: "Not found" } }],
  ["provider_not_found", { status: 404, body: { error: "provider_not_found" } }],
  ["not_signed_in", { status: 401, body: { error: "Invalid token" } }],
  ["too_many_attempts", { status: 429 }],
  ["ticket_used", { status: 409, body: { error: "ticket_used" } }],
  ["server_error", { status: 500, body: { error: "<b>" } }],
  ["server_error", { status: 302 }],
  ["server_error", { body: { status: "pending", connection: account } }],
  ["server_error", { body: { status: "connected", connection: { id: "" } } }],
  ["network", new Error("connection reset")],
])("a failed exchange is told as %s", async (code, answer) => {
  const { flow, events } = flowWith(answer);
  await flow.handleLink({ kind: "authorized", provider: "github", ticket: TICKET });
  expect(events).toEqual([
    ["qor:connections-event", { kind: "finalizing", provider: "github" }],
    ["qor:connections-event", { kind: "error", provider: "github", code }],
  ]);
});

test("a link that is delivered twice at once is exchanged once, and no page sees the ticket", async () => {
  const { flow, calls, events } = flowWith({ body: { status: "connected", connection: { ...account, token: "x" } } });
  const link = { kind: "authorized", provider: null, ticket: TICKET } as const;
  await Promise.all([flow.handleLink(link), flow.handleLink(link)]);
  expect(calls).toMatchObject([{ url: "https://engine.example/api/connections/finalize", body: { ticket: TICKET } }]);
  expect(events.map((event) => JSON.stringify(event)).join()).not.toContain(TICKET);
  expect(events.slice(2)).toEqual([
    ["qor:connections-event", { kind: "connected", provider: "github", connection: account }],
  ]);
  await flow.handleLink(link);
  expect(calls).toHaveLength(2);
});

test("links that carry no ticket are only told", async () => {
  const { flow, calls, events } = flowWith({});
  await flow.handleLink({ kind: "open", provider: "github" });
  await flow.handleLink({ kind: "error", provider: "github", code: "access_denied" });
  await flow.handleLink({ kind: "error", provider: null, code: "made_up" });
  await flow.handleLink(null);
  expect(events).toEqual([
    ["qor:connections-event", { kind: "open", provider: "github" }],
    ["qor:connections-event", { kind: "error", provider: "github", code: "access_denied" }],
    ["qor:connections-event", { kind: "error", provider: null, code: "server_error" }],
  ]);
  expect(calls).toEqual([]);
});

test("a connection is reduced to what may be shown", () => {
  const label = `\u0000 \u001b${"a".repeat(500)}`;
  expect(
    publicConnection({ ...account, account_label: label, provider_name: 7, status: "odd", refresh_token: "x" }),
  ).toEqual({
    ...account,
    account_label: "a".repeat(200),
    provider_name: null,
  });
  expect([publicConnection(null), publicConnection({ ...account, id: 7 })]).toEqual([null, null]);
});

test("the next person learns nothing of an account whose exchange ends after the sign-out", async () => {
  const { flow, events, session } = flowWith({ body: { status: "connected", connection: account } });
  const handled = flow.handleLink({ kind: "authorized", provider: "github", ticket: TICKET });
  session.number++;
  await handled;
  expect(events).toEqual([["qor:connections-event", { kind: "finalizing", provider: "github" }]]);
});
