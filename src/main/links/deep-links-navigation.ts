import type { AgentConversationRef, ChannelTarget, ConnectAppRequest } from "../../shared/bridge";
import type { PushChannel } from "../../shared/bridge-channels";
import { displayText } from "../egress/display-text";
import { log } from "../egress/log";
import { parseAgentDraftDeepLink } from "./agent-draft-link";
import { LINK_ID_RE, parseChannelDeepLink } from "./channel-link";
import { parseMissionDeepLink } from "./mission-link";
import { parseRunDeepLink } from "./run-link";
import { parseWorkObjectDeepLink } from "./work-object-link";

/** A kind of link that takes the main window's page to a place. */
interface NavigationLink {
  pattern: RegExp;
  channel: PushChannel;
  /** What is pushed; null when the link is refused, which is then in the log. */
  read: (url: string) => unknown[] | null;
  /** Without a window such a link is dropped instead of waiting for one. */
  dropsWithoutWindow?: boolean;
}

const AGENT_LINK_RE = /^qor:\/\/agent\/([^/]+)\/conversation\/([^/?#]+)(?:\/message\/([^/?#]+))?/;
const AGENT_SLUG_RE = /^[A-Za-z0-9][A-Za-z0-9_-]*$/;
const APP_ID_RE = /^[a-z0-9][a-z0-9.-]*$/;
const MAX_LOGGED_CHARS = 200;

/** Tried in this order. */
export const NAVIGATION_LINKS: NavigationLink[] = [
  { pattern: /^qor:\/\/connect-app/, channel: "qor:connect-app", read: readConnectApp, dropsWithoutWindow: true },
  {
    pattern: /^qor:\/\/run\//,
    channel: "qor:navigate-runs",
    read: parsedBy(parseRunDeepLink, "Blocked run deep link with invalid id"),
  },
  {
    pattern: /^qor:\/\/(?:approval|deliverable)\//,
    channel: "qor:navigate-work-object",
    read: parsedBy(parseWorkObjectDeepLink, "Blocked work-object deep link with invalid id"),
  },
  {
    pattern: /^qor:\/\/mission\//,
    channel: "qor:navigate-mission",
    read: parsedBy(parseMissionDeepLink, "Blocked mission deep link with invalid id"),
  },
  {
    pattern: /^qor:\/\/agent-drafts\//,
    channel: "qor:navigate-agent-draft",
    read: parsedBy(parseAgentDraftDeepLink, "Blocked agent-drafts deep link with invalid id"),
  },
  { pattern: AGENT_LINK_RE, channel: "qor:navigate-agent-conversation", read: readAgentConversation },
  { pattern: /^qor:\/\/channel\//i, channel: "qor:navigate-channel", read: readChannel },
];

function refuse(warning: string, value?: string): null {
  // Only what has a place in one line of the log gets there.
  const details = value === undefined ? [] : [displayText(value, MAX_LOGGED_CHARS) ?? ""];
  log.warn(`[qor-desktop] ${warning}`, ...details);
  return null;
}

function parsedBy(parse: (url: string) => unknown, warning: string): NavigationLink["read"] {
  return (url) => {
    const target = parse(url);
    return target === null ? refuse(warning) : [target];
  };
}

function readChannel(url: string): [string, ChannelTarget | null] | null {
  const link = parseChannelDeepLink(url);
  if (!link) return refuse("Blocked deep link with invalid channel slug");
  const target: ChannelTarget = {};
  if (link.threadRootId) target.threadRootId = link.threadRootId;
  if (link.messageId) target.messageId = link.messageId;
  return [link.slug, link.threadRootId || link.messageId ? target : null];
}

function readAgentConversation(url: string): [AgentConversationRef] | null {
  const [, slug = "", conversationId = "", messageId] = AGENT_LINK_RE.exec(url) ?? [];
  if (!AGENT_SLUG_RE.test(slug)) return refuse("Blocked agent deep link with invalid slug:", slug);
  if (!LINK_ID_RE.test(conversationId)) return refuse("Blocked agent deep link with invalid conversation id");
  if (messageId === undefined || LINK_ID_RE.test(messageId)) {
    return [{ slug, conversationId, messageId: messageId ?? null }];
  }
  refuse("Dropped invalid message id from agent deep link");
  return [{ slug, conversationId, messageId: null }];
}

/** The link may carry a token as well: it is never read, so that it reaches no page and no log. */
function readConnectApp(link: string): [ConnectAppRequest] | null {
  if (!URL.canParse(link)) return null;
  const query = new URL(link).searchParams;
  const appId = query.get("app") ?? "";
  const url = query.get("url") ?? "";
  if (!APP_ID_RE.test(appId)) return refuse("Blocked connect-app deep link with invalid app id:", appId);
  if (!/^https:\/\//i.test(url)) return refuse("Blocked connect-app deep link: url must be https");
  return [{ appId, url }];
}
