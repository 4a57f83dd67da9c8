import { getUiMode, recordOf, textOf, windowStore } from "../session";
import { isConversationId } from "../stores";
import type { PlaceFields } from "./place";

type Stored = string | null | undefined;

/** How a place reaches its screen: by an event where the screen is open, else by what waits in the window's storage. */
export interface HandOff<Fields> {
  event: string;
  /** What the event brings, where that isn't the fields themselves. */
  detail?: (fields: Fields) => unknown;
  keys: readonly string[];
  /** A value for each key. */
  put: (fields: Fields) => readonly Stored[];
  /** What the values stand for, in the event's form; null when nothing waits. */
  find: (values: readonly (string | null)[]) => unknown;
  /** Both may bring anything. */
  parse: (from: unknown) => Fields | null;
}

/** A key for each field. */
const inKeys = (keys: Readonly<Record<string, string>>) => ({
  keys: Object.values(keys),
  put: (fields: object) => Object.keys(keys).map((name) => textOf(recordOf(fields)[name])),
  find: (values: readonly (string | null)[]) =>
    values.some((value) => value !== null)
      ? Object.fromEntries(Object.keys(keys).map((name, at) => [name, values[at]]))
      : null,
});

/** All fields in one key. */
const asJson = (key: string) => ({
  keys: [key],
  put: (fields: object) => [JSON.stringify(fields)],
  find([text]: readonly (string | null)[]): unknown {
    try {
      return JSON.parse(text ?? "null");
    } catch {
      return "unreadable";
    }
  },
});

const CHANNEL_KEYS = { slug: "qor:pendingChannel", messageId: "qor:pendingMessage", threadRootId: "qor:pendingThread" };
const CONVERSATION_KEYS = {
  slug: "qor:pendingAgentSlug",
  conversationId: "qor:pendingAgentConv",
  messageId: "qor:pendingAgentMsg",
};
const TASK_KEY = "qor:pendingCwlTask";
/** Set when the boards have to come on screen first. */
const BOARDS_KEY = "qor:pendingCwlNav";
const TASK_EVENT = "qor:open-cwl-task";

export const channelHandOff: HandOff<PlaceFields["channel"]> = {
  event: "qor:select-channel",
  ...inKeys(CHANNEL_KEYS),
  parse(from) {
    const { slug, messageId, threadRootId } = recordOf(from);
    const wanted = textOf(slug);
    return wanted ? { slug: wanted, messageId: textOf(messageId), threadRootId: textOf(threadRootId) } : null;
  },
};

/** The thread that was asked for last, whatever channel it is in. */
export const waitingThread = (): string | null => windowStore.get(CHANNEL_KEYS.threadRootId);

/** Waits as the channel that it is. */
export const directMessageHandOff: HandOff<PlaceFields["direct-message"]> = {
  event: "qor:open-dm",
  keys: channelHandOff.keys,
  put: ({ dm: { slug } }) => channelHandOff.put({ slug }),
  find: () => null,
  parse(from) {
    const { dm } = recordOf(from);
    const slug = textOf(recordOf(dm)["slug"]);
    return slug ? { dm: { ...recordOf(dm), slug } } : null;
  },
};

export const conversationHandOff: HandOff<PlaceFields["conversation"]> = {
  event: "qor:navigate-agent-conversation",
  ...inKeys(CONVERSATION_KEYS),
  parse(from) {
    const { slug, conversationId, messageId } = recordOf(from);
    const agent = textOf(slug);
    if (!agent || !isConversationId(conversationId)) return null;
    return { slug: agent, conversationId, messageId: isConversationId(messageId) ? messageId : undefined };
  },
};

const PROJECT_ID = /^[A-Za-z0-9_-]{1,128}$/;
const isProjectId = (value: unknown): value is string => typeof value === "string" && PROJECT_ID.test(value);

export const projectHandOff: HandOff<PlaceFields["project"]> = {
  event: "qor:open-project",
  ...asJson("qor:pendingProject"),
  parse(from) {
    const { agentId, projectId, tab } = recordOf(from);
    if (!isProjectId(agentId) || !isProjectId(projectId)) return null;
    return tab === "conversations" || tab === "code" ? { agentId, projectId, tab } : null;
  },
};

export const appHandOff: HandOff<PlaceFields["app"]> = {
  event: "qor:open-app",
  ...inKeys({ appId: "qor:pendingApp" }),
  parse(from) {
    const appId = textOf(recordOf(from)["appId"]);
    return appId ? { appId } : null;
  },
};

export const appConnectionHandOff: HandOff<PlaceFields["app-connection"]> = {
  event: "qor:connect-app",
  // The address is read from the storage, which holds it only until the app's page is there.
  detail: ({ appId }) => ({ appId }),
  ...asJson("qor:connectApp"),
  parse(from) {
    const { appId, url } = recordOf(from);
    return typeof appId === "string" && typeof url === "string" ? { appId, url } : null;
  },
};

/** A place of which there is but one. */
const asFlag = (event: string, key: string): HandOff<object> => ({
  event,
  keys: [key],
  put: () => ["1"],
  find: ([flag]) => flag ?? null,
  parse: () => ({}),
});

export const activityHandOff = asFlag("qor:open-activity", "qor:pendingActivity");
export const threadsHandOff = asFlag("qor:open-threads", "qor:pendingThreads");
export const draftsHandOff = asFlag("qor:open-drafts", "qor:pendingDrafts");

export const taskHandOff: HandOff<PlaceFields["task"]> = {
  event: TASK_EVENT,
  detail: ({ id }) => id,
  keys: [TASK_KEY, BOARDS_KEY],
  put: ({ id }) => [id, getUiMode() === "new" ? "1" : null],
  find: ([id]) => id ?? null,
  parse: (from) => (typeof from === "string" && from ? { id: from } : null),
};

export const boardsHandOff: HandOff<PlaceFields["boards"]> = {
  event: TASK_EVENT,
  detail: ({ taskId }) => taskId,
  keys: [BOARDS_KEY],
  put: () => ["1"],
  find: ([flag]) => flag && (windowStore.get(TASK_KEY) ?? ""),
  parse: (from) => ({ taskId: textOf(from) }),
};

/** The viewer stands in every main window: nothing has to wait. */
export const deliverableHandOff: HandOff<PlaceFields["deliverable"]> = {
  event: "qor:artifact-record-open",
  keys: [],
  put: () => [],
  find: () => null,
  parse(from) {
    const id = textOf(recordOf(from)["id"]);
    return id ? { id } : null;
  },
};
