/*
 * Connects a person's account to an outside service, with a consent page that the engine serves
 * itself. A signed-in client asks for a start and gets a link with a state; the page behind it
 * trades the state for a ticket, and the client hands the ticket in to get the stored connection.
 * The person's id goes along from state to ticket, because the pages in between know no signed-in
 * person. Connections are kept in the store, while tickets and the times of starts are in memory
 * and gone after a restart.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { escapeHtml, sendPage } from "../core/browser-page";
import { elapsed } from "../core/clock";
import { newId, newSecret } from "../core/ids";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import { Tickets } from "../core/tickets";
import type { Engine } from "../engine";

interface Provider {
  slug: string;
  name: string;
  enabled: boolean;
}

/** The outside services of the sample workspace. A page of the engine's own asks for leave in their place. */
const providers: Provider[] = [
  { slug: "github", name: "GitHub", enabled: true },
  { slug: "weather-archive", name: "Weather Archive", enabled: true },
  { slug: "old-archive", name: "Old Archive", enabled: false },
];

interface Connection {
  id: string;
  provider_slug: string;
  provider_name: string;
  account_label: string;
  status: "active" | "revoked" | "needs_reauth";
}

interface Leave {
  userId: string;
  provider: Provider;
}

const mostStarts = 10;
const startsWithin = 10 * 60 * 1000;

export function registerConnections(api: Api, engine: Engine): void {
  const connections = recordsOf<Connection>(engine.store, "connection");
  // The expires_at that the client is told comes from startsWithin and not from here, so both need
  // changing together.
  const states = new Tickets<Leave>(10 * 60);
  const tickets = new Map<string, Leave & { account: string; endsAt: number; isUsed: boolean }>();
  const starts = new Map<string, number[]>();

  api.user("GET /api/user/connections", ({ person }) => ({
    providers: providers.filter(({ enabled }) => enabled).map(({ slug, name }) => ({ slug, name })),
    connections: connections.list(person.id),
  }));

  api.user("DELETE /api/user/connections/:id", ({ person, params }) => {
    // Only this person's own are searched, so the id of somebody else's connection is answered
    // like one that does not exist.
    if (!connections.list(person.id).some(({ id }) => id === params.id)) throw notFound("connection");
    connections.remove(params.id);
    return {};
  });

  api.user("POST /api/connections/start", ({ person, body }) => {
    const wanted = body({ provider_slug: z.string(), return_to: z.string() });
    const provider = providers.find(({ slug }) => slug === wanted.provider_slug);
    if (!provider) throw new Refusal(404, "provider_not_found");
    // Must match to the letter. It is not kept: the consent page builds the same link again from
    // the slug.
    if (wanted.return_to !== `qor://connections/${provider.slug}`) throw new Refusal(400, "invalid_return_to");
    if (!provider.enabled) throw new Refusal(409, "provider_disabled");
    const now = elapsed();
    // Starts older than ten minutes drop out. Ten within that time refuse the eleventh, and a
    // refused one is not noted, so trying on does not lengthen the wait.
    const recent = (starts.get(person.id) ?? []).filter((at) => at > now - startsWithin);
    if (recent.length >= mostStarts) throw new Refusal(429, "too_many_attempts");
    starts.set(person.id, [...recent, now]);
    return {
      // The client opens nothing but https for this.
      authorize_url: `${engine.addresses.https}/connect/consent?state=${states.issue({ userId: person.id, provider })}`,
      expires_at: new Date(Date.now() + startsWithin).toISOString(),
    };
  });

  const expired = "<p>This request has run out. Begin anew in Tamberlyn.</p>";

  api.open("GET /connect/consent", ({ query, reply }) => {
    const { state } = query({ state: z.string() });
    // Only looked at, since the form below sends the same state again and the POST must still find
    // it.
    const leave = states.look(state);
    if (!leave) return sendPage(reply.code(410), "Start again", expired);
    const name = escapeHtml(leave.provider.name);
    return sendPage(
      reply,
      `Connect ${leave.provider.name}`,
      `<p>The local engine stands in for ${name}. Tamberlyn would like to read and write there in your name.</p>
      <form method="post">
        <input type="hidden" name="state" value="${escapeHtml(state)}">
        <label>Your account at ${name} <input name="account" maxlength="200" value="halmwetter"></label>
        <button>Allow</button> <button name="decline" value="1">Decline</button>
      </form>`,
    );
  });

  api.open("POST /connect/consent", ({ body, reply }) => {
    const sent = body({ state: z.string(), account: z.string().max(200).default(""), decline: z.string().optional() });
    const leave = states.use(sent.state);
    if (!leave) return sendPage(reply.code(410), "Start again", expired);
    const back = `qor://connections/${leave.provider.slug}`;
    // A browser sends decline only when that button was pressed. The 303 makes it follow with a
    // GET after the POST.
    if (sent.decline) return reply.redirect(`${back}?status=error&code=access_denied`, 303);
    const ticket = newSecret();
    const account = sent.account.trim() || "halmwetter";
    tickets.set(ticket, { ...leave, account, endsAt: elapsed() + 5 * 60 * 1000, isUsed: false });
    return reply.redirect(`${back}?status=authorized&ticket=${ticket}`, 303);
  });

  api.user("POST /api/connections/finalize", ({ person, body }) => {
    const { ticket } = body({ ticket: z.string().max(256) });
    const leave = tickets.get(ticket);
    if (!leave) throw new Refusal(404, "ticket_invalid");
    // Tested before the ticket is marked, so a try by the wrong person does not use it up for the
    // right one.
    if (leave.userId !== person.id) throw new Refusal(403, "user_mismatch");
    // The browser may deliver one link twice.
    if (leave.isUsed) throw new Refusal(409, "ticket_used");
    if (leave.endsAt < elapsed()) throw new Refusal(410, "ticket_expired");
    // Nothing is awaited between the test and this mark, so two deliveries cannot both get
    // through.
    leave.isUsed = true;
    // Connecting the same service again keeps the id, so the new account label takes the place of
    // the old one.
    const known = connections.list(person.id).find(({ provider_slug }) => provider_slug === leave.provider.slug);
    const connection: Connection = {
      id: known?.id ?? newId("conn"),
      provider_slug: leave.provider.slug,
      provider_name: leave.provider.name,
      account_label: leave.account,
      status: "active",
    };
    connections.put(person.id, connection);
    return { status: "connected", connection };
  });
}
