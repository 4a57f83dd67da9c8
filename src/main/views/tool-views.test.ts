import { createServer } from "node:http";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { RequestMember } from "../../shared/bridge-requests";
import type { ShellPage, ShellView, ViewCookie, ViewEvents, ViewOptions } from "../../shell";
import { RequestRegistry } from "../../shell/requests";
import { standIn, TestDesktop } from "../../shell/test-desktop";
import { TestKeychain } from "../secrets/secret-store/test-keychain";

/** The views' whole wiring with its database, against one server that plays engine and tools, and views without a browser. */

class TestView {
  loads: string[] = [];
  reloads = 0;
  rect: unknown;
  script = "";
  shown = false;
  closed = false;
  private readonly listeners = new Map<string, (payload: never) => void>();
  readonly page = standIn<ShellPage>({
    loadUrl: async (url) => {
      this.loads.push(url);
      if (url.includes(":9/")) throw new Error(`refused ${url}`);
    },
  });
  constructor(readonly options: ViewOptions) {}
  asView(): ShellView {
    return {
      page: this.page,
      attach: () => {
        this.shown = true;
      },
      isAttached: () => this.shown,
      detach: () => {
        this.shown = false;
      },
      setBounds: (rect) => {
        this.rect = rect;
      },
      reload: () => void this.reloads++,
      setStartScript: async (source) => {
        this.script = source;
      },
      evaluate: async () => 0,
      close: () => {
        this.closed = true;
        this.shown = false;
      },
      on: (event, listener) => {
        this.listeners.set(event, listener);
        return () => {};
      },
    };
  }
  tell<Name extends keyof ViewEvents>(event: Name, payload: ViewEvents[Name]): void {
    const listener = this.listeners.get(event);
    if (listener) Reflect.apply(listener, null, [payload]);
  }
}

const views: TestView[] = [];
const cleared: string[] = [];
/** By partition, address and name. */
const jar = new Map<string, string>();
const desk = new TestDesktop({
  createView(options) {
    const view = new TestView(options);
    views.push(view);
    return view.asView();
  },
  clearPartition: async (partition) => void cleared.push(partition),
  cookies: (partition) => ({
    set: async ({ url, name, value }: ViewCookie) => void jar.set(`${partition} ${url} ${name}`, value),
    remove: async (url, name) => void jar.delete(`${partition} ${url} ${name}`),
    get: async (url, name) => jar.get(`${partition} ${url} ${name}`) ?? null,
  }),
});
const main = desk.open();
const popover = desk.open({ kind: "popover" });
const requests = new RequestRegistry();
let store: typeof import("../store/local-store");
let registry: typeof import("../windows/view-registry");
let broker: typeof import("../session/app-identity-broker");

const asked: { url: string; body: Record<string, unknown> }[] = [];
const askedFor = (url: string) => asked.filter((request) => request.url === url).map(({ body }) => body);
let hold = Promise.resolve();
let tokens = 0;
let hasOwner = false;
let takesLogin = true;
const server = createServer(async (request, response) => {
  let text = "";
  for await (const chunk of request) text += chunk;
  const url = request.url ?? "";
  asked.push({ url, body: text ? JSON.parse(text) : {} });
  const answer = (body: object) => response.end(JSON.stringify(body));
  if (url === "/api/auth/app-token") {
    await hold;
    tokens++;
    answer({ token: `t${tokens}`, expiresIn: 3600 });
  } else if (url === "/rest/settings") answer({ data: { userManagement: { showSetupOnFirstLoad: !hasOwner } } });
  else if (url === "/rest/owner/setup" || (url === "/rest/login" && request.method === "POST")) {
    hasOwner = true;
    response.setHeader("set-cookie", ["other=1", "n8n-auth=a%20b; Path=/"]);
    answer({});
  } else if (url === "/api/login") answer(takesLogin ? { token: "shop" } : { success: false, token: "no" });
  else response.writeHead(401).end();
});
let base = "";

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  base = `http://127.0.0.1:${typeof address === "object" && address?.port}`;
  for (const name of ["QOR_ENGINE_URL", "SKARVEL_BASE_URL", "N8N_BASE_URL"]) vi.stubEnv(name, base);
  store = await import("../store/local-store");
  store.initDb({ folder: desk.folder, keychain: new TestKeychain() });
  registry = await import("../windows/view-registry");
  broker = await import("../session/app-identity-broker");
  const { setupToolViews } = await import("./tool-views");
  setupToolViews(requests, () => main);
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
  store.getDb().close();
  desk.close();
});
beforeEach(() => {
  signOut();
  views.length = 0;
  jar.clear();
  asked.length = 0;
  signIn("ada@x.y");
});

function signIn(id: string): void {
  store.setAuth("jwt_token", `token of ${id}`);
  store.setAuth("user_data", JSON.stringify({ id, email: id }));
}

function signOut(): void {
  store.clearUserAuth();
  broker.clearIdentity();
  registry.destroyAllViews();
}

const ask = (member: RequestMember, args: unknown[] = [], from: { page: ShellPage } = main) => {
  const channel = `qor:${member.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`;
  return requests.answer({ page: from.page, window: null }, channel, args);
};
const rect = { x: 10.4, y: 20, width: 300, height: 200 };
const last = () => views.at(-1) ?? new TestView({ partition: "", label: "", policy: standIn({}) });

it("signs in to Skarvel before its view loads, and loads again only for a reason", async () => {
  const mount = () => ask("skarvelViewMount", [{ base, rect }]);
  expect(await ask("skarvelViewMount", [{ base }], popover)).toEqual({ ok: false, error: "unauthorized sender" });
  expect(await mount()).toEqual({ ok: true, sso: true, reason: "ok" });
  expect([...jar.keys()]).toEqual([`persist:skarvel:ada_x_y ${base} qor_app_token`]);
  last().tell("loading", undefined);
  await ask("skarvelViewHide");
  expect(last().shown).toBe(false);
  main.pushes.length = 0;
  await mount();
  expect(main.pushes).toEqual([["qor:skarvel-view-state", { status: "loading" }]]);
  expect(last()).toMatchObject({ shown: true, loads: [`${base}/`], rect: { ...rect, x: 10 } });

  last().tell("navigated", { url: base, status: 503 });
  await mount();
  await mount();
  expect(last().loads).toHaveLength(2);
  await ask("skarvelSetSeed", [" my gateway's token "]);
  await mount();
  expect(last().loads).toHaveLength(3);
  expect(last().script).toContain("my gateway's token");
  expect(await ask("skarvelGetSeed", [], popover)).toBe("");
  const [before] = jar.values();
  await ask("skarvelViewReload");
  expect([...jar.values()]).not.toEqual([before]);
  expect(last().loads).toHaveLength(4);

  signOut();
  expect(last().closed).toBe(true);
  signIn("bo");
  await mount();
  expect(views.map(({ options }) => options.partition)).toEqual(["persist:skarvel:ada_x_y", "persist:skarvel:bo"]);
  expect(last().script).toBe("");
});

it("plants nothing and shows nothing for a user or a page that is gone, or at an address that is not trusted", async () => {
  const held = () => {
    let release = () => {};
    hold = new Promise((resolve) => {
      release = resolve;
    });
    return release;
  };
  let release = held();
  let mounting = ask("skarvelViewMount", [{ base, rect }]);
  await vi.waitFor(() => expect(askedFor("/api/auth/app-token")).toHaveLength(1));
  signOut();
  release();
  expect(await mounting).toEqual({ ok: false, error: "signed out" });
  expect([views, jar.size]).toEqual([[], 0]);

  signIn("ada@x.y");
  release = held();
  mounting = ask("skarvelViewMount", [{ base, rect }]);
  const other = await ask("skarvelViewMount", [{ base: "https://other.example", rect }]);
  expect(other).toEqual({ ok: true, sso: false, reason: "untrusted-origin" });
  await ask("skarvelViewBounds", [{ ...rect, x: 99 }]);
  await ask("skarvelViewHide");
  release();
  await mounting;
  expect(jar.size).toBe(0);
  expect(last()).toMatchObject({ shown: false, rect: { x: 99 } });

  signOut();
  signIn("ada@x.y");
  release = held();
  mounting = ask("skarvelViewMount", [{ base, rect }]);
  main.emit("document-started");
  release();
  await mounting;
  expect(last().shown).toBe(false);
});

it("signs everybody in to n8n as its one owner, and never replaces a password that cannot be read", async () => {
  const mount = () => ask("n8nViewMount", [{ base, rect, path: "/home?x=1" }]);
  expect(await mount()).toEqual({ ok: true, sso: true, reason: "ok" });
  expect(askedFor("/rest/owner/setup")).toMatchObject([{ email: "ada@x.y", firstName: "QOR" }]);
  expect(last().loads).toEqual([`${base}/home?x=1&theme=dark`]);
  expect([...jar.values()]).toEqual(["a b"]);

  signOut();
  signIn("bo");
  expect(await mount()).toMatchObject({ sso: true });
  expect(askedFor("/rest/login").at(-1)).toMatchObject({ emailOrLdapLoginId: "ada@x.y" });
  await mount();
  expect(last()).toMatchObject({ reloads: 1, loads: [expect.any(String)] });

  store.getDb().prepare("UPDATE auth SET value = 'ENC1:AAAA' WHERE key = 'n8n_embed_pw'").run();
  const before = asked.length;
  expect(await mount()).toMatchObject({ sso: false, reason: "no stored n8n password" });
  expect(asked.slice(before).map(({ url }) => url)).toEqual(["/rest/login", "/rest/settings"]);
  expect(await ask("n8nViewMount", [{ base: "https://n8n.example" }])).toMatchObject({
    reason: "untrusted n8n origin",
  });
});

it("keeps a tool's last page until the next one is there, since its browser would forget the new sign-in with it", async () => {
  await ask("skarvelViewMount", [{ base, rect }]);
  const before = last();
  const other = "https://other.example";
  await ask("skarvelViewMount", [{ base: other, rect }]);
  expect(before).toMatchObject({ shown: false, closed: false });
  before.tell("navigated", { url: base, status: 503 });
  await ask("skarvelViewMount", [{ base: other, rect }]);
  expect(last().loads).toEqual([`${other}/`]);
  last().tell("loading", undefined);
  expect([before.closed, last().closed]).toEqual([true, false]);
});

it("opens Loomcart with its secret, tells nobody of it, and signs in again once for each opening", async () => {
  const off = "http://127.0.0.1:9";
  const mounted = await ask("loomcartViewMount", [{ base: off, secret: "s&cret", route: "orders" }]);
  expect(mounted).toEqual({ ok: true });
  expect(last().loads).toEqual([`${off}/api/qor-sso?s=s%26cret&url=%2Forders%3Fembed%3D1`]);
  last().tell("failed", { code: -102, description: "ERR_CONNECTION_REFUSED" });
  await ask("loomcartViewMount", [{ base: off, route: "orders" }]);
  expect(last().loads).toHaveLength(2);

  await ask("loomcartSetLogin", [{ id: " me ", password: "wrong" }]);
  expect(await ask("loomcartLoginStatus")).toEqual({ hasLogin: true, hasSecret: true });
  takesLogin = false;
  await ask("loomcartViewMount", [{ base, secret: "" }]);
  expect(last().loads).toEqual([`${base}/loomcart?embed=1`]);
  const bounce = () => last().tell("navigated", { url: `${base}/login?next=x`, status: 200 });
  bounce();
  bounce();
  await vi.waitFor(() => expect(askedFor("/api/login")).toHaveLength(2));
  expect(jar.size).toBe(0);

  takesLogin = true;
  await ask("loomcartSetLogin", [{ id: "me", password: "right" }]);
  bounce();
  await vi.waitFor(() => expect(last().loads).toHaveLength(2));
  expect([...jar.values()]).toEqual(["shop"]);
  expect(await ask("loomcartSetLogin", [{ id: "me", password: "" }])).toEqual({ ok: true, hasLogin: false });
});

it("sends Loomcart's secret and login to no other address than the first that got them", async () => {
  const off = "http://127.0.0.1:9";
  await ask("loomcartSetLogin", [{ id: "me", password: "right" }]);
  await ask("loomcartViewMount", [{ base: off, secret: "s3cret" }]);
  const before = asked.length;
  await ask("loomcartViewMount", [{ base }]);
  expect(last().loads).toEqual([`${base}/loomcart?embed=1`]);
  expect(asked.slice(before).filter(({ url }) => url === "/api/login")).toEqual([]);
  expect(await ask("loomcartLoginStatus")).toEqual({ hasLogin: false, hasSecret: false });
  await ask("loomcartViewMount", [{ base: off }]);
  expect(await ask("loomcartLoginStatus")).toEqual({ hasLogin: true, hasSecret: true });
});

it("opens sign-in pages of the wiki inside the client until the user leaves, and all others outside", async () => {
  expect(await ask("wikiViewMount", [{ base: `${base}/`, rect }])).toMatchObject({ ok: true, sso: true });
  expect([...jar.keys()]).toEqual([`persist:wiki:ada_x_y ${base} qor_app_token`]);
  const wiki = last();
  for (const url of ["https://acme.slack.com/a", "https://notslack.com/", "mailto:a@b.c"])
    wiki.options.policy.onPopup(url);
  expect(views.map(({ options }) => options.title)).toEqual([undefined, "acme.slack.com"]);
  expect(last()).toMatchObject({ shown: true, options: { partition: "persist:wiki:ada_x_y" } });
  // A link of such a page leads on like the wiki's own.
  last().options.policy.onPopup("https://acme.slack.com/forgotten");
  expect(views).toHaveLength(3);
  signOut();
  expect(views.every(({ closed }) => closed)).toBe(true);
});

it("lays a chat over its tool, which may close itself and open what it built, and nothing else may", async () => {
  const stranger = { ok: false, error: "unauthorized sender" };
  await ask("n8nViewMount", [{ base, rect }]);
  const n8n = last();
  main.setBounds({ width: 300, height: 900 });
  expect(await ask("n8nChatShow")).toEqual({ ok: true });
  const chat = last();
  expect(chat.rect).toEqual({ x: 0, y: 364, width: 380, height: 520 });
  expect(chat.loads[0]).toMatch(/^file:.*index\.html#\/n8n-chat-widget$/);
  main.setBounds({ width: 1200, height: 800 });
  main.emit("resized");
  expect(chat.rect).toMatchObject({ x: 804, y: 264 });

  // It holds the bridge, so it leaves the client's own page for nothing.
  const { allowNavigation } = chat.options.policy;
  const allows = (url: string) => allowNavigation({ url, isMainFrame: true });
  expect([chat.loads[0] ?? "", "https://a.example/", "file:///etc/passwd"].map(allows)).toEqual([true, false, false]);

  expect(await ask("n8nViewLoad", ["/workflow/7"], chat)).toEqual({ ok: true });
  expect(n8n.loads.at(-1)).toBe(`${base}/workflow/7?theme=dark`);
  expect([await ask("n8nViewHide", [], chat), await ask("n8nChatHide", [], popover)]).toEqual([stranger, stranger]);
  expect(await ask("n8nChatHide", [], chat)).toEqual({ ok: true });
  expect(chat.shown).toBe(false);

  await ask("loomcartViewMount", [{ base, rect }]);
  await ask("loomcartChatShow");
  expect(await ask("n8nChatHide", [], last())).toEqual(stranger);
  await ask("loomcartViewHide");
  expect(last().shown).toBe(false);
  signOut();
  expect(views.every(({ closed }) => closed)).toBe(true);
  // The first sign-out clears what an earlier run has left.
  expect(cleared).toEqual(["chats-1", "chats-2"]);
});
