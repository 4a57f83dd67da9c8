/*
 * Runs two HTTP services that hold their data in memory: the mailboxes of a team, and a manager of
 * browser profiles and proxies. Both answer `/health` first and then refuse whatever comes without
 * the right token or key. Their handlers change the lists in place, so the next request sees the
 * change, and additions go through `keep`, which drops the oldest entries beyond 200. A restart
 * brings back the seeded entries alone.
 */
import { randomUUID } from "node:crypto";
import { keep, type Reply, type SmallServer, startSmallServer } from "./small-server";

/**
 * One copy of a letter, in one mailbox. `address` is the owner of the copy, whichever side of the
 * letter they are on.
 */
interface Mail {
  id: string;
  address: string;
  folder: "in" | "sent";
  from: string;
  to: string;
  subject: string;
  text: string;
  receivedAt: number;
  isRead: boolean;
}

const refused = (status: number, error: string): Reply => ({ status, content: { error } });

/** The team's mailboxes. One token opens them all; the client decides who may read which. */
export function startMailbox(port: number, token: string, domain: string): Promise<SmallServer> {
  const addresses = [`post@${domain}`];
  const mails: Mail[] = [];
  // Stores a letter twice, for the recipient under "in" and for the sender under "sent". Each copy
  // has its own id, so reading one leaves the other as it is. The limit of `keep` counts copies
  // over all mailboxes together: 200 copies are 100 letters.
  const deliver = (from: string, to: string, subject: string, text: string) => {
    const mail = { from, to, subject, text, receivedAt: Date.now(), isRead: false };
    keep(
      mails,
      { ...mail, id: randomUUID(), address: to, folder: "in" },
      { ...mail, id: randomUUID(), address: from, folder: "sent", isRead: true },
    );
  };
  deliver(`archive@${domain}`, `post@${domain}`, "Your code", "Your code is 402118.");
  const letter = "The new masts arrive on Thursday. How to set one up: https://masts.example/how-to";
  for (const name of ["jonas", "ines"]) deliver(`post@${domain}`, `${name}@${domain}`, "Masts on Thursday", letter);

  return startSmallServer(port, ({ method, path, query, headers, body }) => {
    if (path === "/health") return { content: { ok: true } };
    if (headers.authorization !== `Bearer ${token}`) return refused(401, "Unknown token");
    // The query wins over the body. Lower case is needed because `/internal-send` stores
    // recipients that way.
    const address = (query.get("address") ?? String(body.address ?? "")).toLowerCase();
    // Letters are looked up by id in this list only, so the id of a letter in another mailbox
    // finds nothing and is refused.
    const own = mails.filter((mail) => mail.address === address);
    switch (`${method} ${path}`) {
      case "GET /addresses":
        return { content: { addresses } };
      case "GET /code":
        return {
          content: {
            codes: mails.flatMap(({ text, to }) => {
              // Takes the first run of exactly six digits: 402118 counts, 4021187 does not,
              // because of the word boundaries. Without a match the empty array leaves `code`
              // undefined, and the letter adds nothing.
              const [code] = /\b\d{6}\b/.exec(text) ?? [];
              return code ? [{ code, address: to }] : [];
            }),
          },
        };
      case "GET /inbox":
      case "GET /messages": {
        const folder = query.get("folder") ?? "in";
        const found = own.filter((mail) => mail.folder === folder && !(query.get("unread") === "1" && mail.isRead));
        // Letters are stored oldest first. Turning them round before the cut makes the limit drop
        // the oldest ones, not the newest.
        return { content: { messages: found.toReversed().slice(0, Number(query.get("limit") ?? 50)) } };
      }
      case "GET /message": {
        const mail = own.find(({ id }) => id === query.get("id"));
        return mail ? { content: { message: mail } } : refused(403, "This message is in another mailbox");
      }
      case "POST /read": {
        const mail = own.find(({ id }) => id === body.id);
        if (!mail) return refused(403, "This message is in another mailbox");
        // `mail` is the stored object itself, so later answers show it as read. Doing this twice
        // changes nothing more.
        mail.isRead = true;
        return { content: { ok: true } };
      }
      case "POST /internal-send": {
        const to = String(body.to).toLowerCase();
        const [name, ...rest] = to.split("@");
        if (!name || /\s/.test(name) || rest.join("@") !== domain)
          return refused(400, `Letters go to the team only: to addresses that end in @${domain}.`);
        deliver(String(body.from), to, String(body.subject ?? ""), String(body.text ?? ""));
        return { content: { ok: true } };
      }
      case "POST /mailboxes":
        if (!addresses.includes(`${body.localPart}@${domain}`)) keep(addresses, `${body.localPart}@${domain}`);
        return { content: { address: `${body.localPart}@${domain}` } };
      default:
        return refused(404, "There is nothing here");
    }
  });
}

/** The browser profiles on this computer. */
export function startHestomar(port: number, key: string): Promise<SmallServer> {
  const profiles = ["Shop window", "Press"].map((name) => ({ id: randomUUID(), name, status: "ready" }));
  const proxies = [
    { id: "p1", name: "Harbour", type: "http", host: "192.0.2.7", port: 8080, password: "hidden", status: "active" },
  ];
  // Functions rather than arrays, so that each request sees the present state: a launched profile
  // turns up under browsers at once.
  const lists = new Map<string, () => unknown[]>([
    ["/api/v1/profiles", () => profiles],
    ["/api/v1/browsers", () => profiles.filter(({ status }) => status === "running")],
    ["/api/v1/proxies", () => proxies],
    ["/api/v1/warming/plans", () => [{ id: "w1", name: "A quiet week" }]],
  ]);
  const failed = (status: number, message: string): Reply => ({ status, content: { error: { message } } });
  const given = (data: unknown): Reply => ({ content: { success: true, data } });
  return startSmallServer(port, ({ method, path, headers, body }) => {
    if (path === "/health") return given({ status: "ok" });
    if (headers["x-api-key"] !== key) return failed(401, "Unknown key");
    if (method === "POST" && path === "/api/v1/mcp/tokens") return given({ token: `scoped-${randomUUID()}` });
    const list = lists.get(path);
    if (method === "GET" && list) return { content: { success: true, data: list(), meta: { total: list().length } } };
    if (method === "POST" && path === "/api/v1/profiles") {
      const profile = { id: randomUUID(), name: String(body.name ?? "New profile"), status: "ready" };
      keep(profiles, profile);
      return given(profile);
    }
    if (path === "/api/v1/browsers/stop-all") {
      for (const profile of profiles) profile.status = "ready";
      return given(null);
    }
    if (method === "POST" && path === "/api/v1/proxies") {
      const { name = "New proxy", type = "http", host = "", port = 0, password = "" } = body;
      const made = { type: String(type), host: String(host), port: Number(port), password: String(password) };
      keep(proxies, { id: randomUUID(), name: String(name), ...made, status: "new" });
      // `keep` adds at the end and trims at the front, so the last entry is the one just made.
      return given(proxies.at(-1));
    }
    // `/api/v1/proxies/p1/check` gives `p1` and `/check`. For a path of another shape both are
    // undefined, no proxy matches, and the request goes on to the profiles below.
    const [, proxyId, isCheck] = /^\/api\/v1\/proxies\/([^/]+)(\/check)?$/.exec(path) ?? [];
    const proxy = proxies.find((known) => known.id === proxyId);
    if (proxy) {
      if (isCheck) proxy.status = "active";
      else if (method === "DELETE") proxies.splice(proxies.indexOf(proxy), 1);
      return given(proxy);
    }
    // A path that nothing above has answered ends here too. Without a match `id` is undefined, no
    // profile is found, and the answer is 404.
    const [, id, action] = /^\/api\/v1\/profiles\/([^/]+)(?:\/(launch|stop))?$/.exec(path) ?? [];
    const profile = profiles.find((known) => known.id === id);
    if (!profile) return failed(404, "There is no such profile");
    // A launch or a stop sets the status whatever it was before, so a repeat is harmless.
    if (method === "POST" && action) profile.status = action === "launch" ? "running" : "ready";
    if (method === "DELETE") profiles.splice(profiles.indexOf(profile), 1);
    return given(method === "DELETE" ? null : profile);
  });
}
