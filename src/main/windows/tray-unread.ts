import { netFetch } from "../egress/egress";
import { createTrayUnread } from "../notifications/unread-total";
import { getAuthContext, getUnreadCounts } from "../realtime/ws-manager";

/** The one count of unread messages: tray, taskbar and popover all show it. */
export const trayUnread = createTrayUnread({
  request: netFetch,
  getAuth: getAuthContext,
  getLocalCounts: getUnreadCounts,
});
