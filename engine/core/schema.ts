/*
 * Builds up the SQLite database step by step, each step being SQL text or a function that is given
 * the connection. The steps rest on one another and fit only in ascending order, though numbers
 * are left out: 27 fills the `open_mission` records that 29 rewrites and 30 joins. Much of the
 * data lies as JSON in `records`, told apart by `kind`, and is found through partial indexes on
 * single fields; a query profits only if it repeats the same expression and condition. Triggers
 * keep the search texts, message counts and copied names in step with their tables, so writers
 * needn't do so.
 */
import type { Database } from "better-sqlite3";

/** Each entry brings the database to the version that it stands under. Append; never change one that was released. */
export const migrations: Record<number, string | ((db: Database) => void)> = {
  1: `
  CREATE TABLE records (
    kind TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, position TEXT NOT NULL, data TEXT NOT NULL,
    PRIMARY KEY (kind, id)
  ) WITHOUT ROWID;
  CREATE INDEX records_of_scope ON records (kind, scope, position, id);

  CREATE TABLE request_keys (
    caller TEXT NOT NULL, path TEXT NOT NULL, key TEXT NOT NULL, fingerprint TEXT NOT NULL, status INTEGER NOT NULL,
    answer TEXT NOT NULL, created_at TEXT NOT NULL, expires_at TEXT,
    PRIMARY KEY (caller, path, key)
  ) WITHOUT ROWID;
  CREATE INDEX request_keys_by_end ON request_keys (expires_at) WHERE expires_at IS NOT NULL;

  CREATE TABLE users (
    id TEXT PRIMARY KEY, name TEXT NOT NULL, slug TEXT NOT NULL, email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    role TEXT NOT NULL, status TEXT NOT NULL, password_hash TEXT, avatar_url TEXT, created_at TEXT NOT NULL,
    last_login_at TEXT, slack_linked_at TEXT, activity_read_at TEXT
  ) WITHOUT ROWID;

  CREATE TABLE agents (
    id TEXT PRIMARY KEY, slug TEXT NOT NULL UNIQUE, name TEXT NOT NULL, position INTEGER NOT NULL, record TEXT NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE channels (
    id TEXT PRIMARY KEY, slug TEXT NOT NULL UNIQUE, name TEXT NOT NULL, type TEXT NOT NULL, description TEXT NOT NULL,
    is_private INTEGER NOT NULL, status TEXT NOT NULL, created_by TEXT, created_at TEXT NOT NULL,
    last_message_at TEXT, head INTEGER NOT NULL DEFAULT 0, dm_pair TEXT UNIQUE, repository TEXT
  ) WITHOUT ROWID;

  CREATE TABLE members (
    channel_id TEXT NOT NULL REFERENCES channels ON DELETE CASCADE, member_id TEXT NOT NULL, member_type TEXT NOT NULL,
    role TEXT NOT NULL, listen_mode TEXT NOT NULL, joined_at TEXT NOT NULL, last_read_at TEXT NOT NULL,
    marked_message_id TEXT, marked_at TEXT,
    PRIMARY KEY (channel_id, member_id)
  ) WITHOUT ROWID;
  CREATE INDEX members_by_member ON members (member_id);

  CREATE TABLE messages (
    n INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, channel_id TEXT NOT NULL REFERENCES channels ON DELETE CASCADE,
    author_id TEXT NOT NULL, author_type TEXT NOT NULL, author_name TEXT NOT NULL, content TEXT NOT NULL,
    mentions TEXT NOT NULL, created_at TEXT NOT NULL, parent_id TEXT, broadcast INTEGER NOT NULL, metadata TEXT,
    edited_at TEXT
  );
  CREATE INDEX messages_in_channel ON messages (channel_id, created_at, author_id, author_type);
  CREATE INDEX messages_on_top ON messages (channel_id, created_at) WHERE parent_id IS NULL OR broadcast = 1;
  CREATE INDEX messages_in_thread ON messages (parent_id, created_at) WHERE parent_id IS NOT NULL;

  CREATE VIRTUAL TABLE message_texts USING fts5 (
    content, content = 'messages', content_rowid = 'n', tokenize = "unicode61 remove_diacritics 2"
  );
  CREATE TRIGGER message_added AFTER INSERT ON messages BEGIN
    INSERT INTO message_texts (rowid, content) VALUES (new.n, new.content);
  END;
  CREATE TRIGGER message_removed AFTER DELETE ON messages BEGIN
    INSERT INTO message_texts (message_texts, rowid, content) VALUES ('delete', old.n, old.content);
  END;
  CREATE TRIGGER message_changed AFTER UPDATE OF content ON messages BEGIN
    INSERT INTO message_texts (message_texts, rowid, content) VALUES ('delete', old.n, old.content);
    INSERT INTO message_texts (rowid, content) VALUES (new.n, new.content);
  END;

  CREATE TABLE reactions (
    message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE, emoji TEXT NOT NULL, user_id TEXT NOT NULL,
    created_at TEXT NOT NULL,
    PRIMARY KEY (message_id, emoji, user_id)
  ) WITHOUT ROWID;
  CREATE TABLE pins (
    message_id TEXT PRIMARY KEY REFERENCES messages (id) ON DELETE CASCADE, channel_id TEXT NOT NULL,
    pinned_by_name TEXT NOT NULL, pinned_at TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX pins_in_channel ON pins (channel_id, pinned_at);
  CREATE TABLE bookmarks (
    user_id TEXT NOT NULL, message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    bookmarked_at TEXT NOT NULL,
    PRIMARY KEY (user_id, message_id)
  ) WITHOUT ROWID;
  CREATE INDEX bookmarks_of_message ON bookmarks (message_id);
  CREATE TABLE thread_follows (
    root_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE, user_id TEXT NOT NULL, following INTEGER NOT NULL,
    PRIMARY KEY (root_id, user_id)
  ) WITHOUT ROWID;
  CREATE INDEX thread_follows_of_user ON thread_follows (user_id);

  CREATE TABLE attachments (
    id TEXT PRIMARY KEY, channel_id TEXT NOT NULL REFERENCES channels ON DELETE CASCADE, uploader_id TEXT NOT NULL,
    uploader_name TEXT NOT NULL, file_name TEXT NOT NULL, file_type TEXT NOT NULL, file_size INTEGER NOT NULL,
    width INTEGER, height INTEGER, content BLOB NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX attachments_in_channel ON attachments (channel_id);
  CREATE TABLE message_files (
    message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    attachment_id TEXT NOT NULL REFERENCES attachments ON DELETE CASCADE, position INTEGER NOT NULL,
    PRIMARY KEY (message_id, attachment_id)
  ) WITHOUT ROWID;
  CREATE INDEX message_files_of_attachment ON message_files (attachment_id);

  CREATE TABLE frames (
    channel_id TEXT NOT NULL REFERENCES channels ON DELETE CASCADE, seq INTEGER NOT NULL, frame TEXT NOT NULL,
    PRIMARY KEY (channel_id, seq)
  ) WITHOUT ROWID;

  CREATE TABLE activities (
    n INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, channel_id TEXT NOT NULL REFERENCES channels ON DELETE CASCADE,
    activity_type TEXT NOT NULL, actor_id TEXT NOT NULL, actor_type TEXT NOT NULL, actor_name TEXT NOT NULL,
    actor_kind TEXT NOT NULL, subject_id TEXT, subject_type TEXT, parent_id TEXT, summary TEXT NOT NULL,
    mentioned TEXT NOT NULL, created_at TEXT NOT NULL
  );
  CREATE INDEX activities_in_channel ON activities (channel_id, created_at);
  CREATE INDEX activities_of_subject ON activities (subject_id);

  CREATE TABLE task_rooms (
    channel_id TEXT PRIMARY KEY REFERENCES channels ON DELETE CASCADE, origin_channel_id TEXT NOT NULL,
    origin_message_id TEXT NOT NULL UNIQUE, state TEXT NOT NULL, cwl_task_id TEXT, cwl_run_id TEXT, trace_id TEXT,
    outcome TEXT, summary TEXT, summary_message_id TEXT, created_by TEXT NOT NULL, created_at TEXT NOT NULL,
    closed_at TEXT
  ) WITHOUT ROWID;
  `,
  2: `
  CREATE TABLE runs (
    id TEXT PRIMARY KEY, agent_id TEXT NOT NULL, task_id TEXT, status TEXT NOT NULL, created_at TEXT NOT NULL,
    record TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX runs_of_task ON runs (task_id, created_at) WHERE task_id IS NOT NULL;
  CREATE INDEX runs_by_time ON runs (created_at);
  CREATE INDEX runs_of_agent ON runs (agent_id, created_at);
  CREATE INDEX runs_under_way ON runs (status) WHERE status IN ('running', 'waiting', 'awaiting_input');
  CREATE TABLE run_steps (
    run_id TEXT NOT NULL REFERENCES runs ON DELETE CASCADE, step_number INTEGER NOT NULL, record TEXT NOT NULL,
    PRIMARY KEY (run_id, step_number)
  ) WITHOUT ROWID;

  CREATE TABLE conversations (
    id TEXT PRIMARY KEY, user_id TEXT NOT NULL, agent_id TEXT NOT NULL, project_id TEXT, page_thread TEXT,
    title TEXT, status TEXT NOT NULL, unread INTEGER NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX conversations_of_agent ON conversations (agent_id, user_id, updated_at);
  CREATE TABLE conversation_messages (
    n INTEGER PRIMARY KEY, conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE, id TEXT NOT NULL,
    role TEXT NOT NULL, content TEXT NOT NULL, created_at TEXT NOT NULL, thinking_text TEXT, tool_calls TEXT,
    token_count_input INTEGER, token_count_output INTEGER, latency_ms INTEGER,
    UNIQUE (conversation_id, id)
  );
  CREATE INDEX conversation_messages_by_id ON conversation_messages (id);

  CREATE TABLE artifacts (
    id TEXT PRIMARY KEY, owner_id TEXT, agent_id TEXT, trace_id TEXT, title TEXT NOT NULL, kind TEXT NOT NULL,
    mime TEXT NOT NULL, content_hash TEXT NOT NULL, superseded_by TEXT, created_at TEXT NOT NULL, content BLOB NOT NULL
  );
  CREATE INDEX artifacts_of_owner ON artifacts (owner_id, created_at, id);
  CREATE INDEX artifacts_of_run ON artifacts (trace_id) WHERE trace_id IS NOT NULL;

  CREATE TABLE agent_days (
    day TEXT NOT NULL, agent_id TEXT NOT NULL, conversations INTEGER NOT NULL DEFAULT 0,
    messages INTEGER NOT NULL DEFAULT 0, replies INTEGER NOT NULL DEFAULT 0, tokens_input INTEGER NOT NULL DEFAULT 0,
    tokens_output INTEGER NOT NULL DEFAULT 0, latency_ms INTEGER NOT NULL DEFAULT 0,
    feedback INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (day, agent_id)
  ) WITHOUT ROWID;
  `,
  3: `
  ALTER TABLE channels ADD COLUMN message_count INTEGER NOT NULL DEFAULT 0;
  UPDATE channels SET message_count = (SELECT count(*) FROM messages m WHERE m.channel_id = channels.id);
  CREATE TRIGGER message_counted AFTER INSERT ON messages BEGIN
    UPDATE channels SET message_count = message_count + 1 WHERE id = new.channel_id;
  END;
  CREATE TRIGGER message_uncounted AFTER DELETE ON messages BEGIN
    UPDATE channels SET message_count = message_count - 1 WHERE id = old.channel_id;
  END;
  `,
  // A new password ends all sign-ins that were made with another one, except the one in which it was chosen.
  5: `
  ALTER TABLE users ADD COLUMN passwords_before INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE users ADD COLUMN kept_sign_in TEXT;
  `,
  // What was made under a key, by the last part of its address.
  7: `
  ALTER TABLE request_keys ADD COLUMN made TEXT;
  CREATE INDEX request_keys_by_made ON request_keys (made) WHERE made IS NOT NULL;
  `,
  // A database of a version in between has some of these already.
  12: `
  -- What people have written is renamed bit by bit (people/names.ts).
  DROP TRIGGER IF EXISTS person_renamed;
  CREATE TRIGGER person_renamed AFTER UPDATE OF name ON users WHEN new.name <> old.name BEGIN
    UPDATE records SET data = json_set(data, '$.assigned_name', new.name)
      WHERE kind = 'channel_task' AND data ->> 'assigned_to' = new.id;
  END;
  DROP TRIGGER IF EXISTS agent_renamed;
  CREATE TRIGGER agent_renamed AFTER UPDATE OF name, slug ON agents
  WHEN new.name <> old.name OR new.slug <> old.slug BEGIN
    UPDATE records SET data = json_set(data, '$.assigned_name', new.name)
      WHERE kind = 'channel_task' AND data ->> 'assigned_to' = new.id;
    UPDATE records SET data = json_set(data, '$.agent_name', new.name, '$.agent_slug', new.slug)
      WHERE kind = 'scheduled_task' AND data ->> 'agent_id' = new.id;
  END;

  -- One index for what belongs to something, of a kind or altogether: of two, SQLite takes the worse one.
  DROP INDEX IF EXISTS records_of_scope;
  DROP INDEX IF EXISTS records_by_scope;
  CREATE INDEX records_by_scope ON records (scope, kind, position, id);
  CREATE INDEX IF NOT EXISTS approvals ON records (position, id) WHERE kind = 'approval';
  CREATE INDEX IF NOT EXISTS approvals_by_status ON records (data ->> 'status', position, id) WHERE kind = 'approval';
  CREATE INDEX IF NOT EXISTS approvals_of_run ON records (data ->> 'trace_id') WHERE kind = 'approval';
  CREATE INDEX IF NOT EXISTS saved_messages ON records (data ->> '$.ref.messageId') WHERE kind = 'saved_item';

  DROP INDEX activities_in_channel;
  CREATE INDEX activities_in_channel ON activities (channel_id, created_at, activity_type, actor_kind);
  CREATE INDEX IF NOT EXISTS activities_by_time ON activities (created_at);
  CREATE INDEX IF NOT EXISTS activities_with_mentions ON activities (channel_id, created_at, mentioned)
    WHERE mentioned <> '[]';
  CREATE INDEX IF NOT EXISTS activities_in_thread ON activities (parent_id, created_at) WHERE parent_id IS NOT NULL;

  DROP INDEX IF EXISTS runs_under_way;
  CREATE INDEX IF NOT EXISTS runs_by_status ON runs (status, created_at);
  CREATE INDEX IF NOT EXISTS runs_of_tasks ON runs (created_at) WHERE task_id IS NOT NULL;
  CREATE INDEX IF NOT EXISTS runs_of_flow ON runs (record ->> 'flow_id', created_at)
    WHERE record ->> 'flow_id' IS NOT NULL;
  `,
  // Holds all that the boards ask of a run: to look at a row costs as much as its whole record is long.
  13: `
  CREATE INDEX runs_on_tasks ON runs (status, created_at, task_id, agent_id)
    WHERE task_id IS NOT NULL AND status IN ('running', 'waiting', 'awaiting_input');
  `,
  14: `
  ALTER TABLE users ADD COLUMN activity_read_ahead INTEGER NOT NULL DEFAULT 0;
  `,
  15: `
  CREATE INDEX channel_tasks ON records
    (scope, data ->> 'status' IN ('completed', 'failed', 'cancelled'), position DESC, id DESC) WHERE kind = 'channel_task';
  `,
  // Null until the common password has been tried on it.
  16: `
  ALTER TABLE users ADD COLUMN has_common_password INTEGER;
  `,
  // The second holds all that a list of files asks: in their own rows that stands behind the files themselves.
  17: `
  CREATE INDEX channel_tasks_by_status ON records (data ->> 'status', position, id) WHERE kind = 'channel_task';
  DROP INDEX attachments_in_channel;
  CREATE INDEX attachments_in_channel ON attachments (channel_id, created_at, id, file_name, file_type, file_size);
  `,
  // Short ways to what is still to come, or goes on, among all that was ever planned.
  18: `
  CREATE INDEX appointments ON records (kind, data ->> 'next_run_at')
    WHERE kind = 'scheduled_task' OR kind = 'mission_repeat' OR kind = 'flow_schedule' OR kind = 'duty_settings';
  CREATE INDEX channels_scheduled_tasks ON records (data ->> 'channel_id', data ->> 'agent_id')
    WHERE kind = 'scheduled_task' AND data ->> 'channel_id' IS NOT NULL
      AND data ->> 'disabled_reason' IS NOT 'cancelled_by_user';
  CREATE INDEX open_scheduled_runs ON records (id) WHERE kind = 'scheduled_run' AND data ->> 'status' <> 'ended';
  CREATE INDEX hooks_for_silence ON records (id)
    WHERE kind = 'hook' AND data ->> 'event' = 'on_idle' AND data ->> 'enabled';
  CREATE INDEX waiting_missions ON records (id) WHERE kind = 'mission' AND data ->> '$.waits[0].id' IS NOT NULL;
  `,
  // Messages to everybody named all members. In small channels they may go on doing so.
  19: `
  CREATE TEMP TABLE to_everybody AS SELECT n, id FROM messages
    WHERE octet_length(mentions) > 4000
      AND (content LIKE '%@channel%' OR content LIKE '%@here%' OR content LIKE '%@everyone%');
  UPDATE activities SET mentioned = '["everybody"]'
    WHERE subject_id IN (SELECT id FROM to_everybody) AND mentioned <> '[]';
  UPDATE messages SET mentions = '[{"id":"everybody","slug":"everyone"}]' WHERE n IN (SELECT n FROM to_everybody);
  DROP TABLE to_everybody;
  `,
  // Anybody may bring agents from outside into channels, and there may be thousands.
  20: `
  CREATE INDEX agents_here ON agents (position, id) WHERE record ->> 'llm_loop' IS NOT 'webhook';
  CREATE INDEX external_agents_by_token ON records (data ->> 'reply_token_hash') WHERE kind = 'external_agent';
  `,
  // Each key of a task that stands in a message is asked for by everybody who reads it.
  21: `
  CREATE INDEX board_tasks_by_number ON records (CAST(substr(data ->> 'taskKey', 6) AS INTEGER)) WHERE kind = 'board_task';
  `,
  // With the beginnings of words: to put together all words that begin alike takes seconds where there are long texts.
  22: `
  DROP TABLE message_texts;
  CREATE VIRTUAL TABLE message_texts USING fts5 (
    content, content = 'messages', content_rowid = 'n', tokenize = "unicode61 remove_diacritics 2", prefix = '1 2 3'
  );
  INSERT INTO message_texts (message_texts) VALUES ('rebuild');
  `,
  23: `
  CREATE INDEX memory_by_name ON records (scope, data ->> 'category', data ->> 'key') WHERE kind = 'channel_memory';
  `,
  // Hundreds of agents may wait for leave, each with long texts, and others begin and end their work meanwhile.
  24: `
  CREATE INDEX sessions_of_run ON records (data ->> 'runId') WHERE kind = 'agent_session';
  CREATE INDEX failed_sessions ON records (scope, position, id)
    WHERE kind = 'agent_session' AND data ->> 'status' = 'failed';
  CREATE INDEX waiting_approvals ON records (scope, position, id)
    WHERE kind = 'approval' AND data ->> 'status' = 'pending';
  CREATE INDEX approvals_by_end ON records (data ->> 'expires_at')
    WHERE kind = 'approval' AND data ->> 'status' = 'pending';
  CREATE INDEX approvals_of_person ON records (data ->> 'principal_id', position, id)
    WHERE kind = 'approval' AND data ->> 'status' = 'pending';
  `,
  25: `
  CREATE INDEX questions_of_run ON records (data ->> 'traceId') WHERE kind = 'question';
  CREATE INDEX questions_to_person ON records (data ->> 'startedBy', data ->> 'agentId') WHERE kind = 'question';
  `,
  // Where rows lie in the order of their key, a search for one reads others on its way in full, however long they are.
  26(db) {
    // Finds the text of each index that was made by a CREATE INDEX. Those that SQLite makes itself
    // for a PRIMARY KEY or UNIQUE have NULL there, and NULL > '' is not true, so they are left
    // out; the new table gets its own from its PRIMARY KEY. Only indexes are carried over: a
    // trigger on `records` would vanish with the old table, but up to this step triggers stand
    // only on `users`, `agents` and `messages`.
    const indexes = db.prepare(
      "SELECT sql FROM sqlite_master WHERE tbl_name = 'records' AND type = 'index' AND sql > ''",
    );
    // Has to be read before the table is dropped, since its indexes and their entries in
    // `sqlite_master` go with it. `pluck` gives the bare texts instead of rows, and `all` reads to
    // the end, so no statement is still open when the schema changes. Whatever indexes the earlier
    // steps have left are taken as they stand, and none has to be listed here a second time.
    const made = indexes.pluck().all();
    // The new table lacks WITHOUT ROWID: its key becomes an index of its own, and a search there
    // no longer passes the long `data`. The order matters. The old table must go before its name
    // is free, and the indexes come last, because their texts say `ON records` and their names are
    // taken until the drop. While the name is missing, `person_renamed` and `agent_renamed` still
    // write to `records`; without the legacy setting SQLite would check these triggers during the
    // rename and fail. It is switched off again so that later renames are checked as usual.
    db.exec(`
      CREATE TABLE moved (
        kind TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, position TEXT NOT NULL, data TEXT NOT NULL,
        PRIMARY KEY (kind, id)
      );
      INSERT INTO moved SELECT kind, id, scope, position, data FROM records;
      DROP TABLE records;
      -- Triggers of other tables go on naming the records.
      PRAGMA legacy_alter_table = ON;
      ALTER TABLE moved RENAME TO records;
      PRAGMA legacy_alter_table = OFF;
      ${made.join(";\n")};
    `);
  },
  27: `
  CREATE INDEX missions_of_conversation ON records (data ->> 'conversation_id', scope, position, id)
    WHERE kind = 'mission';
  INSERT INTO records (kind, id, scope, position, data)
    SELECT 'open_mission', id, scope, position, json_object('id', id, 'is_done', json(iif(
      json_array_length(data, '$.tasks') > 0
        AND NOT EXISTS (SELECT 1 FROM json_each(data, '$.tasks') WHERE value ->> 'state' <> 'done'), 'true', 'false')))
    FROM records WHERE kind = 'mission' AND data ->> 'phase' NOT IN ('completed', 'failed', 'cancelled');
  `,
  28: `
  DROP INDEX agents_here;
  CREATE INDEX agents_here ON agents (position, id)
    WHERE record ->> 'llm_loop' IS NOT 'webhook' AND record ->> 'status' IS NOT 'archived';
  `,
  // Missions may be long, and each decision of anybody's asks which one waits for it.
  29: `
  DROP INDEX waiting_missions;
  UPDATE records AS open SET data = json_set(data, '$.waits', json((
      SELECT json_group_array(coalesce(value ->> 'approval_id', value ->> 'id'))
      FROM records AS whole, json_each(whole.data, '$.waits') WHERE whole.kind = 'mission' AND whole.id = open.id)))
    WHERE kind = 'open_mission';
  CREATE INDEX waiting_missions ON records (id) WHERE kind = 'open_mission' AND data ->> '$.waits[0]' IS NOT NULL;
  `,
  // What a task of somebody's own mission says is changed by nobody else.
  30: `
  WITH held AS MATERIALIZED (
    SELECT whole.id AS mission, value ->> 'id' AS id
    FROM records AS open JOIN records AS whole ON whole.kind = 'mission' AND whole.id = open.id,
      json_each(whole.data, '$.tasks')
    WHERE open.kind = 'open_mission')
  UPDATE records AS task SET data = json_set(task.data, '$.missionId', held.mission)
    FROM held WHERE task.kind = 'board_task' AND task.id = held.id;
  `,
  // A deleted message does not live on in what people put aside, also when its whole channel is deleted.
  31: `
  CREATE TRIGGER message_unsaved AFTER DELETE ON messages BEGIN
    DELETE FROM records WHERE kind = 'saved_item' AND data ->> '$.ref.messageId' = old.id;
  END;
  DELETE FROM records WHERE kind = 'saved_item' AND data ->> '$.ref.messageId' IS NOT NULL
    AND data ->> '$.ref.messageId' NOT IN (SELECT id FROM messages);
  `,
  // Questions that were written anew, with what was answered to them.
  32: "ALTER TABLE conversation_messages ADD COLUMN aside INTEGER NOT NULL DEFAULT 0",
  // Whoever has the boards open looks at them again and again, and nearly all tasks of some years are closed.
  33: `
  CREATE INDEX open_board_tasks ON records (data ->> 'boardId')
    WHERE kind = 'board_task' AND data ->> 'status' NOT IN ('done', 'cancelled');
  CREATE INDEX closed_board_tasks ON records
    (data ->> 'boardId', data ->> 'columnId', data ->> 'status', data ->> 'updatedAt')
    WHERE kind = 'board_task' AND data ->> 'status' IN ('done', 'cancelled');
  CREATE INDEX board_tasks_of_member ON records (data ->> 'assignedAgentId') WHERE kind = 'board_task';
  `,
  // Each list of chats tells how many messages they have, and reads none of them for it.
  34: "CREATE INDEX shown_messages ON conversation_messages (conversation_id) WHERE NOT aside",
  // Of what was left out: the question after which it was asked, or that it answers.
  35: `
  ALTER TABLE conversation_messages ADD COLUMN follows TEXT;
  CREATE INDEX other_versions ON conversation_messages (conversation_id) WHERE aside;
  UPDATE conversation_messages AS other SET follows = asked.id
    FROM (
      SELECT n, iif(role = 'user', max(n) FILTER (WHERE role = 'user' AND NOT aside) OVER earlier,
        max(n) FILTER (WHERE role = 'user') OVER earlier) AS last
      FROM conversation_messages
      WINDOW earlier AS (PARTITION BY conversation_id ORDER BY n ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING)
    ) AS place JOIN conversation_messages AS asked ON asked.n = place.last
    WHERE other.aside AND place.n = other.n;
  `,
  // What its reader has noted there is theirs.
  36: `
  DROP TRIGGER message_unsaved;
  CREATE TRIGGER message_unsaved AFTER DELETE ON messages BEGIN
    DELETE FROM records
      WHERE kind = 'saved_item' AND data ->> '$.ref.messageId' = old.id AND coalesce(data ->> '$.note', '') = '';
    UPDATE records SET data = json_set(data, '$.preview', 'This message was deleted.')
      WHERE kind = 'saved_item' AND data ->> '$.ref.messageId' = old.id;
  END;
  `,
};
