/*
 * Lists somebody's direct messages and opens the one with a given person. Asking again for the
 * same person gives the same conversation, since it is made only when the pair has none yet.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type ChannelRecord, channelFor, listChannels } from "./channel-list";
import { tellPersonOfMembership } from "./membership";

const directMessage = (channel: ChannelRecord) => ({ ...channel, is_member: 1 });

export function registerDirectMessages(api: Api, engine: Engine): void {
  const { store, channels, people } = engine;

  // IS NULL sorts as 0 or 1, so conversations in which nobody has written yet come last, the
  // latest made first.
  api.user("GET /api/dms", ({ person }) => ({
    dms: listChannels(store, person.id, "c.status = 'active' AND c.type = 'dm' AND m.member_id IS NOT NULL", {
      order: "c.last_message_at IS NULL, c.last_message_at DESC, c.created_at DESC, c.id",
    }).map(directMessage),
  }));

  api.user("POST /api/dms", ({ person, body }) => {
    const peer = people.byId(body({ userId: z.string() }).userId);
    if (peer?.status !== "active") throw notFound("person");
    if (peer.id === person.id) throw new Refusal(400, "Choose somebody else to write to.");
    // Looking and making share one write, and the other person is told only when the conversation
    // is new.
    const { id } = store.write(() => {
      const known = channels.knownDirectMessage(person.id, peer.id);
      if (known) return known;
      const made = channels.directMessage(person.id, peer.id);
      tellPersonOfMembership(engine, made, peer.id, true);
      return made;
    });
    const channel = channelFor(store, person.id, id);
    if (!channel) throw notFound("channel");
    return { dm: directMessage(channel) };
  });
}
