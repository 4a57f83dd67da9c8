/*
 * Ties the socket pool, the sync with the engine's channel lists and the frame intake into one
 * manager, and exports the functions of a single shared instance. Calls that concern lists or
 * tokens go to the sync, which fills the pool; the others go to the pool, its entries or the local
 * store. Frames take the opposite way, from the pool's callback into receiveFrame. Loading the
 * module also registers what has to end at quit and at sign-out.
 */
import type { ChannelCommand, MessagePicture, RefreshResult, UnreadCounts } from "../../../shared/bridge";
import { endsAtQuit, endsAtSignOut } from "../../boot/lifetimes";
import { type Clock, systemClock } from "../../clock";
import { showNotification } from "../../notifications/notification-manager";
import { getUnsentMessages, holdOfflineMessage, removeOfflineMessage } from "../../store/local-store";
import type { GetMainWindow } from "../../windows/main-window-rule";
import { getActiveChannel } from "../active-channel";
import { ChannelSync, type InitOptions, type ResyncOptions } from "./channel-sync";
import { reader, receiveFrame } from "./frame-intake";
import { joinNewChannels } from "./new-channels";
import { SocketPool, type UnreadHooks } from "./socket-pool";

export type { SendOutcome } from "./channel-sends";
export type { UnreadHooks } from "./socket-pool";
export { maskWsUrl } from "./socket-url";

export interface WsAuthContext {
  token: string;
  base: string;
}

/** The channel sockets of one signed-in user. They belong to the host, so they outlive every window. */
export function createWsManager(clock: Clock = systemClock) {
  // Shared by the frame intake and by meetChannels, so live frames and newly met channels notify
  // through the same function.
  const audience = {
    activeChannel: () => getActiveChannel(),
    notify: (...notice: Parameters<typeof showNotification>) => showNotification(...notice),
  };
  // The callback must not run inside the constructor: pool has no value until that returns, and
  // reading it earlier would throw.
  const pool = new SocketPool({ token: "", base: "", getMainWindow: () => null }, clock, (entry, text) =>
    receiveFrame(pool, audience, entry, text),
  );
  const sync = new ChannelSync(pool);

  return {
    initWsManager: (token: string, base: string, getMainWindow: GetMainWindow, options?: InitOptions) =>
      sync.init(token, base, getMainWindow, options),
    // News is repeated only after the refresh has succeeded, when the channel had its chance to
    // enter the pool; a failed refresh rejects and repeats nothing.
    async refreshChannels(token: string, base: string, getMainWindow: GetMainWindow, options?: ResyncOptions) {
      await sync.refresh(token, base, getMainWindow, options);
      if (options?.slug) pool.repeatNews(options.slug);
    },
    rotateToken: (token: string, base: string, getMainWindow: GetMainWindow) => sync.rotate(token, base, getMainWindow),
    /** For channels that the engine has named for the first time, with what is unread in them. */
    meetChannels: (unreads: UnreadCounts) => joinNewChannels(pool, sync, audience, reader, unreads),
    // With a slug alone, as in connectChannel("general"), name and id are both "general" and the
    // channel is no direct message.
    connectChannel: (slug: string, name = slug, channelId = slug, isDm = false) =>
      pool.connect({ slug, name, id: channelId, isDm }),
    disconnectChannel: (slug: string) => pool.disconnectChannel(slug),
    /** For a sign-out and the end of the program. */
    disconnectAll() {
      // The retry timer is cancelled before the sockets go, as a later reading of the lists could
      // open new ones.
      sync.endSession();
      pool.disconnectAll();
    },
    /** For another session or user: nothing that went wrong before counts any more. */
    resetWsAuthState: () => pool.reset(),
    getConnectionStates: () => pool.states(),
    getUnreadCounts: () => pool.unreadCounts(),
    markChannelRead: (slug: string) => pool.markRead(slug),
    setUnreadHooks: (hooks: UnreadHooks | null) => pool.setHooks(hooks),
    // Null until both token and base are set. The object is a fresh copy, so changing it does not
    // touch the session.
    getAuthContext(): WsAuthContext | null {
      const { token, base } = pool.session;
      return token && base ? { token, base } : null;
    },
    setAuthRefreshHandler: (refresh: (() => Promise<RefreshResult>) | null) => pool.tickets.setRefreshHandler(refresh),
    sendToChannel: (slug: string, command: ChannelCommand, pictures?: MessagePicture[]) =>
      pool.sendToChannel(slug, command, pictures),
    // Without a pool entry the stored messages are still listed, but none is marked here as
    // refused. The mark comes from the replay of the present connection and is put on a copy, not
    // written to the store.
    unsentMessages(slug: string, shown?: string[]) {
      const { channelId, replay } = pool.entries.get(slug) ?? {};
      return getUnsentMessages(slug, channelId, shown).map((message) =>
        replay?.hasGivenUp(message.clientRequestId) ? { ...message, refused: true } : message,
      );
    },
    // The running replay lets go of the message first, so that it does not send from its own list
    // what the store is to hold back.
    holdMessage(slug: string, id: string) {
      pool.entries.get(slug)?.replay?.drop(id);
      holdOfflineMessage(id);
    },
    /** Its author no longer wants to send it. What is on its way already may still arrive. */
    discardMessage(slug: string, id: string) {
      pool.entries.get(slug)?.replay?.drop(id);
      removeOfflineMessage(id);
    },
  };
}

/**
 * The methods are taken off their object here, so they must reach their state through pool and
 * sync and never through this.
 */
export const {
  initWsManager,
  refreshChannels,
  rotateToken,
  meetChannels,
  connectChannel,
  disconnectChannel,
  disconnectAll,
  resetWsAuthState,
  getConnectionStates,
  getUnreadCounts,
  markChannelRead,
  setUnreadHooks,
  getAuthContext,
  setAuthRefreshHandler,
  sendToChannel,
  unsentMessages,
  holdMessage,
  discardMessage,
} = createWsManager();
endsAtQuit("sockets", "channel sockets", disconnectAll);
endsAtSignOut("sockets", "channel sockets", disconnectAll);
// Sign-out needs this besides the disconnection, so that failures of one user do not count against
// the next; at quit there is no next one.
endsAtSignOut("sockets", "channel sockets' past", resetWsAuthState);
