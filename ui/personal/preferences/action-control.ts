/*
 * Reads and saves the workspace's action control setting over one admin endpoint, and turns each
 * answer into an `ActionControlResult`. Answers pass through zod schemas that are strict about
 * what decides permissions and lenient about what is merely shown. Saving is a PUT through the
 * same function as reading, so both share headers, status handling and parsing. The `revision` of
 * a loaded view has to travel back with a save, and a 409 answer becomes a `conflict`.
 */
import { adminHeaders, cutText, fetchWithTimeout } from "@core";
import { z } from "zod";

const PATH = "/api/admin/workspace/action-control";
const MAX_SERVERS = 10;
const MAX_ERRORS = 20;

/**
 * No `catch` here or on the modes: an unknown tier fails the whole view, which ends as
 * "unavailable" instead of being shown as a permission that the engine did not state.
 */
const tier = z.enum(["auto", "approve", "deny"]);
/** What cannot be undone, or what nobody knows yet, never runs by itself. */
const strictTier = z.enum(["approve", "deny"]);
/**
 * A missing or malformed flag reads as false. For `write_auto_allowed` that is the cautious side.
 */
const flag = z.boolean().catch(false);
const cut = (length: number) => z.string().transform((text) => cutText(text, length));
const cutOrNone = (length: number) => cut(length).nullable().catch(null);

/** The records of a list; whatever else stands in it is skipped. */
const records = <T>(entry: z.ZodType<T>, most: number) =>
  z
    .array(z.unknown())
    .catch([])
    .transform((list) => list.flatMap((value) => entry.safeParse(value).data ?? []).slice(0, most));

/**
 * Both fields have fallbacks, so `{ name: "one" }` is kept with the reason "unverified", while a
 * bare string such as "?" is no object and is skipped by `records`.
 */
const unverifiedServer = z.object({ name: cut(100).catch("server"), reason: cut(40).catch("unverified") });

const actionControlView = z
  .object({
    flag: z.enum(["shadow", "enforce"]),
    configured: flag,
    config: z.object({
      mode: z.enum(["read_only", "all", "custom"]),
      tiers: z.object({ read: tier, write: tier, destructive: strictTier }),
      new_actions: strictTier,
      revision: z.int().catch(0),
      new_actions_since: cutOrNone(40),
      updated_at: cutOrNone(40),
    }),
    floor: z.object({
      unverified_servers: records(unverifiedServer, MAX_SERVERS),
      unverified_truncated: flag,
      write_auto_allowed: flag,
    }),
  })
  .transform(({ flag, configured, config, floor }) => ({
    /** "shadow": the engine only writes down what it would block. */
    flag,
    configured,
    settings: { mode: config.mode, tiers: config.tiers, newActions: config.new_actions },
    revision: config.revision,
    newActionsSince: config.new_actions_since,
    updatedAt: config.updated_at,
    unverifiedServers: floor.unverified_servers,
    unverifiedTruncated: floor.unverified_truncated,
    writeAutoAllowed: floor.write_auto_allowed,
  }));

/** How far agents may go with marketplace tools in this workspace. */
export type ActionControlView = z.infer<typeof actionControlView>;
export type ActionControlSettings = ActionControlView["settings"];
export type ActionMode = ActionControlSettings["mode"];

const fieldError = z.object({
  field: cut(60).catch(""),
  rule: cut(80).catch("invalid"),
  message: cut(400).catch("This value is not allowed."),
});
export type ActionFieldError = z.infer<typeof fieldError>;

/**
 * Parses the body of a refusal. A missing list becomes empty and a missing message null, so an
 * empty object is still a valid refusal.
 */
const refusal = z.object({ errors: records(fieldError, MAX_ERRORS), message: cutOrNone(300) });

/**
 * Stands in when a 422 brings no usable error, so that the user is still told something. Its empty
 * field matches no row of the form.
 */
const UNEXPLAINED: ActionFieldError = { field: "", rule: "invalid", message: "The engine refused this setting." };

export type ActionControlResult =
  | { kind: "ok"; view: ActionControlView }
  /** Not for this user, or not on this engine. */
  | { kind: "hidden" }
  | { kind: "invalid"; errors: ActionFieldError[] }
  | { kind: "conflict"; message: string }
  | { kind: "unavailable" };

export async function fetchActionControl(
  init: RequestInit = {},
  fetcher: typeof fetchWithTimeout = fetchWithTimeout,
): Promise<ActionControlResult> {
  // Wraps the header building as well as the request, so a failure in either gives "unavailable"
  // and callers need not catch.
  try {
    // `Headers` accepts every form of `init.headers` and yields plain pairs with lower-case names,
    // which can be spread. The caller's pairs come last and win over an admin header of the same
    // key.
    const headers = { ...adminHeaders(), ...Object.fromEntries(new Headers(init.headers)) };
    const response = await fetcher(PATH, { ...init, headers });
    const { status } = response;
    if (status === 401 || status === 403 || status === 404) return { kind: "hidden" };
    // A body that is not JSON becomes null. With a good status it then fails the view schema; with
    // a bad one it counts as a refusal without details.
    const answer: unknown = await response.json().catch(() => null);
    if (response.ok) {
      const view = actionControlView.safeParse(answer).data;
      return view ? { kind: "ok", view } : { kind: "unavailable" };
    }
    const { errors = [], message } = refusal.safeParse(answer).data ?? {};
    if (status === 422) return { kind: "invalid", errors: errors.length ? errors : [UNEXPLAINED] };
    // `||` rather than `??`, so an empty message also gets the default text.
    if (status === 409) return { kind: "conflict", message: message || "The setting changed since it was loaded." };
    return { kind: "unavailable" };
  } catch {
    return { kind: "unavailable" };
  }
}

/** `revision` is that of the view which the user has edited. */
export const saveActionControl = (
  { mode, tiers, newActions }: ActionControlSettings,
  revision: number,
  fetcher?: typeof fetchWithTimeout,
): Promise<ActionControlResult> =>
  fetchActionControl(
    {
      method: "PUT",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ mode, tiers, new_actions: newActions, revision }),
    },
    fetcher,
  );

/**
 * Compares by value, since each edit makes a new object. A setting added to
 * `ActionControlSettings` must be compared here too, or an edit to it would not count as a change.
 */
export const isSameSettings = (one: ActionControlSettings, other: ActionControlSettings): boolean =>
  one.mode === other.mode &&
  one.newActions === other.newActions &&
  one.tiers.read === other.tiers.read &&
  one.tiers.write === other.tiers.write &&
  one.tiers.destructive === other.tiers.destructive;
