import { netFetch } from "../egress/egress";
import { getAuthContext, getUnreadCounts, meetChannels } from "../realtime/ws-manager";
import { createTrayUnread } from "./unread-total";

/** The one count of unread messages: tray, taskbar and popover all show it. */
export const trayUnread = createTrayUnread({
  request: netFetch,
  getAuth: getAuthContext,
  getLocalCounts: getUnreadCounts,
  onNewChannels: (unreads) => void meetChannels(unreads),
});
