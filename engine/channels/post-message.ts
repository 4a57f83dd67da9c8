import { LONGEST_MESSAGE, MOST_FILES } from "../../src/shared/message-length";
import { newId } from "../core/ids";
import { visibleText } from "../core/names";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Author, logActivity } from "./activity-log";
import { refuseClosed } from "./channel-access";
import { automationUnderWay } from "./channel-events";
import type { Channel } from "./channels";
import { everybody, excerpt, filesOf, type Mention, type Message, messageById, metadataOf } from "./messages";

export interface NewMessage {
  id?: string;
  channel: Channel;
  author: Author;
  content: string;
  parentId?: string | null;
  /** A reply that also stands in the channel. */
  broadcast?: boolean;
  metadata?: Record<string, unknown>;
  /** An "@" in the text is only a letter. */
  mentionsNobody?: boolean;
  /** An agent that is no member and answers in this thread only. */
  guest?: boolean;
  createdAt?: string;
  /** Part of a past that was never live: nobody is told and no agent answers. */
  isPast?: boolean;
}

export const longestMessage = LONGEST_MESSAGE;
const namesOfEverybody = ["channel", "here", "everyone"];
/** By their own names. They are looked through for each reader who asks what is new. */
const mostMentioned = 200;

/** The handles that stand behind an "@" in a text. */
export const mentionedNames = (content: string): Set<string> =>
  new Set([...content.matchAll(/(?<![\p{L}\p{N}_@-])@([\p{L}\p{N}_-]+)/gu)].map(([, name = ""]) => name.toLowerCase()));

/** The members whom a text mentions. */
export function mentionsOf(engine: Engine, channelId: string, content: string): Mention[] {
  if (!content.includes("@")) return [];
  const names = mentionedNames(content);
  if (namesOfEverybody.some((name) => names.has(name))) return [everybody];
  const text = content.toLowerCase();
  // Handles come from names, and some names hold more than letters: "sean-o'brien".
  const isOdd = (slug: string) => /[^\p{L}\p{N}_-]/u.test(slug);
  return engine.channels
    .members(channelId)
    .filter(({ slug }) => names.has(slug) || (isOdd(slug) && text.includes(`@${slug}`)))
    .slice(0, mostMentioned)
    .map(({ member_id, slug }) => ({ id: member_id, slug }));
}

const filesIn = (content: string) => [...content.matchAll(/\[attachment:(att_[\w-]+)\]/g)].map(([, id = ""]) => id);

/** What no reader's window could show. */
export function refuseTooMuch(content: string): void {
  if (content.length > longestMessage) throw new Refusal(400, "This message is too long.");
  if (filesIn(content).length > MOST_FILES) throw new Refusal(400, `A message takes up to ${MOST_FILES} files.`);
}

/** Stores a message with all that follows from it, and tells the channel. */
export function postMessage(engine: Engine, wanted: NewMessage): Message {
  const { store, hub } = engine;
  const message = { ...wanted, content: visibleText(wanted.content) };
  return store.write(() => {
    const channel = engine.channels.byId(message.channel.id);
    if (!channel) throw new Refusal(404, "There is no such channel.");
    refuseClosed(engine, channel);
    if (channel.type === "dm" && message.author.type === "user" && engine.channels.members(channel.id).length < 2)
      throw new Refusal(400, `${channel.name} has left, so nobody would read this.`);
    if (!message.content.trim()) throw new Refusal(400, "A message needs some text.");
    refuseTooMuch(message.content);
    const root = message.parentId ? messageById(store, message.parentId) : undefined;
    if (message.parentId && (root?.channel_id !== channel.id || root.parent_id))
      throw new Refusal(400, "The message that you reply to is gone.");

    const id = message.id ?? newId("cmsg");
    const automation = automationUnderWay();
    const metadata = automation ? { ...message.metadata, automation } : message.metadata;
    const createdAt = message.createdAt ?? timeAfter(channel.last_message_at);
    const mentions = message.mentionsNobody ? [] : mentionsOf(engine, channel.id, message.content);
    const mentionedIds = mentions.map((mention) => mention.id);
    store.run(
      `INSERT INTO messages (id, channel_id, author_id, author_type, author_name, content, mentions, created_at,
         parent_id, broadcast, metadata)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      channel.id,
      message.author.id,
      message.author.type,
      message.author.name,
      message.content,
      JSON.stringify(mentions),
      createdAt,
      root?.id ?? null,
      root && message.broadcast ? 1 : 0,
      metadata ? JSON.stringify(metadata) : null,
    );
    store.run("UPDATE channels SET last_message_at = ? WHERE id = ?", createdAt, channel.id);
    attachFiles(engine, channel.id, id, message.author.id, message.content);
    if (root) {
      for (const author of [{ id: root.author_id, type: root.author_type }, message.author])
        if (author.type === "user")
          store.run("INSERT OR IGNORE INTO thread_follows VALUES (?, ?, 1)", root.id, author.id);
    }
    if (message.author.type !== "system")
      logActivity(engine, channel, {
        type: message.author.type === "agent" ? "agent_responded" : "message_sent",
        actor: message.author,
        summary: excerpt(message.content),
        message: { id, parent_id: root?.id ?? null },
        mentioned: mentionedIds,
        at: createdAt,
      });
    const stored = messageById(store, id);
    if (!stored) throw new Error(`the message ${id} was not stored`);
    if (message.isPast) return stored;
    hub.publish(channel.id, {
      type: "message",
      id,
      authorId: stored.author_id,
      authorType: stored.author_type,
      authorName: stored.author_name,
      content: stored.content,
      mentions: mentionedIds,
      createdAt,
      parentId: stored.parent_id,
      broadcast: stored.broadcast === 1,
      attachments: filesOf(store, [id]).map((file) => ({
        id: file.id,
        fileName: file.file_name,
        fileType: file.file_type,
        fileSize: file.file_size,
        width: file.width,
        height: file.height,
      })),
      ...(stored.metadata && { metadata: metadataOf(stored) }),
      ...(message.guest && { guest: true }),
    });
    tellOfMessage(engine, channel, stored);
    // Workflows send agents to work by steps of their own.
    if (!automation) {
      store.along(() => engine.turns.hear(channel, stored));
      store.along(() => engine.externalAgents.hear(channel, stored));
    }
    return stored;
  });
}

function tellOfMessage({ channelEvents }: Engine, channel: Channel, message: Message): void {
  const { id, author_name, author_type: by, content, created_at, parent_id } = message;
  channelEvents.tell(channel, {
    name: by === "agent" ? "on_agent_respond" : "post_message",
    ...{ id, by, messageId: id, parentId: parent_id, text: content },
    data: { id, author: author_name, content, created_at },
  });
}

/** Now, or a moment after the channel's last message: the pages sort messages by their time alone. */
function timeAfter(last: string | null): string {
  const earliest = last ? Date.parse(last) + 1 : 0;
  return new Date(Math.max(Date.now(), earliest)).toISOString();
}

/** Joins the files that a text names to its message: only the author's own uploads to this channel. */
export function attachFiles(engine: Engine, channelId: string, messageId: string, authorId: string, content: string) {
  engine.store.run("DELETE FROM message_files WHERE message_id = ?", messageId);
  for (const [position, id] of filesIn(content).entries())
    engine.store.run(
      `INSERT OR IGNORE INTO message_files
       SELECT ?, id, ? FROM attachments WHERE id = ? AND channel_id = ? AND uploader_id = ?`,
      messageId,
      position,
      id,
      channelId,
      authorId,
    );
}
