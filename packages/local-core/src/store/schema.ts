// The tables, as a list of steps: a store that is some steps behind takes the
// missing ones. A step that has shipped never changes.

export const schemaSteps: readonly string[] = [
  `
  CREATE TABLE state (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE, name TEXT NOT NULL,
    avatar_url TEXT, created_at INTEGER NOT NULL
  );
  CREATE TABLE sign_ins (
    handle TEXT PRIMARY KEY, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    device TEXT NOT NULL, started_at INTEGER NOT NULL, seen_at INTEGER NOT NULL
  );
  CREATE TABLE workspaces (
    id TEXT PRIMARY KEY, name TEXT NOT NULL, avatar TEXT, created_at INTEGER NOT NULL
  );
  CREATE TABLE members (
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    role TEXT NOT NULL, created_at INTEGER NOT NULL,
    PRIMARY KEY (workspace_id, account_id)
  );
  CREATE TABLE invites (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    code TEXT NOT NULL UNIQUE, max_uses INTEGER, uses INTEGER NOT NULL DEFAULT 0,
    expires_at INTEGER, group_id TEXT, created_by TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE TABLE invite_joins (
    invite_id TEXT NOT NULL REFERENCES invites ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    joined_at INTEGER NOT NULL, PRIMARY KEY (invite_id, account_id)
  );
  CREATE TABLE agents (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    callsign TEXT NOT NULL, tagline TEXT NOT NULL, description TEXT NOT NULL, avatar TEXT,
    model TEXT, thinking_level TEXT, monthly_budget_credits INTEGER,
    script TEXT NOT NULL, system_owned INTEGER NOT NULL DEFAULT 0,
    created_by TEXT, created_at INTEGER NOT NULL, archived_at INTEGER
  );
  CREATE INDEX agents_of_workspace ON agents (workspace_id);
  CREATE TABLE agent_files (
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    path TEXT NOT NULL, content TEXT NOT NULL, PRIMARY KEY (agent_id, path)
  );
  CREATE TABLE groups (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    name TEXT NOT NULL, avatar TEXT, visibility TEXT NOT NULL, reply_mode TEXT NOT NULL DEFAULT 'mention',
    standing_instructions TEXT NOT NULL DEFAULT '', created_by TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE TABLE group_members (
    member_id TEXT PRIMARY KEY, group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
    kind TEXT NOT NULL, person_id TEXT NOT NULL, muted INTEGER NOT NULL DEFAULT 0,
    UNIQUE (group_id, kind, person_id)
  );
  CREATE TABLE conversations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, owner_id TEXT, agent_id TEXT, peer_id TEXT, title TEXT,
    last_activity_at INTEGER NOT NULL, last_seq INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX conversations_by_activity ON conversations (workspace_id, last_activity_at DESC);
  CREATE TABLE messages (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    thread_root_id TEXT, author_kind TEXT NOT NULL, author_id TEXT, author_name TEXT NOT NULL,
    created_at INTEGER NOT NULL, body TEXT NOT NULL, plain_text TEXT NOT NULL
  );
  CREATE INDEX messages_of_conversation ON messages (conversation_id, thread_root_id, seq);
  CREATE VIRTUAL TABLE message_search USING fts5 (
    plain_text, content='messages', content_rowid='seq', tokenize='trigram'
  );
  CREATE TRIGGER message_added AFTER INSERT ON messages BEGIN
    INSERT INTO message_search (rowid, plain_text) VALUES (new.seq, new.plain_text);
  END;
  CREATE TRIGGER message_removed AFTER DELETE ON messages BEGIN
    INSERT INTO message_search (message_search, rowid, plain_text) VALUES ('delete', old.seq, old.plain_text);
  END;
  CREATE TABLE reactions (
    message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    emoji TEXT NOT NULL, created_at INTEGER NOT NULL,
    PRIMARY KEY (message_id, emoji, account_id)
  );
  CREATE TABLE read_marks (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    seq INTEGER NOT NULL, PRIMARY KEY (account_id, conversation_id)
  );
  CREATE TABLE row_preferences (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    row_key TEXT NOT NULL, pinned INTEGER NOT NULL DEFAULT 0, muted INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (account_id, workspace_id, row_key)
  );
  CREATE TABLE drafts (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    draft TEXT NOT NULL, PRIMARY KEY (account_id, conversation_id)
  );
  CREATE TABLE files (
    key TEXT PRIMARY KEY, workspace_id TEXT REFERENCES workspaces ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL, mime_type TEXT NOT NULL, size INTEGER NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE TABLE staged_files (
    position INTEGER PRIMARY KEY AUTOINCREMENT, local_id TEXT NOT NULL UNIQUE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    name TEXT NOT NULL, mime_type TEXT NOT NULL, size INTEGER NOT NULL, status TEXT NOT NULL,
    file_key TEXT REFERENCES files ON DELETE SET NULL, source_path TEXT
  );
  CREATE TABLE outbox (
    local_id TEXT PRIMARY KEY, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    request TEXT NOT NULL, status TEXT NOT NULL, error TEXT, created_at INTEGER NOT NULL
  );
  `,
];
