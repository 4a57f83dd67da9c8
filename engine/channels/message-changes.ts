import { retellSaved } from "../account/saved-items";
import { sendByReaction } from "../agents/reaction-triggers";
import { visibleText } from "../core/names";
import { notAllowed, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { logActivity } from "./activity-log";
import { refuseClosed } from "./channel-access";
import type { Channel } from "./channels";
import { excerpt, messageById, reactionsOf, threadsOf } from "./messages";
import { attachFiles, mentionsOf, refuseTooMuch } from "./post-message";

export function editMessage(engine: Engine, channel: Channel, person: Person, messageId: string, wanted: string): void {
  const { store, hub } = engine;
  const content = visibleText(wanted);
  const message = messageById(store, messageId);
  if (message?.channel_id !== channel.id) throw new Refusal(404, "This message is gone.");
  if (message.author_id !== person.id) throw notAllowed("Only its author can edit a message.");
  refuseClosed(engine, channel);
  if (!content.trim()) throw new Refusal(400, "A message needs some text.");
  refuseTooMuch(content);
  const mentions = mentionsOf(engine, channel.id, content);
  const editedAt = new Date().toISOString();
  store.write(() => {
    store.run(
      "UPDATE messages SET content = ?, mentions = ?, edited_at = ? WHERE id = ?",
      content,
      JSON.stringify(mentions),
      editedAt,
      messageId,
    );
    store.run(
      "UPDATE activities SET summary = ? WHERE subject_id = ? AND activity_type IN ('message_sent', 'message_pinned')",
      excerpt(content),
      messageId,
    );
    // Before the message's words stand the names of the agents that were chosen for it.
    store.run(
      `UPDATE activities SET summary = substr(summary, 1, instr(summary, ': ') + 1) || ?
       WHERE subject_id = ? AND activity_type = 'orchestrator_plan'`,
      excerpt(content),
      messageId,
    );
    store.run(
      "UPDATE activities SET mentioned = ? WHERE subject_id = ? AND activity_type = 'message_sent'",
      JSON.stringify(mentions.map(({ id }) => id)),
      messageId,
    );
    attachFiles(engine, channel.id, messageId, person.id, content);
    retellSaved(engine, messageId, content);
    hub.retell(channel.id, messageId, content);
    hub.forget(channel.id, "digest_generated");
    hub.publish(channel.id, { type: "message_edited", messageId, content, editedAt });
  });
}

/** What hangs on the message (pins, bookmarks, reactions, its place in the search) goes with it, and so do its files. */
export function deleteMessage(engine: Engine, channel: Channel, messageId: string): void {
  const { store, hub } = engine;
  const rootId = messageById(store, messageId)?.parent_id;
  store.write(() => {
    // Whoever knows a file's address can read it, so it may not outlive the last message that shows it.
    store.run(
      `DELETE FROM attachments WHERE id IN (SELECT attachment_id FROM message_files WHERE message_id = :messageId)
         AND NOT EXISTS (SELECT 1 FROM message_files f WHERE f.attachment_id = attachments.id AND f.message_id <> :messageId)`,
      { messageId },
    );
    // Who has marked the channel unread from here on still wants to read what follows.
    store.run(
      `UPDATE members SET marked_message_id = (
         SELECT later.id FROM messages gone JOIN messages later ON later.channel_id = gone.channel_id
         WHERE gone.id = :messageId AND (later.parent_id IS NULL OR later.broadcast = 1)
           AND (later.created_at, later.n) > (gone.created_at, gone.n) ORDER BY later.created_at, later.n LIMIT 1)
       WHERE channel_id = :channelId AND marked_message_id = :messageId`,
      { messageId, channelId: channel.id },
    );
    store.run("DELETE FROM messages WHERE id = ?", messageId);
    store.run("DELETE FROM activities WHERE subject_id = ?", messageId);
    hub.retell(channel.id, messageId, null);
    if (!rootId) {
      engine.forgetReplies(messageId);
      hub.forgetReplies(channel.id, messageId);
    }
    hub.forget(channel.id, "digest_generated");
    // Few pages hold the reply itself, and who missed it has never counted it: they are told what is left.
    const thread = rootId ? { id: rootId, ...threadsOf(store, [rootId])(rootId) } : undefined;
    hub.publish(channel.id, { type: "message_deleted", messageId, thread });
  });
}

/** Kinds, not people: each change is told with all of them, and each reader's window draws them. */
const mostReactions = 50;

/** Gives a reaction or takes it back; doing it twice changes nothing. */
export function react(
  engine: Engine,
  channel: Channel,
  person: Person,
  messageId: string,
  emoji: string,
  given: boolean,
): void {
  const { store, hub } = engine;
  const message = messageById(store, messageId);
  if (message?.channel_id !== channel.id) throw new Refusal(404, "This message is gone.");
  refuseClosed(engine, channel);
  const before = reactionsOf(store, [messageId]).get(messageId) ?? [];
  if (given && before.length >= mostReactions && !before.some((known) => known.emoji === emoji))
    throw new Refusal(400, "This message has as many kinds of reactions as it can have.");
  store.write(() => {
    const changes = given
      ? store.run(
          "INSERT OR IGNORE INTO reactions VALUES (?, ?, ?, ?)",
          messageId,
          emoji,
          person.id,
          new Date().toISOString(),
        )
      : store.run(
          "DELETE FROM reactions WHERE message_id = ? AND emoji = ? AND user_id = ?",
          messageId,
          emoji,
          person.id,
        );
    if (!changes) return;
    if (given) {
      logActivity(engine, channel, {
        type: "reaction_added",
        actor: { id: person.id, type: "user", name: person.name },
        summary: emoji,
        message,
      });
      store.along(() => sendByReaction(engine, channel, person, message, emoji));
    }
    const reactions = reactionsOf(store, [messageId]).get(messageId) ?? [];
    hub.publish(channel.id, { type: "reaction_update", messageId, reactions });
  });
}
