import type { Engine } from "../engine";
import type { Channel } from "./channels";

/** Ends what would go on in a channel that is deleted. Nobody could open it any more to end it there. */
export function closeChannel(engine: Engine, channel: Channel): void {
  const { store, hub, turns, scheduledTasks, bridges } = engine;
  store.write(() => {
    turns.endWork({ channelId: channel.id });
    scheduledTasks.pause("channel_deleted", channel.id);
    // Their chats can be joined to another channel.
    bridges.rooms.clear(channel.id);
    store.run("UPDATE channels SET status = 'archived' WHERE id = ?", channel.id);
    hub.dismiss(channel.id);
  });
}
