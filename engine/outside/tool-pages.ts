/*
 * Serves four small tools as HTML pages and JSON, each with its own way to sign in. Skarvel asks
 * about the visitor's token at each visit, n8n and Loomcart hand out session ids against
 * credentials, and the wiki trades a code for a name. Sessions live inside each start call, so two
 * servers share none and a restart ends them all. In every handler the order of the checks
 * matters: it decides who gets to see a failing page, and it keeps redirects from going in
 * circles.
 */
import { randomUUID } from "node:crypto";
import { escapeHtml } from "../core/browser-page";
import { type Reply, type SmallServer, startSmallServer, type Visit } from "./small-server";

/**
 * Small stand-ins of the tools that the client shows as views of their own, with real sign-ins that can end. Any page's
 * address with `?status=503` shows how one that fails looks.
 */

const page = (title: string, text: string, more = ""): Reply => ({
  content: `<!doctype html><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style>body{font:15px/1.5 system-ui;margin:32px;max-width:40em}input,button{font:inherit;padding:4px 8px;margin:4px 4px 4px 0}</style>
<h1>${escapeHtml(title)}</h1><p>${escapeHtml(text)}</p>${more}`,
});

/**
 * Gives null when the visit asks for no failure, so that callers can go on with `??`. A missing
 * status becomes 0 and a word becomes NaN, and neither reaches 400.
 */
const failing = ({ query }: Visit): Reply | null =>
  Number(query.get("status")) >= 400
    ? { ...page("Out of service", "This tool is being repaired."), status: Number(query.get("status")) }
    : null;

/** Browsers leave out tabs: what stands around one may name another computer. */
const isOwnPath = (address: string) => /^\/(?![/\\])[!-~]*$/.test(address);

/**
 * Goes in as `more`, which `page` inserts as markup; title and text are escaped.
 */
const NOTES = `<label>Note <input aria-label="Note"></label><p><a href="/second">Another page</a></p>`;

/** `nameOf` gives who an app token was made for, when it still holds. */
export function startSkarvel(port: number, nameOf: (token: string) => string | null): Promise<SmallServer> {
  return startSmallServer(port, (visit) => {
    // Looked up at every visit and kept nowhere, so a token that no longer holds ends the sign-in
    // with the next page.
    const name = nameOf(visit.cookies.get("qor_app_token") ?? "");
    // The script builds the key from the page's own address, with `ws:` for http and `wss:` for
    // https, and reports whether the session storage holds something under it. It reaches the
    // paragraph as `seed`, since browsers make elements with an id global. Both the signed-in page
    // and the Connect page carry it.
    const seeded = `<p id="seed"></p><script>
      const key = "openclaw.control.token.v1:" + (location.protocol === "https:" ? "wss:" : "ws:") + "//" + location.host;
      if (sessionStorage.getItem(key)) seed.textContent = "A gateway token was handed over.";</script>`;
    const signedIn = name ? page("Control", `Signed in as ${name}. All agents are at rest.`, NOTES + seeded) : null;
    return failing(visit) ?? signedIn ?? page("Connect", "Enter the token of this gateway to go on.", seeded);
  });
}

export function startN8n(port: number): Promise<SmallServer> {
  // Null until the first setup. `/rest/settings` shows the setup for just as long, and afterwards
  // a second setup gets 400, so the first owner stays.
  let owner: { email: unknown; password: unknown } | null = null;
  const sessions = new Set<string>();
  // Each sign-in adds a session and leaves the earlier ones valid.
  const signedIn = (): Reply => {
    const session = randomUUID();
    sessions.add(session);
    return { headers: { "set-cookie": `n8n-auth=${session}; Path=/; HttpOnly; SameSite=Lax` }, content: { data: {} } };
  };
  return startSmallServer(port, (visit) => {
    const { method, path, body, cookies } = visit;
    const isSignedIn = sessions.has(cookies.get("n8n-auth") ?? "");
    switch (`${method} ${path}`) {
      case "GET /rest/login":
        return isSignedIn ? {} : { status: 401 };
      case "GET /rest/settings":
        return { content: { data: { userManagement: { showSetupOnFirstLoad: !owner } } } };
      case "POST /rest/owner/setup":
        if (owner) return { status: 400 };
        owner = { email: body.email, password: body.password };
        return signedIn();
      case "POST /rest/login":
        return owner && owner.email === body.emailOrLdapLoginId && owner.password === body.password
          ? signedIn()
          : { status: 401 };
      default:
        // Comes before `failing`, so in n8n only someone signed in sees a page with `?status=503`
        // fail.
        if (!isSignedIn) return page("Sign in to n8n", "Enter the e-mail address and password of the owner.");
        // `/workflow/nightly-report` is shown under the title "nightly report", whether or not
        // such a workflow was ever made.
        if (path.startsWith("/workflow/"))
          return page(
            path.slice("/workflow/".length).replaceAll("-", " "),
            "Built just now. It runs each night at three.",
          );
        return failing(visit) ?? page("Workflows", "Three workflows are active. The last one ran this morning.", NOTES);
    }
  });
}

/**
 * There are two ways in: a link that carries the shared secret, or the id and password. Both end
 * in a token that `sessions` knows, and the pages accept it from the `token` cookie alone.
 */
export function startLoomcart(port: number, secret: string, login: { id: string; password: string }) {
  const sessions = new Set<string>();
  const session = () => {
    const token = randomUUID();
    sessions.add(token);
    return token;
  };
  return startSmallServer(port, (visit) => {
    const { method, path, query, body, cookies } = visit;
    if (path === "/api/qor-sso") {
      const url = query.get("url") ?? "/";
      // A wrong secret and a target outside this tool end alike, at the login page and without a
      // session.
      if (query.get("s") !== secret || !isOwnPath(url)) return { status: 302, headers: { location: "/login" } };
      return { status: 302, headers: { location: url, "set-cookie": `token=${session()}; Path=/; SameSite=Lax` } };
    }
    if (method === "POST" && path === "/api/login") {
      const isRight = body.id === login.id && body.password === login.password;
      // This way sets no cookie: the caller gets the token in the body and has to put it into the
      // `token` cookie itself.
      return { content: isRight ? { success: true, token: session() } : { success: false } };
    }
    // Has to stand before the session check, which redirects here and would otherwise loop.
    if (path === "/login") return page("Sign in", "Enter the id and password of your shop.");
    if (!sessions.has(cookies.get("token") ?? "")) return { status: 302, headers: { location: "/login" } };
    return failing(visit) ?? page("Orders", "Twelve orders wait to be printed, two of them since yesterday.", NOTES);
  });
}

/** It knows nobody by itself: it sends its visitors to `signInAt` and learns their name by the code that they come back with. */
export function startWiki(
  port: number,
  signInAt: string,
  nameOf: (code: string) => string | null,
): Promise<SmallServer> {
  // From session to name. The name is fixed at sign-in and not asked for again.
  const names = new Map<string, string>();
  return startSmallServer(port, (visit) => {
    const { path, query, cookies, headers } = visit;
    const goTo = (location: string, more = {}): Reply => ({ status: 302, headers: { location, ...more } });
    // Handled first, because a visitor who comes back with a code has no session yet.
    if (path === "/auth/callback") {
      const name = nameOf(query.get("code") ?? "");
      // Leading to `/` instead would send the visitor straight back to the sign-in, round and
      // round.
      if (!name) return goTo("/?signedOut=1");
      const session = randomUUID();
      names.set(session, name);
      const state = query.get("state") ?? "";
      const cookie = { "set-cookie": `wiki-session=${session}; Path=/; HttpOnly; SameSite=Lax` };
      // `state` arrives in the address, where anybody can write it, so only a path within the wiki
      // is followed.
      return goTo(isOwnPath(state) ? state : "/", cookie);
    }
    // Here a failure shows even without a session, since this comes before the sign-in.
    const broken = failing(visit);
    if (broken) return broken;
    if (query.get("signedOut")) return page("Sign in", "Sign in with Slack to read the handbook.");
    const name = names.get(cookies.get("wiki-session") ?? "");
    if (!name) {
      // `state` holds the path that was asked for, without its query, so that `/second` can be
      // where the callback leads. The host is the one that the browser used, so the cookie is set
      // where it will be sent.
      const back = new URLSearchParams({ redirect_uri: `http://${headers.host}/auth/callback`, state: path });
      return goTo(`${signInAt}?${back}`);
    }
    const words = `Good to see you, ${name}. How we work: where things are, and whom to ask about them.`;
    return page("Handbook", words, NOTES);
  });
}
