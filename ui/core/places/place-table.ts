/*
 * Maps each kind of place to the address of its screen and, where an address doesn't say enough,
 * to the hand-off that tells the screen the rest. When a place is opened, its row decides what
 * happens: null refuses it, a string is navigated to before any event goes out, and undefined
 * skips the navigation and leaves just the event. A second table builds the links for some of the
 * kinds.
 */
import { getUiMode, isMissionId, isValidRunId } from "../session";
import {
  activityHandOff,
  appConnectionHandOff,
  appHandOff,
  boardsHandOff,
  channelHandOff,
  conversationHandOff,
  deliverableHandOff,
  directMessageHandOff,
  draftsHandOff,
  type HandOff,
  projectHandOff,
  taskHandOff,
  threadsHandOff,
} from "./hand-off";
import type { PlaceFields, PlaceKind } from "./place";

interface PlaceRules<Fields> {
  /** The address of its screen; null where this user has none, nothing for what opens over any screen. */
  address: (fields: Fields, isAdmin: boolean) => string | null | undefined;
  /** What the screen at the address has to be told besides. */
  handOff?: HandOff<Fields>;
}

/**
 * Mapped over every PlaceKind, so a kind added to PlaceFields without a row in the table fails to
 * compile.
 */
export type PlaceTable = { readonly [Kind in PlaceKind]: PlaceRules<PlaceFields[Kind]> };

const PROPOSAL_ID = /^[A-Za-z0-9_-]{1,64}$/;
const DELIVERABLE_ID = /^[A-Za-z0-9_-]{4,64}$/;
/**
 * Runs of letters and digits joined by single separators: my-app.v2 passes, while a slash, a
 * leading dot or two dots in a row fail. The id therefore stays one segment of the path.
 */
const APP_ID = /^[a-z0-9]+([._-][a-z0-9]+)*$/i;

const at = (path: string) => () => path;
const inShell = at("/chat");

/**
 * Undefined and empty fields are left out, and without any field the question mark goes too: a
 * view of x alone gives /library?view=x, no fields give /library.
 */
function withQuery(path: string, fields: Readonly<Record<string, string | undefined>>): string {
  const query = Object.entries(fields).flatMap(([name, value]) =>
    value ? [`${name}=${encodeURIComponent(value)}`] : [],
  );
  return query.length ? `${path}?${query.join("&")}` : path;
}

/** The classic look has its task boards in the console. */
const boardsAddress = (isAdmin: boolean): string | null => {
  if (getUiMode() === "new") return "/chat";
  return isAdmin ? "/console/crewline" : null;
};

/** Where each kind of place is, and how it is opened there. */
export const PLACES: PlaceTable = {
  channel: { address: inShell, handOff: channelHandOff },
  "direct-message": { address: inShell, handOff: directMessageHandOff },
  conversation: { address: inShell, handOff: conversationHandOff },
  project: { address: inShell, handOff: projectHandOff },
  app: { address: inShell, handOff: appHandOff },
  "app-connection": {
    address: ({ appId }) => (APP_ID.test(appId) ? `/apps/${appId}` : null),
    handOff: appConnectionHandOff,
  },
  activity: { address: inShell, handOff: activityHandOff },
  threads: { address: inShell, handOff: threadsHandOff },
  drafts: { address: inShell, handOff: draftsHandOff },

  boards: { address: (_, isAdmin) => boardsAddress(isAdmin), handOff: boardsHandOff },
  task: { address: ({ id }, isAdmin) => (isValidRunId(id) ? boardsAddress(isAdmin) : null), handOff: taskHandOff },
  run: {
    address({ id }, isAdmin) {
      // An id that fails the check still leads to a screen, whereas a task with such an id gives
      // null and isn't opened.
      if (!isValidRunId(id)) return isAdmin ? "/console/runs" : "/chat";
      return isAdmin ? `/console/runs/${id}` : `/runs/${id}`;
    },
  },
  approval: { address: (_, isAdmin) => (isAdmin ? "/console/approvals" : null) },
  deliverable: {
    // With undefined the current screen stays and nothing is put in the storage; the event alone
    // carries the id. A malformed id gives null, so no event is sent.
    address: ({ id }) => (DELIVERABLE_ID.test(id) ? undefined : null),
    handOff: deliverableHandOff,
  },
  mission: { address: ({ id = "" }) => (isMissionId(id) ? `/missions/${id.toLowerCase()}` : "/missions") },
  scheduled: { address: ({ id, isNew }) => withQuery("/scheduled", { task: id, new: isNew ? "1" : undefined }) },
  "agent-draft": {
    // An id that doesn't match, the empty default included, is dropped from the query, and an
    // admin still gets the page without it.
    address: ({ id = "" }, isAdmin) =>
      isAdmin ? withQuery("/console/agents/drafts", { proposal: PROPOSAL_ID.test(id) ? id : undefined }) : null,
  },

  library: { address: ({ view, provider }) => withQuery("/library", { view, provider }) },
  "app-builder": { address: at("/apps/build") },
  later: { address: at("/later") },
  files: { address: at("/files") },
  "people-directory": { address: at("/directory/people") },
  "channel-directory": { address: at("/directory/channels") },
  page: { address: ({ path }) => path },
};

const linkTo = (...parts: readonly (string | null | undefined)[]) =>
  `qor://${parts.map((part) => encodeURIComponent(part ?? "")).join("/")}`;
/**
 * Gives the name and the id together or neither, so that an absent id leaves no lone name in the
 * link.
 */
const withPart = (name: string, id: string | null | undefined) => (id ? [name, id] : []);

type LinkedKind = "channel" | "conversation" | "task" | "run" | "approval" | "deliverable" | "mission" | "agent-draft";

/** What the host takes back here from anywhere on the machine, for the places that can be sent to others. */
export const PLACE_LINKS: { readonly [Kind in LinkedKind]: (fields: PlaceFields[Kind]) => string } = {
  channel: ({ slug, threadRootId, messageId }) =>
    linkTo("channel", slug, ...withPart("thread", threadRootId), ...withPart("message", messageId)),
  conversation: ({ slug, conversationId, messageId }) =>
    linkTo("agent", slug, "conversation", conversationId, ...withPart("message", messageId)),
  task: ({ id }) => linkTo("task", id),
  run: ({ id }) => linkTo("run", id),
  approval: ({ id }) => linkTo("approval", id),
  deliverable: ({ id }) => linkTo("deliverable", id),
  mission: ({ id }) => linkTo("mission", id),
  "agent-draft": ({ id }) => linkTo("agent-drafts", id),
};
