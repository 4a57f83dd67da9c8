import type { Engine } from "../engine";
import type { Channel } from "./channels";
import { closeChannel } from "./close-channel";

/** So few that a step is short even when each of them is as long as it may be. */
const atOnce = 10;

/** What lies in a channel, in the order in which it goes. */
const contents = [
  // What belongs to the channel, and what belongs to that: items of lists, deliveries of connectors.
  `DELETE FROM records WHERE (kind, id) IN (
     SELECT item.kind, item.id FROM records r JOIN records item ON item.scope = r.id WHERE r.scope = :id LIMIT ${atOnce})`,
  `DELETE FROM records WHERE (kind, id) IN (SELECT kind, id FROM records WHERE scope = :id LIMIT ${atOnce})`,
  // Each of its configuration files has a scope of its own.
  `DELETE FROM records WHERE (kind, id) IN (
     SELECT kind, id FROM records WHERE scope > :id || '/' AND scope < :id || '0' LIMIT ${atOnce})`,
  "DELETE FROM attachments WHERE id IN (SELECT id FROM attachments WHERE channel_id = :id LIMIT 1)",
  `DELETE FROM messages WHERE n IN (SELECT n FROM messages WHERE channel_id = :id LIMIT ${atOnce})`,
  `DELETE FROM activities WHERE n IN (SELECT n FROM activities WHERE channel_id = :id LIMIT ${atOnce})`,
  `DELETE FROM frames WHERE channel_id = :id AND seq IN (SELECT seq FROM frames WHERE channel_id = :id LIMIT ${atOnce})`,
  "DELETE FROM channels WHERE id = :id",
];

/** Deletes channels for good. They are gone for everybody at once; what was written there follows bit by bit. */
export function deletionOfChannels(engine: Engine): (channel: Channel) => void {
  const { store, chores } = engine;
  const clear = chores.define("deleted_channel", function* (id) {
    for (const deleteSome of contents) while (store.run(deleteSome, { id })) yield;
  });
  return (channel) =>
    store.write(() => {
      closeChannel(engine, channel);
      store.run("DELETE FROM members WHERE channel_id = ?", channel.id);
      store.run("DELETE FROM task_rooms WHERE channel_id = ?", channel.id);
      // Its address is free for another one.
      store.run("UPDATE channels SET status = 'deleted', slug = id WHERE id = ?", channel.id);
      clear(channel.id);
    });
}
