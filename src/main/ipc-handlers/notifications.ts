/*
 * Ties the pages' notification requests to the local store, which holds the settings, and to the
 * notification manager, which shows the notices. Nothing is kept or decided here: each request
 * name leads to one function. Functions that are given a page's values pass through take first,
 * while those that read a setting are registered as they are.
 */
import type { HandlerRegistry } from "../../shell";
import {
  showApprovalNotification,
  showCrewlineNotification,
  showRunNotification,
  showScheduledNotification,
} from "../notifications/notification-manager";
import {
  getDemotedAgents,
  getDndSchedule,
  getNotifPrefs,
  isNotificationsEnabled,
  setAgentDemoted,
  setChannelMentionOnly,
  setChannelMuted,
  setDndSchedule,
  setNotificationsEnabled,
} from "../store/local-store";
import { answerPages, take } from "./answer-pages";

export function registerNotificationsIpc(registry: HandlerRegistry): void {
  const answer = answerPages(registry);
  answer("getNotifPrefs", getNotifPrefs);
  answer("setChannelMuted", take(setChannelMuted));
  answer("setChannelMentionOnly", take(setChannelMentionOnly));
  answer("getDndSchedule", getDndSchedule);
  answer("setDndSchedule", take(setDndSchedule));
  // Pages ask by the quoted name, which here differs from the store function's; changing it would
  // leave their requests unanswered.
  answer("getNotificationsEnabled", isNotificationsEnabled);
  answer("setNotificationsEnabled", take(setNotificationsEnabled));
  answer("getDemotedAgents", getDemotedAgents);
  answer("setAgentDemoted", take(setAgentDemoted));

  // A page may only ask: whether a notification appears, and how urgent it is, is the notification manager's to say.
  answer("notifyApprovalGate", take(showApprovalNotification));
  answer("notifyCrewline", take(showCrewlineNotification));
  answer("notifyRun", take(showRunNotification));
  answer("notifyScheduled", take(showScheduledNotification));
}
