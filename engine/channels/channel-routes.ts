/*
 * Registers the HTTP routes by which people list, find, make, read, describe and close channels
 * and set their repository, and those by which administrators oversee them. A handler first finds
 * the channel and checks the person's rights, then reads the input, and changes the store last.
 * Changes made here that open windows must hear of are published inside the same write, so the
 * frame goes out once the change is stored. Lists and single records come from the same query,
 * seen through the eyes of whoever asks.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { nameUpTo } from "../core/names";
import { makesOne } from "../core/once";
import { limit } from "../core/paging";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { managedChannel, mayRead, readableChannel, refuseClosed } from "./channel-access";
import { channelFor, listChannels } from "./channel-list";
import type { Channel } from "./channels";
import { closeChannel } from "./close-channel";
import { deletionOfChannels } from "./delete-channel";
import { tellPersonOfMembership } from "./membership";

/**
 * Any other value, such as "0" or "yes", counts as not given instead of failing the request.
 */
const flag = z.enum(["1", "true"]).optional().catch(undefined);
/** By one person, and still there: public ones stand in everybody's sidebar. */
const mostMade = 1000;

/**
 * What anybody may discover: direct messages, private channels and closed ones stay out.
 */
const isOpenChannel = "c.status = 'active' AND c.type = 'channel' AND c.is_private = 0";

export function registerChannels(api: Api, engine: Engine): void {
  const { store, channels, hub } = engine;

  api.user("GET /api/channels", ({ person, query }) => {
    // This list holds one's own channels and the open public ones, without direct messages. The
    // default list below has only one's own, direct messages included.
    if (query({ includePublic: flag }).includePublic)
      return {
        channels: listChannels(
          store,
          person.id,
          "c.status = 'active' AND c.type <> 'dm' AND (m.member_id IS NOT NULL OR (c.is_private = 0 AND c.type = 'channel'))",
        ),
      };
    const own = listChannels(store, person.id, "c.status = 'active' AND m.member_id IS NOT NULL");
    // The client's socket pool takes direct messages from their own list and would open them twice; the search finds
    // people by these rows.
    return { channels: own.map((channel) => (channel.type === "dm" ? { ...channel, is_member: 0 } : channel)) };
  });

  api.user("GET /api/channels/discover", ({ person, query }) => {
    const {
      search,
      limit: count,
      includeJoined,
    } = query({
      search: z.string().default(""),
      limit: limit(50, 100),
      includeJoined: flag,
    });
    // The text is sought in name, slug and description joined by spaces, regardless of case.
    // Joined channels come first, since `m.member_id IS NULL` sorts as 0 for them and 1 for the
    // rest.
    const found = listChannels(
      store,
      person.id,
      `${isOpenChannel} AND (:joined = 1 OR m.member_id IS NULL)
       AND (:search = '' OR instr(lower(c.name || ' ' || c.slug || ' ' || c.description), lower(:search)))`,
      {
        order: "m.member_id IS NULL, c.created_at, c.id",
        values: { joined: includeJoined ? 1 : 0, search: search.trim() },
      },
    );
    // The limit cuts the finished list, after sorting: with `includeJoined` the joined channels
    // use up places first.
    return {
      channels: found.slice(0, count).map((channel) => ({
        id: channel.id,
        slug: channel.slug,
        name: channel.name,
        description: channel.description,
        is_private: channel.is_private,
        member_count: channel.member_count,
        message_count: channel.message_count,
        joined: channel.is_member === 1,
      })),
    };
  });

  api.user(
    "POST /api/channels",
    makesOne(engine.keys, ({ person, body }) => {
      const wanted = body({
        name: nameUpTo(80),
        description: z.string().max(250).nullish(),
        is_private: z.boolean().default(false),
      });
      // Direct messages and channels no longer active don't count. With 999 the next one is still
      // made, with 1000 it is refused.
      const made = store.get<{ count: number }>(
        "SELECT count(*) AS count FROM channels WHERE created_by = ? AND status = 'active' AND type <> 'dm'",
        person.id,
      );
      if (made && made.count >= mostMade)
        throw new Refusal(409, `You have made ${mostMade} channels. Delete one of them first.`);
      // Channel, first member and news are one write: a failure midway leaves no channel without
      // an admin.
      return store.write(() => {
        const channel = channels.create({
          name: wanted.name,
          description: wanted.description ?? "",
          isPrivate: wanted.is_private,
          createdBy: person.id,
        });
        // Must come before the record is read below, or the maker would get it with `is_member` 0.
        channels.addMember(channel.id, { id: person.id, type: "user", role: "admin" });
        // On the person's other computers it shall appear as well.
        tellPersonOfMembership(engine, channel, person.id, true);
        return { channel: channelFor(store, person.id, channel.id) };
      });
    }),
  );

  api.user("GET /api/channels/:slug", ({ person, params }) => {
    const channel = channels.bySlug(params.slug);
    // To an outsider a direct message looks the same as a channel that doesn't exist.
    if (!channel || (channel.type === "dm" && !mayRead(engine, person, channel))) throw notFound("channel");
    const record = channelFor(store, person.id, channel.id);
    // Somebody outside learns that a private channel is there, so that they can ask to join, but not what it is about.
    const isOpen = mayRead(engine, person, channel);
    // An outsider still gets the name and the number of members, but neither the list of them nor
    // the number of messages. `lastReadAt` is undefined for whoever is not a member.
    return {
      channel: isOpen ? record : { ...record, description: "", message_count: 0 },
      members: isOpen ? membersOf(engine, channel.id) : [],
      lastReadAt: channels.member(channel.id, person.id)?.last_read_at,
    };
  });

  api.user("PUT /api/channels/:slug", ({ person, params, body }) => {
    const channel = managedChannel(engine, person, params.slug);
    refuseClosed(engine, channel);
    const { description } = body({ description: z.string().max(250).nullish() });
    // A missing description leaves the old one, null empties it. An unchanged text is neither
    // written nor published, so it takes no number in the stream.
    if (description !== undefined && (description ?? "") !== channel.description)
      store.write(() => {
        store.run("UPDATE channels SET description = ? WHERE id = ?", description ?? "", channel.id);
        hub.publish(channel.id, { type: "channel_updated", description: description ?? "", userId: person.id });
      });
    return {};
  });

  api.user("DELETE /api/channels/:slug", ({ person, params }) => {
    closeChannel(engine, managedChannel(engine, person, params.slug));
    return {};
  });

  // The repository is kept as JSON in the channel's row. The loose schema asks for an object and
  // lets all its fields through.
  const repositoryOf = (channel: Channel) => ({
    workspace: channel.repository ? z.looseObject({}).parse(JSON.parse(channel.repository)) : null,
  });
  // Setting and removing share this path: null clears the column. The rights are checked before
  // the write, and windows with the tool open load it again in both cases.
  const keepRepository = (slug: string, person: Person, repository: object | null) => {
    const channel = managedChannel(engine, person, slug);
    store.write(() => {
      store.run(
        "UPDATE channels SET repository = ? WHERE id = ?",
        repository && JSON.stringify(repository),
        channel.id,
      );
      hub.toolChanged(channel.id, "code");
    });
    return { workspace: repository };
  };
  api.user("GET /api/channels/:slug/workspace", ({ person, params }) =>
    repositoryOf(readableChannel(engine, person, params.slug)),
  );
  api.user("PUT /api/channels/:slug/workspace", ({ person, params, body }) => {
    const { repoUrl, defaultRef } = body({
      repoUrl: z.string().trim().min(1).max(2000),
      defaultRef: z.string().max(200).nullish(),
    });
    if (!/^(https?:\/\/|ssh:\/\/|git@)\S+$/.test(repoUrl))
      throw new Refusal(400, "This is not the address of a repository.");
    // The whole object replaces the earlier one, so a `defaultRef` that is null or left out is
    // gone afterwards.
    return keepRepository(params.slug, person, {
      repoUrl,
      ...(defaultRef && { defaultRef }),
      updatedBy: person.name,
      updatedAt: new Date().toISOString(),
    });
  });
  api.user("DELETE /api/channels/:slug/workspace", ({ person, params }) => keepRepository(params.slug, person, null));

  // Administrators address channels by id, not by slug. Direct messages are answered as not found,
  // which keeps them out of reading, closing and deleting by these routes.
  const adminChannel = (id: string): Channel => {
    const channel = channels.byId(id);
    if (!channel || channel.type === "dm") throw notFound("channel");
    return channel;
  };
  // Without a condition on the status, archived channels are listed here too; membership is not
  // asked for either.
  api.admin("GET /api/admin/channels", ({ person, query }) => ({
    channels: listChannels(
      store,
      person?.id ?? "",
      "c.type <> 'dm' AND (:search = '' OR instr(lower(c.name || ' ' || c.slug), lower(:search)))",
      { values: { search: query({ search: z.string().default("") }).search.trim() } },
    ),
  }));
  api.admin("GET /api/admin/channels/:id", ({ person, params }) => {
    const channel = channelFor(store, person?.id ?? "", adminChannel(params.id).id);
    return { channel, members: membersOf(engine, params.id), messageCount: channel?.message_count ?? 0 };
  });
  api.admin("PUT /api/admin/channels/:id", ({ params, body }) => {
    const channel = adminChannel(params.id);
    // The body is parsed just for its check: any status but "archived" is refused before the
    // channel is closed.
    body({ status: z.literal("archived") });
    closeChannel(engine, channel);
    return {};
  });
  // Prepared once at registration and shared by all requests.
  const deleteChannel = deletionOfChannels(engine);
  api.admin("DELETE /api/admin/channels/:id", ({ params }) => {
    deleteChannel(adminChannel(params.id));
    return {};
  });
}

/**
 * Leaves out when each member last read, and the email where there is none, so the field is absent
 * instead of empty.
 */
export const membersOf = (engine: Engine, channelId: string) =>
  engine.channels
    .members(channelId)
    .map(({ last_read_at: _, email, ...member }) => ({ ...member, ...(email && { email }) }));
