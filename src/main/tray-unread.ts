import { netFetch } from "./egress";
import { createTrayUnread } from "./unread-total";
import { getAuthContext, getUnreadCounts } from "./ws-manager";

/** The one count of unread messages: tray, taskbar and popover all show it. */
export const trayUnread = createTrayUnread({
  request: netFetch,
  getAuth: getAuthContext,
  getLocalCounts: getUnreadCounts,
});
