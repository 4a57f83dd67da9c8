/*
 * Keeps what a person saves for later: messages, runs and approvals. Each is looked at as that
 * person sees it before it is stored, and its label and preview are stored as a copy, not a live
 * view. Saved messages and the rows in bookmarks are kept in step from both sides, so saving calls
 * bookmark and deleting calls removeBookmark. Whether the person still sees the place is asked
 * anew when items are listed or changed; one they no longer see stays stored but hidden.
 */
import { z } from "zod";
import { mayRead, seesPlace } from "../channels/channel-access";
import { excerpt, messageById } from "../channels/messages";
import { type Api, parse } from "../core/api";
import { newId } from "../core/ids";
import { limit, pageOf } from "../core/paging";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

const statuses = z.enum(["in_progress", "archived", "done"]);
const text = z.string().min(1).max(200);

interface SavedItem {
  id: string;
  kind: "message" | "run" | "approval";
  /**
   * A message has channelSlug and messageId, a run has traceId, an approval has approvalId and
   * traceId.
   */
  ref: Record<string, string>;
  savedAt: string;
  status: z.infer<typeof statuses>;
  note: string | null;
  source: { label: string; channelSlug?: string };
  preview: string;
}

type Seen = Pick<SavedItem, "kind" | "ref" | "source" | "preview">;

const itemsOf = ({ store }: Engine) => recordsOf<SavedItem>(store, "saved_item");

const newItem = (seen: Seen): SavedItem => ({
  id: newId("saved"),
  ...seen,
  savedAt: new Date().toISOString(),
  status: "in_progress",
  note: null,
});

const previewOf = (content: string) => excerpt(content, 300);

const isMessage = (id: string) => (item: SavedItem) => item.kind === "message" && item.ref["messageId"] === id;

/**
 * A message that is gone, one whose channel is gone and one this person may not read all give the
 * same answer, so it does not tell that the message exists.
 */
function lookAtMessage(engine: Engine, person: Person, id: string): Seen {
  const found = messageById(engine.store, id);
  const channel = found && engine.channels.byId(found.channel_id);
  if (!channel || !mayRead(engine, person, channel)) throw notFound("message");
  const label = channel.type === "dm" ? found.author_name : `#${channel.name}`;
  return {
    kind: "message",
    ref: { channelSlug: channel.slug, messageId: id },
    source: { label, channelSlug: channel.slug },
    preview: previewOf(found.content),
  };
}

/** A message that is bookmarked in its channel is saved for later, and the other way round. */
export function bookmark(engine: Engine, person: Person, messageId: string): void {
  const { store } = engine;
  store.write(() => {
    // A row that is there already stays, with its first date.
    store.run("INSERT OR IGNORE INTO bookmarks VALUES (?, ?, ?)", person.id, messageId, new Date().toISOString());
    // An item saved before keeps its note and status. The POST below counts on this too: it has
    // put its item already when it calls here.
    if (itemsOf(engine).list(person.id).some(isMessage(messageId))) return;
    itemsOf(engine).put(person.id, newItem(lookAtMessage(engine, person, messageId)));
  });
}

export function removeBookmark(engine: Engine, person: Person, messageId: string): void {
  const items = itemsOf(engine);
  engine.store.write(() => {
    engine.store.run("DELETE FROM bookmarks WHERE user_id = ? AND message_id = ?", person.id, messageId);
    // May find nothing: the DELETE below removes the item before it calls here.
    for (const { id } of items.list(person.id).filter(isMessage(messageId))) items.remove(id);
  });
}

/**
 * Renews the preview for everybody who saved this message, and changes nothing else in the item,
 * so note and status stay. Runs and approvals have no messageId and do not match.
 */
export function retellSaved({ store }: Engine, messageId: string, content: string): void {
  store.run(
    "UPDATE records SET data = json_set(data, '$.preview', ?) WHERE kind = 'saved_item' AND data ->> '$.ref.messageId' = ?",
    previewOf(content),
    messageId,
  );
}

/** What a person puts aside for later. Private to them. */
export function registerSavedItems(api: Api, engine: Engine): void {
  const items = itemsOf(engine);

  /** The thing as this person sees it; refused when they may not read it, or the preview would show it. */
  const look = (person: Person, kind: SavedItem["kind"], ref: unknown): Seen => {
    if (kind === "message") return lookAtMessage(engine, person, parse({ messageId: text }, ref).messageId);
    if (kind === "run") {
      const { traceId } = parse({ traceId: text }, ref);
      const run = engine.runs.get(traceId);
      if (!run || !engine.runs.mayRead(person, run)) throw notFound("run");
      // A run need not have a channel; its source is then the label alone.
      const channel = run.channel_id ? engine.channels.byId(run.channel_id) : undefined;
      return {
        kind,
        ref: { traceId },
        source: { label: run.agent_name, ...(channel && { channelSlug: channel.slug }) },
        preview: excerpt(run.goal ?? run.input_text, 300),
      };
    }
    const { approvalId } = parse({ approvalId: text }, ref);
    const approval = engine.turns.approvals.get(approvalId);
    const channel = approval?.channel_id ? engine.channels.byId(approval.channel_id) : undefined;
    // As in the list of what waits: a call in a channel is shown to its members.
    const isOwn = channel ? engine.channels.member(channel.id, person.id) : approval?.principal_id === person.id;
    // Without the first test an administrator would get past for an approval that does not exist,
    // and the lines below would read from undefined.
    if (!approval || !(isOwn || person.role === "admin")) throw notFound("approval");
    return {
      kind,
      ref: { approvalId, traceId: approval.trace_id },
      source: { label: approval.agent_name, ...(channel && { channelSlug: channel.slug }) },
      preview: approval.message ?? approval.tool_name,
    };
  };

  const own = (person: Person, id: string): SavedItem => {
    const item = items.list(person.id).find((other) => other.id === id);
    if (!item) throw notFound("saved item");
    return item;
  };

  // Goes by kind and not by what ref holds, since the ref of an approval has a traceId as well.
  // Undefined when the thing is gone.
  const channelIdOf = ({ kind, ref }: SavedItem): string | null | undefined => {
    const { messageId = "", traceId = "", approvalId = "" } = ref;
    if (kind === "run") return engine.runs.get(traceId)?.channel_id;
    if (kind === "approval") return engine.turns.approvals.get(approvalId)?.channel_id;
    return engine.store.get<{ id: string }>("SELECT channel_id AS id FROM messages WHERE id = ?", messageId)?.id;
  };

  /** Whoever was taken out of a private channel finds what they saved there when they are let in again. */
  const isHidden = (person: Person, item: SavedItem): boolean => {
    // Administrators read every run.
    if (item.kind !== "message" && person.role === "admin") return false;
    return !seesPlace(engine, person, channelIdOf(item) ?? null);
  };

  api.user("GET /api/me/saved-items", ({ person, query }) => {
    const wanted = query({ status: statuses.optional(), limit: limit(50, 100), cursor: z.string().optional() });
    // Filtered before it is cut into pages, so hidden items do not count towards the limit. The id
    // decides between items saved in the same millisecond.
    const { page, nextCursor } = pageOf(
      items
        .list(person.id)
        .filter((item) => (!wanted.status || item.status === wanted.status) && !isHidden(person, item)),
      ({ savedAt, id }) => [savedAt, id],
      { direction: "down", count: wanted.limit, cursor: wanted.cursor },
    );
    return { items: page, nextCursor };
  });

  api.user("POST /api/me/saved-items", ({ person, body, reply }) => {
    const { kind, ref } = body({
      kind: z.enum(["message", "run", "approval"]),
      ref: z.record(z.string(), z.unknown()),
    });
    const key = { message: "messageId", run: "traceId", approval: "approvalId" }[kind];
    const known = items.list(person.id).find((item) => item.kind === kind && item.ref[key] === ref[key]);
    // Saving twice gives back the first item with its note and status, without the 201. A hidden
    // one goes on to look, which decides anew whether this person may save it.
    if (known && !isHidden(person, known)) return { item: known };
    // Outside the write, so a refusal here has stored nothing.
    const item = newItem(look(person, kind, ref));
    engine.store.write(() => {
      items.put(person.id, item);
      // Must come after put, or bookmark would find no item and make a second one.
      if (item.ref["messageId"]) bookmark(engine, person, item.ref["messageId"]);
    });
    reply.code(201);
    return { item };
  });

  api.user("PATCH /api/me/saved-items/:id", ({ person, params, body }) => {
    // Left out means unchanged, null means cleared: a body with only a null note removes the note
    // and keeps the status.
    const changes = body({ status: statuses.optional(), note: z.string().max(1000).nullable().optional() });
    const known = own(person, params.id);
    if (isHidden(person, known)) throw notFound("saved item");
    const item = { ...known, ...changes };
    items.put(person.id, item);
    return { item };
  });

  api.user("DELETE /api/me/saved-items/:id", ({ person, params }) => {
    // Hidden items are not refused here: a person can delete what they saved in a place they no
    // longer see.
    const { id, ref } = own(person, params.id);
    engine.store.write(() => {
      items.remove(id);
      if (ref["messageId"]) removeBookmark(engine, person, ref["messageId"]);
    });
    return {};
  });
}
