/*
 * Routes by which people and agents come into a channel, leave it, or get another listen mode. A
 * public channel is joined at once; for a private one a request is stored, which somebody who
 * manages the channel approves or rejects. Changes to requests are written first and then told to
 * those who can decide, because the number of waiting ones is counted from the store. External
 * agents go through externalAgents instead of the usual joining and leaving, and can only listen
 * for mentions.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { managedChannel, refuseClosed } from "./channel-access";
import type { Channel } from "./channels";
import { joinChannel, leaveChannel } from "./membership";

interface JoinRequest {
  id: string;
  userId: string;
  status: "pending" | "approved" | "rejected";
  createdAt: string;
}

const listenMode = z.enum(["mention", "always", "orchestrator"]);
const answersMentionsOnly = () => new Refusal(400, "An external agent answers only when it is mentioned.");

export function registerMembers(api: Api, engine: Engine): void {
  const { store, channels, hub, people, agents, externalAgents } = engine;
  const requests = recordsOf<JoinRequest>(store, "join_request");

  /** Tells who can decide how many wait to be let in; `asking` is the name of who just came. */
  const tellOfRequests = (channel: Channel, asking?: string) =>
    hub.tellPeople(
      (userId) => people.byId(userId)?.role === "admin" || channels.member(channel.id, userId)?.role === "admin",
      {
        type: "join_requests_changed",
        channelId: channel.id,
        channelSlug: channel.slug,
        channelName: channel.name,
        pending: requests.list(channel.id).filter(({ status }) => status === "pending").length,
        ...(asking && { asking }),
      },
    );

  api.user("POST /api/channels/:slug/members", ({ person, params, body }) => {
    const channel = managedChannel(engine, person, params.slug);
    refuseClosed(engine, channel);
    const {
      memberId,
      memberType,
      listenMode: mode,
    } = body({
      memberId: z.string(),
      memberType: z.enum(["user", "agent"]),
      listenMode: listenMode.nullish(),
    });
    // From here on found.id is used and no longer the memberId that was sent.
    const found = memberType === "agent" ? agents.find(memberId) : people.byId(memberId);
    if (found && externalAgents.all.get(found.id)) {
      // A mode that was left out counts as “mention”, so only an explicit other one is refused,
      // and that before anything is attached.
      if ((mode ?? "mention") !== "mention") throw answersMentionsOnly();
      externalAgents.attach(person, channel, found.id);
      return {};
    }
    // Both words are checked because found can be a person or an agent. Either one is answered as
    // if it did not exist.
    if (!found || found.status === "disabled" || found.status === "archived")
      throw notFound(memberType === "agent" ? "agent" : "person");
    // As a member it answers everybody in the channel. Not 403, which the page reads as "only channel admins".
    if ("restricted" in found && !engine.access.admits(person, found))
      throw new Refusal(400, `Ask for access to ${found.name} before you bring it here.`);
    joinChannel(engine, channel, { id: found.id, type: memberType, listenMode: mode ?? "mention" }, found.name);
    return {};
  });

  api.user("PUT /api/channels/:slug/members/:id", ({ person, params, body }) => {
    const channel = managedChannel(engine, person, params.slug);
    const wanted = body({ listenMode }).listenMode;
    // Setting “mention” passes here even for an external agent, as that is the mode it has to
    // have.
    if (wanted !== "mention" && externalAgents.all.get(params.id)) throw answersMentionsOnly();
    // The condition on the type means that a person's id changes no row and ends in “not found”.
    // Setting the mode that an agent has already still counts as a changed row, so it is no error.
    const changed = store.run(
      "UPDATE members SET listen_mode = ? WHERE channel_id = ? AND member_id = ? AND member_type = 'agent'",
      wanted,
      channel.id,
      params.id,
    );
    if (!changed) throw notFound("agent in this channel");
    hub.publish(channel.id, { type: "members_changed" });
    return {};
  });

  api.user("DELETE /api/channels/:slug/members/:id", ({ person, params }) => {
    const channel = channels.bySlug(params.slug);
    if (channel?.type === "dm") throw new Refusal(400, "Nobody can leave a direct message.");
    if (!channel) throw notFound("channel");
    // Called only for its refusal: everybody may take themselves out, but to remove somebody else
    // one has to manage the channel.
    if (params.id !== person.id) managedChannel(engine, person, params.slug);
    if (externalAgents.all.get(params.id)) externalAgents.leave(channel, params.id);
    else if (!leaveChannel(engine, channel, params.id)) throw notFound("member");
    return {};
  });

  api.user("POST /api/channels/:slug/join", ({ person, params }) => {
    const channel = channels.bySlug(params.slug);
    // A direct message answers like a channel that does not exist.
    if (!channel || channel.type === "dm") throw notFound("channel");
    // Comes before refuseClosed, so a member of a closed channel hears that they are in it
    // already.
    if (channels.member(channel.id, person.id))
      throw new Refusal(409, "You are a member already.", { status: "joined" });
    refuseClosed(engine, channel);
    if (!channel.is_private) {
      joinChannel(engine, channel, { id: person.id, type: "user" }, person.name);
      return { status: "joined" };
    }
    // Only a request that still waits stands in the way of a new one: after a rejection somebody
    // can ask again. Asking twice meanwhile gives the same answer, but stores nothing and tells
    // nobody.
    const isAsked = requests
      .list(channel.id)
      .some(({ userId, status }) => userId === person.id && status === "pending");
    if (!isAsked)
      store.write(() => {
        requests.put(channel.id, {
          id: newId("join"),
          userId: person.id,
          status: "pending",
          createdAt: new Date().toISOString(),
        });
        // Has to follow the put. With two waiting already, those who decide are told of three.
        tellOfRequests(channel, person.name);
      });
    return { status: "requested" };
  });

  // Gives decided requests too, with their status. Names and emails are those of today; for a
  // person who is not found, “Somebody” and an empty email stand in.
  api.user("GET /api/channels/:slug/join-requests", ({ person, params }) => ({
    requests: requests
      .list(managedChannel(engine, person, params.slug).id)
      .map(({ id, userId, status, createdAt }) => ({
        id,
        user_name: people.byId(userId)?.name ?? "Somebody",
        user_email: people.byId(userId)?.email ?? "",
        created_at: createdAt,
        status,
      })),
  }));

  // The id comes from the path and could belong to another channel. So the request must also be in
  // the list of this one, or who manages one channel could decide about the requests of others.
  const decide = (person: Person, slug: string, id: string, status: "approved" | "rejected") => {
    const channel = managedChannel(engine, person, slug);
    const request = requests.get(id);
    if (!request || !requests.list(channel.id).some((other) => other.id === id)) throw notFound("request");
    if (request.status !== "pending") throw notAllowed("This request was decided already.");
    // Can be missing when the person is gone. The request is then still marked as decided, but
    // nobody joins.
    const asking = people.byId(request.userId);
    // The new status is stored before the telling, so this request no longer counts as pending: of
    // three that waited, two are left.
    store.write(() => {
      requests.put(channel.id, { ...request, status });
      if (status === "approved" && asking) joinChannel(engine, channel, { id: asking.id, type: "user" }, asking.name);
      tellOfRequests(channel);
    });
    return {};
  };
  api.user("POST /api/channels/:slug/join-requests/:id/approve", ({ person, params }) =>
    decide(person, params.slug, params.id, "approved"),
  );
  api.user("POST /api/channels/:slug/join-requests/:id/reject", ({ person, params }) =>
    decide(person, params.slug, params.id, "rejected"),
  );
}
