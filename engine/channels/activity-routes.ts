/*
 * Answers what happened in channels: pages of activities from all of a person's channels or from
 * one, how many are unread, and the mark that they were read. A route picks a Source, the start of
 * a query up to and into its WHERE, and adds a condition in SQL; values from the request are
 * bound. The count comes first, for it stops at mostListed and settles both the bounds of the page
 * and which form of the source is used. Marking as read stores a time and a row number, and the
 * personal unread count compares with both.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { limit, offset } from "../core/paging";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { readableChannel } from "./channel-access";
import { everybody } from "./messages";

interface Row {
  id: string;
  channel_id: string;
  channel_name: string;
  channel_slug: string;
  channel_type: string;
  activity_type: string;
  actor_id: string;
  actor_type: string;
  actor_name: string;
  actor_kind: "person" | "agent" | "app";
  subject_id: string | null;
  subject_type: string | null;
  parent_id: string | null;
  summary: string;
  /**
   * Null for a reader outside the channel when everybody was mentioned, as there is no joined_at
   * to compare; that counts as no mention.
   */
  mentions_reader: number | null;
  followers: string;
  created_at: string;
}

/** Nobody reads on for so long, and to count or skip more would take seconds. */
const mostListed = 10_000;

/** What each tab of the personal list holds. Whoever joined later was not among everybody. */
const tabs = {
  mentions: `(a.mentioned <> '[]' AND (instr(a.mentioned, json_quote(:me))
    OR (a.mentioned = '["${everybody.id}"]' AND m.joined_at <= a.created_at)))`,
  threads: `a.activity_type IN ('message_sent', 'agent_responded')
    AND a.parent_id IN (SELECT root_id FROM thread_follows WHERE user_id = :me AND following = 1)`,
  dms: "c.type = 'dm'",
  reactions: "a.activity_type = 'reaction_added'",
};
type Tab = keyof typeof tabs;
const tabNames: Tab[] = ["mentions", "threads", "dms", "reactions"];
const actorKinds = ["person", "agent", "app"] as const;

/** Where to look for activities: few are found through their channels, and the newest of many by going back in time. */
interface Source {
  few: string;
  many: string;
}
const byOthers = "WHERE m.member_id = :me AND c.status = 'active' AND a.actor_id <> :me";
/**
 * CROSS JOIN makes SQLite keep the tables in the order written: few walks from the person's
 * memberships to the activities, many walks the activities and checks the membership for each.
 */
const inOwnChannels: Source = {
  few: `FROM members m CROSS JOIN channels c ON c.id = m.channel_id
    CROSS JOIN activities a ON a.channel_id = c.id ${byOthers}`,
  many: `FROM activities a CROSS JOIN channels c ON c.id = a.channel_id
    CROSS JOIN members m ON m.channel_id = c.id ${byOthers}`,
};
const followed = `FROM thread_follows f CROSS JOIN activities a ON a.parent_id = f.root_id
  CROSS JOIN channels c ON c.id = a.channel_id CROSS JOIN members m ON m.channel_id = c.id
  ${byOthers} AND f.user_id = :me AND f.following = 1`;
const inFollowedThreads: Source = { few: followed, many: followed };
/**
 * Joins neither members nor channels, so the mentions and dms conditions cannot be used with it.
 * The reader's own doings stay in.
 */
const inChannel = "FROM activities a WHERE a.channel_id = :channel";
const inOneChannel: Source = { few: inChannel, many: inChannel };

type Values = Record<string, string | number | null>;

export function registerActivity(api: Api, engine: Engine): void {
  const { store } = engine;

  // The inner LIMIT ends the search: 12,000 matches count as 10,000, so a total of 10,000 means
  // that many or more.
  const count = ({ few }: Source, where: string, values: Values) =>
    store.get<{ total: number }>(
      `SELECT count(*) AS total FROM (SELECT 1 ${few} AND ${where} LIMIT ${mostListed})`,
      values,
    )?.total ?? 0;
  // Gives only the text of the query; the caller binds limit and offset. With 3 matches few is
  // used, at the cap many. The row number n settles the order of equal times, so that pages do not
  // overlap.
  const newest = ({ few, many }: Source, where: string, total: number) =>
    `SELECT a.n, a.created_at ${total < mostListed ? few : many} AND ${where}
     ORDER BY a.created_at DESC, a.n DESC LIMIT :limit OFFSET :offset`;

  const list = (
    source: Source,
    where: string,
    values: Values & { me: string },
    { limit, offset }: { limit: number; offset: number },
  ) => {
    const total = count(source, where, values);
    // Keeps the page within the total: of 10,000, offset 9,998 and limit 9 give limit 2, and
    // offset 12,000 gives limit 0. Without the max the limit would be negative, which SQLite takes
    // for no limit.
    const page = { offset: Math.min(offset, total), limit: Math.max(0, Math.min(limit, total - offset)) };
    // The inner query picks the row numbers of the page, so names and followers are looked up for
    // those rows only. Members are joined with LEFT because a public channel may be read from
    // outside.
    const rows = store.all<Row>(
      `SELECT a.*, ${tabs.mentions} AS mentions_reader, c.slug AS channel_slug, c.type AS channel_type, coalesce(
           (SELECT u.name FROM members p JOIN users u ON u.id = p.member_id
            WHERE c.type = 'dm' AND p.channel_id = c.id AND p.member_id <> :me), c.name) AS channel_name,
         (SELECT json_group_array(user_id) FROM thread_follows f
          WHERE f.root_id = coalesce(a.parent_id, a.subject_id) AND f.following = 1) AS followers
       FROM (${newest(source, where, total)}) page
       CROSS JOIN activities a ON a.n = page.n CROSS JOIN channels c ON c.id = a.channel_id
       LEFT JOIN members m ON m.channel_id = c.id AND m.member_id = :me
       ORDER BY a.created_at DESC, a.n DESC`,
      { ...values, ...page },
    );
    return {
      activities: rows.map((row) => activityOf(row, values.me)),
      total,
      hasMore: page.offset + rows.length < total,
    };
  };

  api.user("GET /api/channels/me/activity", ({ person, query }) => {
    const { tab, actor, ...page } = query({
      limit: limit(50, 100),
      offset,
      tab: z.enum(tabNames).optional().catch(undefined),
      actor: z.enum(actorKinds).optional().catch(undefined),
    });
    const where = `${tab ? tabs[tab] : "1"} AND (:actor IS NULL OR a.actor_kind = :actor)`;
    const source = tab === "threads" ? inFollowedThreads : inOwnChannels;
    return list(source, where, { me: person.id, actor: actor ?? null }, page);
  });

  api.user("GET /api/channels/:slug/activity", ({ person, params, query }) => {
    const channel = readableChannel(engine, person, params.slug);
    const { types, ...page } = query({ limit: limit(50, 100), offset, types: z.string().optional() });
    return list(
      inOneChannel,
      "(:types IS NULL OR a.activity_type IN (SELECT value FROM json_each(:types)))",
      { me: person.id, channel: channel.id, types: types ? JSON.stringify(types.split(",")) : null },
      page,
    );
  });

  /** What others did since the person's last visit, by who did it and by tab. */
  const countNew = (person: Person) => {
    // A row written while the clock ran ahead bears a time after the visit, so the time alone
    // would leave it unread. If row 5 bears 11:00 when the mark is set at 10:00, ahead is 5: row 5
    // stays read, and row 6 from 10:01 is new.
    const values = { me: person.id, since: person.activity_read_at ?? "", ahead: person.activity_read_ahead };
    // The plus keeps the index of the time.
    const isNew = "a.created_at > :since AND +a.n > :ahead";
    // At the cap the time of the 10,001st newest becomes the lower bound, and as the comparison is
    // strict, at most 10,000 remain. With exactly 10,000 there is no such row and the bound stays.
    const total = count(inOwnChannels, isNew, values);
    // After months away only the newest are counted.
    const first =
      total === mostListed &&
      store.get<{ created_at: string }>(newest(inOwnChannels, isNew, total), {
        ...values,
        limit: 1,
        offset: total,
      });
    // Each condition yields 1, 0 or NULL, so its sum counts the rows that meet it. For a message
    // without a parent the threads condition can be NULL, and a sum of NULLs alone is NULL.
    const sums = tabNames.map((tab) => `coalesce(sum(${tabs[tab]}), 0) AS ${tab}`).join(", ");
    return store.all<{ actor_kind: string; unread: number } & Record<Tab, number>>(
      `SELECT a.actor_kind, count(*) AS unread, ${sums} ${inOwnChannels.few} AND ${isNew} GROUP BY a.actor_kind`,
      first ? { ...values, since: first.created_at } : values,
    );
  };

  api.user("GET /api/channels/me/activity/unread", ({ person }) => {
    const counts = countNew(person);
    // A kind without new rows comes out as 0. One activity may fall under several tabs or none, so
    // byCategory need not add up to unread.
    const summary = (kind?: string) => {
      const chosen = counts.filter(({ actor_kind }) => !kind || actor_kind === kind);
      const sum = (name: Tab | "unread") => chosen.reduce((total, row) => total + row[name], 0);
      return { unread: sum("unread"), byCategory: Object.fromEntries(tabNames.map((tab) => [tab, sum(tab)])) };
    };
    return {
      ...summary(),
      ...(person.activity_read_at && { lastReadAt: person.activity_read_at }),
      actorFilter: "all",
      byActor: Object.fromEntries(actorKinds.map((kind) => [kind, summary(kind)])),
    };
  });

  api.user("GET /api/channels/:slug/activity/unread", ({ person, params }) => {
    const channel = readableChannel(engine, person, params.slug);
    const since = engine.channels.member(channel.id, person.id)?.last_read_at ?? new Date().toISOString();
    const values = { me: person.id, channel: channel.id, since };
    return { unread: count(inOneChannel, "a.actor_id <> :me AND a.created_at > :since", values) };
  });

  api.user("POST /api/channels/me/activity/mark-read", ({ person }) => {
    // Both columns are taken from the same moment: the number is the highest among rows stamped
    // later than it, or 0 if there are none.
    store.run(
      `UPDATE users SET activity_read_at = :now,
         activity_read_ahead = coalesce((SELECT max(+n) FROM activities WHERE created_at > :now), 0) WHERE id = :me`,
      { now: new Date().toISOString(), me: person.id },
    );
    return {};
  });
}

/** Of those whom it mentions it names its reader alone: they may be thousands. */
const activityOf = ({ mentions_reader, followers, ...row }: Row, readerId: string) => {
  const mentionedIds = mentions_reader ? [readerId] : [];
  const participants: string[] = JSON.parse(followers);
  return {
    id: row.id,
    channel_id: row.channel_id,
    channel_name: row.channel_name,
    channel_slug: row.channel_slug,
    channel_type: row.channel_type,
    activity_type: row.activity_type,
    actor_id: row.actor_id,
    actor_type: row.actor_type,
    actor_name: row.actor_name,
    actor_kind: row.actor_kind,
    subject_id: row.subject_id,
    subject_type: row.subject_type,
    parent_id: row.parent_id,
    summary: row.summary,
    metadata: mentionedIds.length ? { mentions: mentionedIds } : null,
    mentioned_user_ids: mentionedIds,
    thread_participant_ids: participants,
    created_at: row.created_at,
  };
};
