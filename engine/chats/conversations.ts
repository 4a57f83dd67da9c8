import type { Chores } from "../core/chores";
import { newId } from "../core/ids";
import type { LookUp } from "../core/searches";
import type { Store } from "../core/store";

export interface Conversation {
  id: string;
  user_id: string;
  agent_id: string;
  project_id: string | null;
  /** The page's own id for the thread, for turns that name no conversation. */
  page_thread: string | null;
  title: string | null;
  status: "active" | "pinned" | "archived";
  unread: number;
  created_at: string;
  updated_at: string;
}

export interface StoredMessage {
  id: string;
  role: "user" | "assistant" | "tool" | "system";
  content: string;
  created_at: string;
  thinking_text: string | null;
  tool_calls: string | null;
  token_count_input: number | null;
  token_count_output: number | null;
  latency_ms: number | null;
}

/** It follows a question, or nothing. */
export type StoredVersion = StoredMessage & { follows: string | null };

export type NewStoredMessage = Pick<StoredMessage, "id" | "role" | "content"> & Partial<StoredMessage>;

export interface NewConversation {
  id?: string;
  userId: string;
  agentId: string;
  projectId?: string | null;
  pageThread?: string | null;
  title?: string | null;
  createdAt?: string;
}

const withCount = `SELECT c.*, (SELECT count(*) FROM conversation_messages m WHERE m.conversation_id = c.id
  AND NOT aside) AS message_count FROM conversations c`;

/** Without a user those of everybody. Archived ones are left out. */
const inList = `agent_id = :agentId AND status <> 'archived' AND (:userId IS NULL OR user_id = :userId)
  AND (:projectId IS NULL OR project_id = :projectId)`;
const ofPage = "ORDER BY updated_at DESC, id DESC LIMIT :limit OFFSET :offset";

const valuesOf = (agentId: string, { userId, projectId, limit, offset }: ListOptions) => ({
  agentId,
  userId: userId ?? null,
  projectId: projectId ?? null,
  limit: limit ?? 500,
  offset: offset ?? 0,
});

const fields = `id, role, content, created_at, thinking_text, tool_calls, token_count_input, token_count_output,
  latency_ms`;
const stored = `SELECT ${fields} FROM conversation_messages`;

/** How many messages a page shows. */
const mostShown = 200;
/** In messages of one conversation: pages get them all at once. */
const mostLeftOut = 400;

/** What people and agents say to each other outside channels. */
export class Conversations {
  private readonly clear;

  constructor(
    private readonly store: Store,
    chores: Chores,
  ) {
    this.clear = chores.define("deleted_conversation", function* (id) {
      const some = "SELECT n FROM conversation_messages WHERE conversation_id = ? LIMIT 10";
      while (store.run(`DELETE FROM conversation_messages WHERE n IN (${some})`, id)) yield;
      store.run("DELETE FROM conversations WHERE id = ?", id);
    });
  }

  get(id: string): Conversation | undefined {
    return this.store.get<Conversation>("SELECT * FROM conversations WHERE id = ? AND status <> 'deleted'", id);
  }

  create({ id = newId("conv"), createdAt = new Date().toISOString(), ...conversation }: NewConversation): Conversation {
    this.store.run(
      "INSERT INTO conversations VALUES (?, ?, ?, ?, ?, ?, 'active', 0, ?, ?)",
      id,
      conversation.userId,
      conversation.agentId,
      conversation.projectId ?? null,
      conversation.pageThread ?? null,
      conversation.title ?? null,
      createdAt,
      createdAt,
    );
    const created = this.get(id);
    if (!created) throw new Error(`the conversation ${id} was not stored`);
    return created;
  }

  /** The one that a page means when it names none: by the page's own id, or by a message that it holds. */
  known(userId: string, agentId: string, pageThread: string | null, messageIds: string[]): Conversation | undefined {
    return this.store.get<Conversation>(
      `SELECT * FROM conversations c WHERE user_id = :userId AND agent_id = :agentId AND (page_thread = :pageThread
         OR EXISTS (SELECT 1 FROM conversation_messages m WHERE m.conversation_id = c.id
                    AND m.id IN (SELECT value FROM json_each(:messageIds))))
       ORDER BY page_thread IS :pageThread DESC, updated_at DESC LIMIT 1`,
      { userId, agentId, pageThread, messageIds: JSON.stringify(messageIds) },
    );
  }

  ofProject(projectId: string): string[] {
    return this.store
      .all<{ id: string }>("SELECT id FROM conversations WHERE project_id = ?", projectId)
      .map(({ id }) => id);
  }

  /** The person's conversation in which this message stands. */
  holding(userId: string, messageId: string): Conversation | undefined {
    return this.store.get<Conversation>(
      `SELECT c.* FROM conversation_messages m JOIN conversations c ON c.id = m.conversation_id
       WHERE m.id = ? AND c.user_id = ?`,
      messageId,
      userId,
    );
  }

  list(agentId: string, options: ListOptions): ListedConversation[] {
    return this.store.all(`${withCount} WHERE ${inList} ${ofPage}`, valuesOf(agentId, options));
  }

  /** Those of the list whose title or messages hold the text, written in small letters. */
  search(lookUp: LookUp, agentId: string, text: string, options: ListOptions): Promise<ListedConversation[]> {
    return lookUp(
      `${withCount} WHERE ${inList} AND (instr(lower(coalesce(title, '')), :text) OR EXISTS (
         SELECT 1 FROM conversation_messages m WHERE m.conversation_id = c.id AND NOT aside AND instr(lower(m.content), :text)))
       ${ofPage}`,
      { ...valuesOf(agentId, options), text },
    );
  }

  count(id: string): number {
    return (
      this.store.get<{ count: number }>(
        "SELECT count(*) AS count FROM conversation_messages WHERE conversation_id = ? AND NOT aside",
        id,
      )?.count ?? 0
    );
  }

  /** Always oldest first: the newest ones up to the limit, or the first ones. */
  messages(id: string, limit: number, isNewest: boolean): StoredMessage[] {
    // Sorted by their numbers alone: whole rows would be carried along.
    return this.store.all<StoredMessage>(
      `${stored} WHERE n IN (
         SELECT n FROM conversation_messages WHERE conversation_id = ? AND NOT aside
         ORDER BY n ${isNewest ? "DESC" : "ASC"} LIMIT ?
       ) ORDER BY n`,
      id,
      limit,
    );
  }

  /** All that was said, oldest first. It may be too much to be held together. */
  *all(id: string): Generator<StoredMessage> {
    const said = this.store.all<{ n: number }>(
      "SELECT n FROM conversation_messages WHERE conversation_id = ? AND NOT aside ORDER BY n",
      id,
    );
    for (const { n } of said) {
      const message = this.store.get<StoredMessage>(`${stored} WHERE n = ?`, n);
      if (message) yield message;
    }
  }

  /** What was left out among the messages that a page shows, oldest first. */
  versions(id: string): StoredVersion[] {
    return this.store.all<StoredVersion>(
      `SELECT ${fields}, follows FROM conversation_messages WHERE conversation_id = :id AND aside AND n > coalesce(
         (SELECT n FROM conversation_messages WHERE conversation_id = :id AND NOT aside
          ORDER BY n DESC LIMIT 1 OFFSET ${mostShown - 1}), 0)
       ORDER BY n`,
      { id },
    );
  }

  /**
   * Goes by the questions of a page's thread, and leaves out other versions of them, each with what followed it. Where that
   * is more than a page gets they all stay: nobody could go back to them.
   */
  goBy(conversationId: string, shown: string[], aside: string[]): void {
    const questions = (ids: string[], isAside: 0 | 1) =>
      this.store
        .all<{ id: string }>(
          `SELECT id FROM conversation_messages WHERE conversation_id = ? AND role = 'user' AND aside = ?
             AND id IN (SELECT value FROM json_each(?))`,
          conversationId,
          isAside,
          JSON.stringify(ids),
        )
        .map(({ id }) => id);
    const left = questions(aside, 0);
    const back = questions(shown, 1);
    const said = left.length
      ? this.store.all<{ n: number; id: string; role: string; follows: string | null }>(
          "SELECT n, id, role, follows FROM conversation_messages WHERE conversation_id = ? AND NOT aside ORDER BY n",
          conversationId,
        )
      : [];
    const changes: { n: number; before: string | null }[] = [];
    let asked: string | null = null;
    for (const { n, id, role, follows } of said) {
      const question: string | null = role === "user" ? id : (follows ?? asked);
      if (question && left.includes(question)) changes.push({ n, before: role === "user" ? asked : question });
      if (role === "user") asked = id;
    }
    this.store.write(() => {
      for (const id of back)
        this.store.run(
          `UPDATE conversation_messages SET aside = 0 WHERE conversation_id = :conversationId AND aside
             AND (id = :id OR role <> 'user' AND follows = :id)`,
          { conversationId, id },
        );
      for (const { n, before } of changes)
        this.store.run("UPDATE conversation_messages SET aside = 1, follows = ? WHERE n = ?", before, n);
      if (!changes.length || this.versions(conversationId).length <= mostLeftOut) return;
      for (const { n } of changes) this.store.run("UPDATE conversation_messages SET aside = 0 WHERE n = ?", n);
    });
  }

  /**
   * Adds a message, or writes the one with this id anew. A reply that takes the place of another stands where it stood, and
   * one to a question that was left out is so, too.
   */
  keep(conversationId: string, message: NewStoredMessage, inPlaceOf?: string, answers?: string): void {
    const createdAt = message.created_at ?? new Date().toISOString();
    this.store.write(() => {
      const old = this.store.get<{ n: number }>(
        "SELECT n FROM conversation_messages WHERE conversation_id = ? AND id = ?",
        conversationId,
        inPlaceOf ?? message.id,
      );
      if (old) this.store.run("DELETE FROM conversation_messages WHERE n = ?", old.n);
      this.store.run(
        `INSERT INTO conversation_messages (n, conversation_id, id, role, content, created_at, thinking_text, tool_calls,
           token_count_input, token_count_output, latency_ms, follows, aside)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, coalesce(
           (SELECT aside FROM conversation_messages WHERE conversation_id = ? AND id = ?), 0))`,
        old?.n ?? null,
        conversationId,
        message.id,
        message.role,
        message.content,
        createdAt,
        message.thinking_text ?? null,
        message.tool_calls ?? null,
        message.token_count_input ?? null,
        message.token_count_output ?? null,
        message.latency_ms ?? null,
        answers ?? null,
        conversationId,
        answers ?? null,
      );
      this.store.run("UPDATE conversations SET updated_at = ? WHERE id = ?", createdAt, conversationId);
    });
  }

  change(id: string, field: "title" | "status" | "unread" | "page_thread", value: string | number): void {
    this.store.run(`UPDATE conversations SET ${field} = ? WHERE id = ?`, value, id);
  }

  /** It is gone at once; its messages follow bit by bit. */
  remove(id: string): void {
    this.store.write(() => {
      this.store.run(
        "UPDATE conversations SET status = 'deleted', user_id = '', agent_id = '', project_id = NULL WHERE id = ?",
        id,
      );
      this.clear(id);
    });
  }
}

export type ListedConversation = Conversation & { message_count: number };

export interface ListOptions {
  userId?: string | null;
  projectId?: string;
  limit?: number;
  offset?: number;
}
