import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Channel } from "./channels";

/** A channel that this person may read: a public one, or one that they belong to. */
export function readableChannel(engine: Engine, person: Person, slug: string): Channel {
  const channel = engine.channels.bySlug(slug);
  if (!channel) throw notFound("channel");
  if (!mayRead(engine, person, channel))
    throw channel.type === "dm" ? notFound("channel") : notAllowed("Only members can see this channel.");
  return channel;
}

export const mayRead = (engine: Engine, person: Person, channel: Channel): boolean =>
  channel.is_private === 0 || engine.channels.member(channel.id, person.id) !== undefined;

/**
 * Whether somebody may still be where they let the outside read or write. Nobody is named for what was made before that was
 * asked.
 */
export function vouchesFor(engine: Engine, personId: string | undefined, channel: Channel): boolean {
  if (personId === undefined) return true;
  const person = engine.people.byId(personId);
  return person?.status === "active" && mayRead(engine, person, channel);
}

/** Whether this person may see what happens in a channel, or in none of them. */
export function seesPlace(engine: Engine, person: Person, channelId: string | null): boolean {
  const channel = channelId === null ? undefined : engine.channels.byId(channelId);
  return channelId === null || (channel !== undefined && mayRead(engine, person, channel));
}

/** A channel to which this person belongs, also one in which nobody writes any more. */
export function ownChannel(engine: Engine, person: Person, slug: string): Channel {
  const channel = readableChannel(engine, person, slug);
  if (!engine.channels.member(channel.id, person.id)) throw notAllowed("Join the channel first.");
  return channel;
}

/** A channel in which this person may write, react, pin and upload. */
export function joinedChannel(engine: Engine, person: Person, slug: string): Channel {
  const channel = ownChannel(engine, person, slug);
  refuseClosed(engine, channel);
  return channel;
}

/** A channel whose topic, members and settings this person may change. */
export function managedChannel(engine: Engine, person: Person, slug: string): Channel {
  const channel = engine.channels.bySlug(slug);
  if (!channel || channel.type === "dm") throw notFound("channel");
  if (!isChannelAdmin(engine, person, channel) && person.role !== "admin")
    throw notAllowed("Only channel admins can change this.");
  return channel;
}

export const isChannelAdmin = (engine: Engine, person: Person, channel: Channel): boolean =>
  engine.channels.member(channel.id, person.id)?.role === "admin";

export function refuseClosed(engine: Engine, channel: Channel): void {
  const reason = whyClosed(engine, channel);
  if (reason) throw new Refusal(400, reason);
}

export function whyClosed({ store }: Engine, { id, type, status }: Channel): string | null {
  if (status === "archived") return "This channel is archived.";
  if (type !== "task_room") return null;
  const room = store.get<{ state: string }>("SELECT state FROM task_rooms WHERE channel_id = ?", id);
  return room?.state === "closed" ? "This task room is closed and read-only." : null;
}
