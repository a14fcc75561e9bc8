// The tables, as a list of steps: a store that is some steps behind takes the
// missing ones. What stands on the main branch has shipped, and never changes: only new
// stores would take the change, and people's own would lack it.
//
// To change a table, put a new step at the end, best with ALTER TABLE … ADD COLUMN. Then
// run store.test.ts: it prints the step's mark, which goes to the end of
// `fixtures/shipped-steps.txt`. Should somebody else's step land first, yours goes behind
// it, and its mark is made again.
//
// A table can also be made anew: create the new one, copy the rows, drop the old one, and
// give the new one its name, its indexes and its triggers. No row of another table goes with
// the old one, since references rest while a step runs. Afterwards they have to lead
// somewhere, or the step is taken back, and the store doesn't open.
//
// Conversations are named by their stream id. Threads belong to their group's
// conversation: their messages name their root. Times are milliseconds.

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
    role TEXT NOT NULL, credit_limit INTEGER, created_at INTEGER NOT NULL,
    PRIMARY KEY (workspace_id, account_id)
  );
  CREATE INDEX members_of_account ON members (account_id);

  CREATE TABLE agents (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    callsign TEXT NOT NULL, tagline TEXT NOT NULL, description TEXT NOT NULL,
    greeting TEXT, starter_prompts TEXT NOT NULL DEFAULT '[]', avatar TEXT,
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
    name TEXT NOT NULL, avatar TEXT, visibility TEXT NOT NULL,
    reply_mode TEXT NOT NULL DEFAULT 'stream', standing_instructions TEXT NOT NULL DEFAULT '',
    created_by TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE INDEX groups_of_workspace ON groups (workspace_id);
  CREATE TABLE group_members (
    member_id TEXT PRIMARY KEY, group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
    kind TEXT NOT NULL, person_id TEXT NOT NULL, UNIQUE (group_id, kind, person_id)
  );
  CREATE TABLE muted_seats (
    group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE, PRIMARY KEY (group_id, agent_id)
  );

  CREATE TABLE invites (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    code TEXT NOT NULL UNIQUE, group_id TEXT REFERENCES groups ON DELETE SET NULL,
    max_uses INTEGER, used_count INTEGER NOT NULL DEFAULT 0, expires_at INTEGER,
    created_by TEXT NOT NULL, created_at INTEGER NOT NULL, revoked_at INTEGER
  );
  CREATE TABLE invite_joins (
    invite_id TEXT NOT NULL REFERENCES invites ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    joined_at INTEGER NOT NULL, PRIMARY KEY (invite_id, account_id)
  );

  CREATE TABLE conversations (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    kind TEXT NOT NULL, owner_id TEXT REFERENCES accounts ON DELETE CASCADE,
    agent_id TEXT REFERENCES agents ON DELETE CASCADE,
    peer_id TEXT REFERENCES accounts ON DELETE CASCADE,
    group_id TEXT UNIQUE REFERENCES groups ON DELETE CASCADE, title TEXT,
    last_activity_at INTEGER NOT NULL, last_seq INTEGER NOT NULL DEFAULT 0,
    preview_seq INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX conversations_by_activity ON conversations (workspace_id, last_activity_at DESC);
  CREATE INDEX conversations_of_owner ON conversations (owner_id);
  CREATE INDEX conversations_of_agent ON conversations (agent_id);
  CREATE INDEX conversations_of_peer ON conversations (peer_id);

  -- Who may see which conversation. A public group is everybody's.
  CREATE VIEW participants AS
    SELECT c.id AS conversation_id, m.account_id
    FROM conversations c JOIN members m ON m.workspace_id = c.workspace_id
    WHERE m.account_id = c.owner_id OR m.account_id = c.peer_id
      OR (SELECT visibility FROM groups WHERE id = c.group_id) = 'public'
      OR EXISTS (SELECT 1 FROM group_members s
        WHERE s.group_id = c.group_id AND s.kind = 'user' AND s.person_id = m.account_id);

  CREATE TABLE messages (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    thread_root_id TEXT, author_kind TEXT NOT NULL, author_id TEXT, author_name TEXT NOT NULL,
    created_at INTEGER NOT NULL, body TEXT NOT NULL, plain_text TEXT NOT NULL
  );
  CREATE INDEX messages_of_conversation ON messages (conversation_id, thread_root_id, seq);
  CREATE INDEX messages_of_thread ON messages (thread_root_id, seq) WHERE thread_root_id IS NOT NULL;
  CREATE VIRTUAL TABLE message_search USING fts5 (
    plain_text, content='messages', content_rowid='seq', tokenize='trigram remove_diacritics 1'
  );
  CREATE TRIGGER message_added AFTER INSERT ON messages BEGIN
    INSERT INTO message_search (rowid, plain_text) VALUES (new.seq, new.plain_text);
  END;
  CREATE TRIGGER message_removed AFTER DELETE ON messages BEGIN
    INSERT INTO message_search (message_search, rowid, plain_text)
    VALUES ('delete', old.seq, old.plain_text);
  END;
  CREATE TABLE mentions (
    seq INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
    account_id TEXT NOT NULL, PRIMARY KEY (seq, account_id)
  ) WITHOUT ROWID;
  CREATE TABLE reactions (
    message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    emoji TEXT NOT NULL, created_at INTEGER NOT NULL, PRIMARY KEY (message_id, account_id, emoji)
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

  -- What a composer keeps. Threads have composers of their own beside their group's.
  CREATE TABLE drafts (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, draft TEXT NOT NULL, PRIMARY KEY (account_id, stream_id)
  );
  CREATE TABLE files (
    key TEXT PRIMARY KEY, workspace_id TEXT REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT REFERENCES conversations ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL, mime_type TEXT NOT NULL, size INTEGER NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE TABLE staged_files (
    position INTEGER PRIMARY KEY AUTOINCREMENT, local_id TEXT NOT NULL UNIQUE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, name TEXT NOT NULL, mime_type TEXT NOT NULL, size INTEGER NOT NULL,
    status TEXT NOT NULL, file_key TEXT REFERENCES files ON DELETE SET NULL, source_path TEXT
  );
  -- Rows that are gone leave their bytes behind until these are cleared away.
  CREATE TABLE discarded_files (key TEXT PRIMARY KEY);
  CREATE TRIGGER file_removed AFTER DELETE ON files BEGIN
    INSERT OR IGNORE INTO discarded_files VALUES (old.key);
  END;
  CREATE TABLE outbox (
    local_id TEXT PRIMARY KEY, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, request TEXT NOT NULL, error TEXT NOT NULL, created_at INTEGER NOT NULL
  );

  -- Agents at work. A row that outlives the process was cut off.
  CREATE TABLE turns (
    id TEXT PRIMARY KEY, conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE, thread_root_id TEXT
  );
  CREATE TABLE approvals (
    id TEXT PRIMARY KEY, kind TEXT NOT NULL, account_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    status TEXT NOT NULL, record TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE TABLE scheduled_tasks (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    owner_id TEXT NOT NULL, owner_name TEXT NOT NULL,
    title TEXT NOT NULL, prompt TEXT NOT NULL, schedule TEXT NOT NULL, enabled INTEGER NOT NULL,
    next_run_at INTEGER, last_run_at INTEGER, last_status TEXT, last_error TEXT,
    run_count INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL
  );
  CREATE TABLE task_runs (
    id INTEGER PRIMARY KEY, task_id TEXT NOT NULL REFERENCES scheduled_tasks ON DELETE CASCADE,
    session_id TEXT NOT NULL, preview TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  `,
  `
  -- Lists go by what happened last, not by when: clocks jump. A message's place is its
  -- seq, a new conversation's that of the message before it.
  ALTER TABLE conversations ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
  -- A session has one reader.
  ALTER TABLE conversations ADD COLUMN owner_read_seq INTEGER NOT NULL DEFAULT 0;
  UPDATE conversations SET
    owner_read_seq = coalesce((SELECT r.seq FROM read_marks r
      WHERE r.conversation_id = conversations.id AND r.account_id = conversations.owner_id), 0),
    place = CASE WHEN last_seq > 0 THEN last_seq ELSE coalesce((
      SELECT o.last_seq FROM conversations o WHERE o.workspace_id = conversations.workspace_id
        AND o.last_activity_at <= conversations.last_activity_at AND o.last_seq > 0
      ORDER BY o.last_activity_at DESC LIMIT 1), 0) END;

  DROP INDEX conversations_by_activity;
  CREATE INDEX shared_conversations ON conversations (workspace_id, place) WHERE kind <> 'session';
  CREATE INDEX sessions ON conversations (owner_id, workspace_id, place) WHERE kind = 'session';
  CREATE INDEX sessions_with_agent ON conversations (owner_id, agent_id, place)
    WHERE kind = 'session';
  CREATE INDEX unread_sessions ON conversations (owner_id, agent_id, place)
    WHERE kind = 'session' AND last_seq > owner_read_seq;

  CREATE TRIGGER conversation_begun AFTER INSERT ON conversations BEGIN
    UPDATE conversations SET place = (SELECT coalesce(max(seq), 0) FROM messages)
    WHERE id = new.id;
  END;
  CREATE TRIGGER session_read AFTER INSERT ON read_marks BEGIN
    UPDATE conversations SET owner_read_seq = new.seq
    WHERE id = new.conversation_id AND owner_id = new.account_id;
  END;
  CREATE TRIGGER session_read_on AFTER UPDATE ON read_marks BEGIN
    UPDATE conversations SET owner_read_seq = new.seq
    WHERE id = new.conversation_id AND owner_id = new.account_id;
  END;

  CREATE TABLE threads (
    root_id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    reply_count INTEGER NOT NULL, last_seq INTEGER NOT NULL
  );
  CREATE INDEX threads_by_place ON threads (last_seq);
  CREATE INDEX threads_of_conversation ON threads (conversation_id);
  INSERT INTO threads SELECT thread_root_id, conversation_id, count(*), max(seq) FROM messages
    WHERE thread_root_id IS NOT NULL GROUP BY thread_root_id;
  CREATE TRIGGER thread_continued AFTER INSERT ON messages WHEN new.thread_root_id IS NOT NULL BEGIN
    INSERT INTO threads VALUES (new.thread_root_id, new.conversation_id, 1, new.seq)
    ON CONFLICT (root_id) DO UPDATE SET reply_count = reply_count + 1, last_seq = new.seq;
  END;
  CREATE INDEX mentions_of_account ON mentions (account_id, seq);

  -- What a teammate is about to say, so that the next run can say it.
  ALTER TABLE turns ADD COLUMN reply TEXT;
  ALTER TABLE turns ADD COLUMN answers_id TEXT;
  -- Of those from before, one for each conversation says that they were cut off.
  DELETE FROM turns WHERE rowid NOT IN (SELECT max(rowid) FROM turns GROUP BY conversation_id);
  `,
  `
  -- What people allowed ahead of the next question. Without a conversation it holds in
  -- all of the workspace; with an agent, only for what that agent asks.
  CREATE TABLE grants (
    id TEXT PRIMARY KEY, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    conversation_id TEXT REFERENCES conversations ON DELETE CASCADE,
    agent_id TEXT REFERENCES agents ON DELETE CASCADE,
    kind TEXT NOT NULL, subject TEXT NOT NULL, tool TEXT, created_at INTEGER NOT NULL
  );
  CREATE INDEX grants_of_account ON grants (account_id, workspace_id);
  `,
  `
  -- This computer, as each workspace knows it. Its folder holds those of the agents.
  CREATE TABLE computers (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL UNIQUE REFERENCES workspaces ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '', logo_url TEXT,
    auto_allow INTEGER NOT NULL DEFAULT 0, folder TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  -- Agent programs that people added by hand.
  CREATE TABLE own_programs (id TEXT PRIMARY KEY, executable TEXT NOT NULL);

  -- Of agents that a program of a computer thinks for.
  ALTER TABLE agents ADD COLUMN computer_id TEXT;
  ALTER TABLE agents ADD COLUMN program TEXT;
  ALTER TABLE agents ADD COLUMN folder TEXT;
  CREATE INDEX agents_on_computer ON agents (computer_id) WHERE computer_id IS NOT NULL;
  -- What a program knows of a conversation or thread.
  CREATE TABLE program_sessions (
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, program TEXT NOT NULL, session_id TEXT NOT NULL,
    heard_seq INTEGER NOT NULL, told TEXT NOT NULL, PRIMARY KEY (agent_id, stream_id)
  );

  -- An answer that is being thought out: what it is about, and what there is of it.
  ALTER TABLE turns ADD COLUMN note TEXT;
  ALTER TABLE turns ADD COLUMN draft TEXT;
  `,
  `
  -- An account that was deleted leaves its row to what it wrote and shared with others.
  ALTER TABLE accounts ADD COLUMN gone_at INTEGER;
  -- Groups that nobody could enter any more go to the owners of their workspaces.
  INSERT INTO group_members (member_id, group_id, kind, person_id)
    SELECT lower(hex(randomblob(16))), g.id, 'user', o.account_id
    FROM groups g JOIN members o ON o.workspace_id = g.workspace_id AND o.role = 'owner'
    WHERE g.visibility = 'private' AND NOT EXISTS (
      SELECT 1 FROM group_members s JOIN members m ON m.account_id = s.person_id
      WHERE s.group_id = g.id AND s.kind = 'user' AND m.workspace_id = g.workspace_id);
  `,
  `
  -- A tool is allowed as it was described then. What was allowed for services that
  -- nobody had connected meant nothing.
  ALTER TABLE grants ADD COLUMN print TEXT;
  DELETE FROM grants WHERE kind = 'connector';
  `,
  `
  -- What models cost, in millionths of a credit.
  CREATE TABLE model_uses (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    agent_id TEXT, account_id TEXT, conversation_id TEXT, model TEXT NOT NULL,
    input_tokens INTEGER NOT NULL, output_tokens INTEGER NOT NULL,
    millionths INTEGER NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE INDEX model_uses_by_time ON model_uses (workspace_id, created_at);

  -- What a model is told of messages that are too old to be told as they were said.
  CREATE TABLE summaries (
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, up_to INTEGER NOT NULL, text TEXT NOT NULL,
    PRIMARY KEY (agent_id, stream_id)
  );
  `,
  `
  -- Sign-ins of applications on other computers, by the hash of what they show.
  ALTER TABLE sign_ins ADD COLUMN secret TEXT;
  ALTER TABLE sign_ins ADD COLUMN address TEXT;
  CREATE UNIQUE INDEX sign_ins_by_secret ON sign_ins (secret) WHERE secret IS NOT NULL;
  -- Links that let somebody in once: the account of that address, or a newcomer.
  CREATE TABLE entry_codes (hash TEXT PRIMARY KEY, email TEXT, expires_at INTEGER NOT NULL);

  -- Accounts of this computer's person at services, and what was last known there.
  CREATE TABLE service_accounts (
    key TEXT PRIMARY KEY, origin TEXT NOT NULL, user_id TEXT NOT NULL, token TEXT NOT NULL,
    shell TEXT, added_at INTEGER NOT NULL, ended_at INTEGER
  );
  -- Messages until their service has them.
  CREATE TABLE posts (
    position INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE,
    account_key TEXT NOT NULL REFERENCES service_accounts ON DELETE CASCADE,
    stream_id TEXT NOT NULL, request TEXT NOT NULL, error TEXT
  );
  `,
  `
  -- What agents wrote into their memories, and who had told them.
  CREATE TABLE learnings (
    id TEXT PRIMARY KEY, agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    text TEXT NOT NULL, taught_by TEXT, created_at INTEGER NOT NULL
  );
  CREATE INDEX learnings_by_agent ON learnings (agent_id, created_at);
  `,
  `
  -- What agents noted in groups, for these alone.
  CREATE TABLE group_notes (
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
    path TEXT NOT NULL, content TEXT NOT NULL, PRIMARY KEY (agent_id, group_id, path)
  );
  -- How often a task runs in all; without end by default.
  ALTER TABLE scheduled_tasks ADD COLUMN repeat INTEGER;
  `,
  `
  -- A shared core's: computers of its members, and what their applications said of them.
  CREATE TABLE member_computers (
    id TEXT PRIMARY KEY, workspace_id TEXT NOT NULL, account_id TEXT NOT NULL,
    install_id TEXT NOT NULL, name TEXT NOT NULL, description TEXT NOT NULL DEFAULT '',
    about TEXT NOT NULL, created_at INTEGER NOT NULL, seen_at INTEGER NOT NULL,
    UNIQUE (workspace_id, account_id, install_id),
    FOREIGN KEY (workspace_id, account_id) REFERENCES members ON DELETE CASCADE
  );

  -- The other side of it: this computer, as workspaces of services know it.
  CREATE TABLE lent_computers (
    id TEXT PRIMARY KEY, account_key TEXT NOT NULL REFERENCES service_accounts ON DELETE CASCADE,
    workspace_id TEXT NOT NULL, folder TEXT NOT NULL, programs TEXT NOT NULL DEFAULT '[]',
    UNIQUE (account_key, workspace_id)
  );
  CREATE TABLE lent_folders (
    computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent_id TEXT NOT NULL, folder TEXT NOT NULL, PRIMARY KEY (computer_id, agent_id)
  );
  CREATE TABLE lent_sessions (
    computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent_id TEXT NOT NULL, session_id TEXT NOT NULL, PRIMARY KEY (computer_id, agent_id, session_id)
  );
  -- What its person always allows: exactly this, to this agent.
  CREATE TABLE lent_grants (
    id TEXT PRIMARY KEY, computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent_id TEXT NOT NULL, agent TEXT NOT NULL, wish TEXT NOT NULL, created_at INTEGER NOT NULL,
    UNIQUE (computer_id, agent_id, wish)
  );
  ALTER TABLE service_accounts DROP COLUMN ended_at;
  `,
  `
  ALTER TABLE member_computers ADD COLUMN logo_url TEXT;
  `,
  `
  -- Where somebody is, as their application tells.
  ALTER TABLE accounts ADD COLUMN time_zone TEXT;
  -- Schedules go by the clocks there; what happens once has its moment.
  ALTER TABLE scheduled_tasks ADD COLUMN time_zone TEXT NOT NULL DEFAULT '';
  ALTER TABLE scheduled_tasks ADD COLUMN run_at INTEGER;
  ALTER TABLE scheduled_tasks ADD COLUMN missed_at INTEGER;
  ALTER TABLE scheduled_tasks ADD COLUMN locale TEXT NOT NULL DEFAULT 'en';
  `,
  `
  -- Who may see which conversation, found as fast from a person's side as from the
  -- conversation's: a house has thousands of them, and each person takes part in dozens.
  DROP VIEW participants;
  CREATE VIEW participants AS
    SELECT c.id AS conversation_id, m.account_id, 'session' AS kind
    FROM members m JOIN conversations c
      ON c.kind = 'session' AND c.owner_id = m.account_id AND c.workspace_id = m.workspace_id
    UNION ALL
    SELECT c.id, m.account_id, 'direct' FROM members m JOIN conversations c
      ON c.kind = 'direct' AND c.owner_id = m.account_id AND c.workspace_id = m.workspace_id
    UNION ALL
    SELECT c.id, m.account_id, 'direct' FROM members m JOIN conversations c
      ON c.peer_id = m.account_id AND c.workspace_id = m.workspace_id
    UNION ALL
    SELECT c.id, m.account_id, 'group' FROM members m
    JOIN groups g ON g.visibility = 'public' AND g.workspace_id = m.workspace_id
    JOIN conversations c ON c.group_id = g.id
    UNION ALL
    SELECT c.id, m.account_id, 'group' FROM group_members s
    JOIN groups g ON g.id = s.group_id AND g.visibility <> 'public'
    JOIN conversations c ON c.group_id = g.id
    JOIN members m ON m.workspace_id = c.workspace_id AND m.account_id = s.person_id
    WHERE s.kind = 'user';
  CREATE INDEX directs_of_owner ON conversations (owner_id) WHERE kind = 'direct';
  CREATE INDEX public_groups ON groups (workspace_id) WHERE visibility = 'public';
  CREATE INDEX groups_of_person ON group_members (person_id) WHERE kind = 'user';
  `,
  `
  -- What people let agents do on their computers without asking. Each workspace had an answer
  -- of its own beside it, which the other page didn't show: those who gave one are asked anew.
  CREATE TABLE computer_access (
    account_id TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, access TEXT NOT NULL
  );
  INSERT INTO computer_access
    SELECT DISTINCT c.account_id, CASE s.key WHEN 'computer_auto_allow_all' THEN 'all' ELSE 'read' END
    FROM computers c JOIN state s ON s.key = (
      SELECT min(key) FROM state
      WHERE key IN ('computer_auto_allow_all', 'computer_auto_allow_read') AND value = '1');
  DELETE FROM state WHERE key IN ('computer_auto_allow_all', 'computer_auto_allow_read');
  ALTER TABLE computers DROP COLUMN auto_allow;
  `,
  `
  -- What teammates used for an answer, and what came of it: they know it by the next question.
  CREATE TABLE tool_uses (
    seq INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE,
    asker_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, uses TEXT NOT NULL
  );
  `,
  `
  -- Before each answer, what its asker and its agent have used this month is added up.
  CREATE INDEX model_uses_of_account
    ON model_uses (account_id, workspace_id, created_at, millionths);
  CREATE INDEX model_uses_of_agent ON model_uses (agent_id, workspace_id, created_at, millionths);
  `,
  `
  -- Lists say which conversations wait for an answer.
  CREATE INDEX open_questions ON approvals (conversation_id) WHERE status = 'pending';
  `,
  `
  -- Messages are found by their words, however these were spelled: in the form in which they
  -- are compared. Those that were there before get it after the start, the latest first.
  ALTER TABLE messages ADD COLUMN search_text TEXT;
  INSERT INTO state SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  DROP TRIGGER message_added;
  DROP TRIGGER message_removed;
  DROP TABLE message_search;
  CREATE VIRTUAL TABLE message_search USING fts5 (
    search_text, content='messages', content_rowid='seq', tokenize='trigram case_sensitive 1'
  );
  CREATE VIRTUAL TABLE message_runs USING fts5vocab (message_search, instance);
  CREATE TRIGGER message_added AFTER INSERT ON messages WHEN new.search_text IS NOT NULL BEGIN
    INSERT INTO message_search (rowid, search_text) VALUES (new.seq, new.search_text);
  END;
  CREATE TRIGGER message_searchable AFTER UPDATE OF search_text ON messages
  WHEN old.search_text IS NULL BEGIN
    INSERT INTO message_search (rowid, search_text) VALUES (new.seq, new.search_text);
  END;
  CREATE TRIGGER message_removed AFTER DELETE ON messages WHEN old.search_text IS NOT NULL BEGIN
    INSERT INTO message_search (message_search, rowid, search_text)
    VALUES ('delete', old.seq, old.search_text);
  END;
  `,
  `
  -- What somebody's application speaks, as it tells the service. Older ones don't.
  ALTER TABLE accounts ADD COLUMN locale TEXT;
  `,
  `
  -- "2*3*4" and "__init__" are found as they read. Messages get the new form of their search
  -- text after the start, the latest first, and are found by the old one until then.
  INSERT OR REPLACE INTO state
    SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  DROP TRIGGER message_searchable;
  CREATE TRIGGER message_searchable AFTER UPDATE OF search_text ON messages BEGIN
    INSERT INTO message_search (message_search, rowid, search_text)
      SELECT 'delete', old.seq, old.search_text WHERE old.search_text IS NOT NULL;
    INSERT INTO message_search (rowid, search_text) VALUES (new.seq, new.search_text);
  END;
  `,
  `
  -- Why a run failed.
  ALTER TABLE task_runs ADD COLUMN error TEXT;
  `,
  `
  -- Whether the person chose that language, or their application follows its system.
  ALTER TABLE accounts ADD COLUMN has_chosen_locale INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- When the person chose it: an earlier choice may arrive later.
  ALTER TABLE accounts ADD COLUMN locale_chosen_at INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Without a picture, people are shown by a letter of their name.
  UPDATE accounts SET avatar_url = NULL WHERE avatar_url = '';
  `,
  `
  -- Lists and the search leave out the tags of an answer, also of those from before.
  INSERT OR REPLACE INTO state
    SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  `,
  `
  -- An agent of a lent computer works for its owner alone, or for one group: each such circle has
  -- a folder, sessions and yeses of its own. All from before is the owner's. Nobody knows for whom
  -- they gave their yeses then, so these are asked for again.
  CREATE TABLE lent_circles (
    computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent_id TEXT NOT NULL, circle TEXT NOT NULL, folder TEXT NOT NULL,
    PRIMARY KEY (computer_id, agent_id, circle)
  );
  INSERT INTO lent_circles SELECT computer_id, agent_id, 'own', folder FROM lent_folders;
  DROP TABLE lent_folders;
  ALTER TABLE lent_sessions ADD COLUMN circle TEXT NOT NULL DEFAULT 'own';
  CREATE TABLE lent_yeses (
    id TEXT PRIMARY KEY, computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent_id TEXT NOT NULL, agent TEXT NOT NULL, circle TEXT NOT NULL, title TEXT NOT NULL,
    wish TEXT NOT NULL, created_at INTEGER NOT NULL, UNIQUE (computer_id, agent_id, circle, wish)
  );
  DROP TABLE lent_grants;
  `,
  `
  -- Who left a workspace or a group, or was removed from it: only newer invitations let them
  -- in again.
  CREATE TABLE departures (
    place_id TEXT NOT NULL, account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    left_at INTEGER NOT NULL, PRIMARY KEY (place_id, account_id)
  );
  -- By whose invitation the account was made.
  ALTER TABLE accounts ADD COLUMN invited_by TEXT;
  UPDATE accounts SET invited_by = (
    SELECT i.created_by FROM invite_joins j JOIN invites i ON i.id = j.invite_id
    WHERE j.account_id = accounts.id AND j.joined_at < accounts.created_at + 60000
    ORDER BY j.joined_at LIMIT 1);
  -- At a service, people who were only invited could make workspaces, too. These stay without
  -- its models, and without invitations.
  ALTER TABLE workspaces ADD COLUMN is_outside INTEGER NOT NULL DEFAULT 0;
  UPDATE workspaces SET is_outside = 1
    WHERE EXISTS (SELECT 1 FROM sign_ins WHERE secret IS NOT NULL)
      AND rowid > (SELECT min(rowid) FROM workspaces)
      AND EXISTS (SELECT 1 FROM members m JOIN accounts a ON a.id = m.account_id
        WHERE m.workspace_id = workspaces.id AND m.created_at = workspaces.created_at
          AND a.invited_by IS NOT NULL);
  UPDATE invites SET revoked_at = created_at WHERE revoked_at IS NULL
    AND workspace_id IN (SELECT id FROM workspaces WHERE is_outside = 1);
  `,
  `
  -- What agents did on a lent computer after its owner's yes, and for whom.
  CREATE TABLE lent_deeds (
    id INTEGER PRIMARY KEY, computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    agent TEXT NOT NULL, tool TEXT NOT NULL, what TEXT NOT NULL, asked_by TEXT NOT NULL,
    asked_in TEXT NOT NULL, created_at INTEGER NOT NULL
  );
  CREATE INDEX deeds_of_computer ON lent_deeds (computer_id);
  `,
  `
  -- What agents learned of somebody in a conversation between the two, for that person alone.
  -- From before, it is known who told them which line.
  CREATE TABLE person_notes (
    agent_id TEXT NOT NULL REFERENCES agents ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    path TEXT NOT NULL, content TEXT NOT NULL, PRIMARY KEY (agent_id, account_id, path)
  );
  INSERT INTO person_notes
    SELECT l.agent_id, l.taught_by, f.path, group_concat(l.text, char(10)) FROM learnings l
    JOIN agent_files f ON f.agent_id = l.agent_id AND f.path = 'USER.md'
      AND instr(f.content, l.text) > 0
    JOIN accounts a ON a.id = l.taught_by GROUP BY l.agent_id, l.taught_by;
  UPDATE agent_files SET content = (
    WITH RECURSIVE
      told (place, text) AS (SELECT row_number() OVER (ORDER BY length(l.text) DESC), l.text
        FROM learnings l JOIN accounts a ON a.id = l.taught_by
        WHERE l.agent_id = agent_files.agent_id AND l.text <> ''),
      left (place, content) AS (SELECT 0, agent_files.content UNION ALL
        SELECT told.place, replace(left.content, told.text, '') FROM left
        JOIN told ON told.place = left.place + 1)
    SELECT content FROM left ORDER BY place DESC LIMIT 1)
    WHERE path = 'USER.md';
  `,
  `
  -- Each run of a scheduled job is one record, from its time to its end. One that was missed has
  -- a record, too, and scheduled_tasks.missed_at is no longer read.
  ALTER TABLE task_runs ADD COLUMN state TEXT NOT NULL DEFAULT 'done';
  ALTER TABLE task_runs ADD COLUMN due_at INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX runs_of_task ON task_runs (task_id);
  -- Runs had piled up behind the first of their job.
  DELETE FROM turns WHERE note ->> '$.runId' IS NOT NULL AND note ->> '$.runId' NOT IN (
    SELECT min(r.id) FROM task_runs r JOIN turns t ON t.note ->> '$.runId' = r.id GROUP BY r.task_id);
  UPDATE task_runs SET due_at = created_at, state = CASE
    WHEN id IN (SELECT note ->> '$.runId' FROM turns WHERE note ->> '$.runId' IS NOT NULL)
      THEN 'working' WHEN error IS NOT NULL THEN 'failed' ELSE 'done' END;
  INSERT INTO task_runs (task_id, session_id, preview, state, due_at, created_at)
    SELECT id, '', '', 'missed', missed_at, missed_at FROM scheduled_tasks
    WHERE missed_at IS NOT NULL;
  -- Reminders are said as they were written. Models plan in English, under a title of its own.
  ALTER TABLE scheduled_tasks ADD COLUMN is_reminder INTEGER NOT NULL DEFAULT 0;
  UPDATE scheduled_tasks SET is_reminder = 1 WHERE locale <> 'en' OR title = prompt
    OR (title LIKE '%…' AND instr(prompt, rtrim(title, '…')) = 1);
  `,
  `
  -- The message that last told somebody of their reminder: the card below it is about that one.
  ALTER TABLE scheduled_tasks ADD COLUMN told_in TEXT;
  `,
  `
  -- Marks of what the owner of a lent computer wrote there for its agents.
  CREATE TABLE lent_words (
    computer_id TEXT NOT NULL REFERENCES lent_computers ON DELETE CASCADE,
    mark TEXT NOT NULL, PRIMARY KEY (computer_id, mark)
  ) WITHOUT ROWID;
  `,
  `
  -- What a message says is kept beside how it was written: all its words for the search, and a
  -- line for lists. Messages from before get both after the start, the latest first.
  ALTER TABLE messages ADD COLUMN words TEXT;
  ALTER TABLE messages ADD COLUMN line TEXT;
  INSERT OR REPLACE INTO state
    SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  `,
  `
  -- What people have typed into forms and cards of this computer's pages and not saved, by the place
  -- of the form. It goes with what it belongs to, be that the sign-in, an agent or a conversation.
  CREATE TABLE typed_texts (
    account_key TEXT NOT NULL, place TEXT NOT NULL, texts TEXT NOT NULL, typed_at INTEGER NOT NULL,
    PRIMARY KEY (account_key, place)
  );
  CREATE TRIGGER sign_in_ended AFTER DELETE ON sign_ins
    WHEN NOT EXISTS (SELECT 1 FROM sign_ins WHERE account_id = old.account_id) BEGIN
    DELETE FROM typed_texts WHERE account_key = old.account_id;
  END;
  CREATE TRIGGER service_left AFTER DELETE ON service_accounts BEGIN
    DELETE FROM typed_texts WHERE account_key = old.key;
  END;
  CREATE TRIGGER agent_removed AFTER DELETE ON agents BEGIN
    DELETE FROM typed_texts WHERE instr(place, old.id);
  END;
  -- Messages name their cards.
  CREATE TRIGGER conversation_removed BEFORE DELETE ON conversations BEGIN
    DELETE FROM typed_texts WHERE instr(texts, substr(old.id, instr(old.id, ':') + 1))
      OR (place GLOB 'cards/*' AND EXISTS (
        SELECT 1 FROM messages WHERE id = substr(place, 7, 36) AND conversation_id = old.id));
  END;
  `,
  `
  -- Words for other conversations, and forms that only mention a conversation, stay when it goes.
  DROP TRIGGER conversation_removed;
  CREATE TRIGGER conversation_removed BEFORE DELETE ON conversations BEGIN
    DELETE FROM typed_texts WHERE place GLOB 'cards/*' AND (
      instr(texts, substr(old.id, instr(old.id, ':') + 1)) OR EXISTS (
        SELECT 1 FROM messages WHERE id = substr(place, 7, 36) AND conversation_id = old.id));
    UPDATE typed_texts SET texts = (
        SELECT json_group_object(key, value) FROM json_each(texts)
        WHERE NOT instr(key, substr(old.id, instr(old.id, ':') + 1)))
      WHERE place = 'typed ahead' AND json_valid(texts);
  END;
  `,
  `
  -- What was typed ahead is kept piece by piece, each named after its conversation.
  INSERT INTO typed_texts
    SELECT account_key, 'typed ahead/' || typed_at || '/' || key, json_object('words', value), typed_at
    FROM typed_texts, json_each(iif(json_valid(texts), texts, '{}')) WHERE place = 'typed ahead';
  DELETE FROM typed_texts WHERE place = 'typed ahead';
  DROP TRIGGER conversation_removed;
  CREATE TRIGGER conversation_removed BEFORE DELETE ON conversations BEGIN
    DELETE FROM typed_texts WHERE place GLOB 'typed ahead/*'
      AND instr(place, substr(old.id, instr(old.id, ':') + 1));
    DELETE FROM typed_texts WHERE place GLOB 'cards/*' AND (
      instr(texts, substr(old.id, instr(old.id, ':') + 1)) OR EXISTS (
        SELECT 1 FROM messages WHERE id = substr(place, 7, 36) AND conversation_id = old.id));
  END;
  `,
  `
  -- These stayed when somebody left who shared a conversation with others.
  DELETE FROM tool_uses WHERE asker_id IN (SELECT id FROM accounts WHERE gone_at IS NOT NULL);
  DELETE FROM computer_access
    WHERE account_id IN (SELECT id FROM accounts WHERE gone_at IS NOT NULL);
  `,
  `
  -- The numbers of items are found in older messages as well.
  INSERT OR REPLACE INTO state
    SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  `,
  `
  -- Words for somebody of a workspace, and for what is to begin there, are no other workspace's.
  UPDATE typed_texts SET place = place || '/' || coalesce(
      (SELECT value FROM state WHERE key = 'active_workspace:' || account_key),
      (SELECT iif(json_valid(shell), shell ->> '$.active_workspace_id', NULL)
        FROM service_accounts WHERE key = account_key), '')
    WHERE place IN ('quick-ask', 'new-agent', 'new-group');
  CREATE TRIGGER workspace_removed AFTER DELETE ON workspaces BEGIN
    DELETE FROM typed_texts WHERE instr(place, old.id);
  END;
  `,
  `
  -- People's own pictures went with the workspace in which they had chosen them.
  UPDATE files SET workspace_id = NULL
    WHERE conversation_id IS NULL AND workspace_id IS NOT NULL AND EXISTS (
      SELECT 1 FROM accounts WHERE id = files.account_id AND instr(avatar_url, files.key));
  `,
  `
  -- Files for the composer until their service can be reached.
  CREATE TABLE waiting_files (
    position INTEGER PRIMARY KEY AUTOINCREMENT, local_id TEXT NOT NULL UNIQUE,
    account_key TEXT NOT NULL REFERENCES service_accounts ON DELETE CASCADE,
    stream_id TEXT NOT NULL, name TEXT NOT NULL, mime_type TEXT NOT NULL,
    size_bytes INTEGER NOT NULL, status TEXT NOT NULL DEFAULT 'uploading', request TEXT NOT NULL
  );
  `,
  `
  -- Who wrote a draft, by their sign-in: only words of several computers are ever joined.
  ALTER TABLE drafts ADD COLUMN writer TEXT;
  `,
  `
  -- A file waits here until its service has all of it. From the moment when the service knows of
  -- it, the service alone says whether it is still wanted.
  ALTER TABLE waiting_files ADD COLUMN service_name TEXT;
  `,
  `
  -- Whoever comes back has the limit that was set for them.
  ALTER TABLE departures ADD COLUMN credit_limit INTEGER;
  `,
  `
  -- Which of a draft's texts each computer is known to have had, by marks of them.
  ALTER TABLE drafts ADD COLUMN seen TEXT NOT NULL DEFAULT '{}';
  `,
  `
  -- The computer, by its sign-in, where a message waits that takes the file along.
  ALTER TABLE staged_files ADD COLUMN reserved_by TEXT;
  `,
  `
  -- Whom alone a line was learned for. From before, those are that stand in no file for all.
  ALTER TABLE learnings ADD COLUMN reader_id TEXT REFERENCES accounts ON DELETE CASCADE;
  DELETE FROM learnings WHERE taught_by NOT IN (SELECT id FROM accounts WHERE gone_at IS NULL)
    AND NOT EXISTS (SELECT 1 FROM agent_files f
      WHERE f.agent_id = learnings.agent_id AND instr(f.content, learnings.text) > 0);
  UPDATE learnings SET reader_id = taught_by WHERE NOT EXISTS (SELECT 1 FROM agent_files f
    WHERE f.agent_id = learnings.agent_id AND instr(f.content, learnings.text) > 0);
  `,
  `
  -- Any record was kept as a picture, and pages failed over those that are none.
  UPDATE agents SET avatar = NULL WHERE coalesce(avatar ->> '$.kind', '') NOT IN ('image', 'emoji', 'shape')
    OR json_type(avatar, '$.value') IS NOT 'text' OR json_type(avatar, '$.color') NOT IN ('text', 'null');
  UPDATE groups SET avatar = NULL WHERE coalesce(avatar ->> '$.kind', '') NOT IN ('image', 'emoji', 'shape')
    OR json_type(avatar, '$.value') IS NOT 'text' OR json_type(avatar, '$.color') NOT IN ('text', 'null');
  UPDATE workspaces SET avatar = NULL WHERE coalesce(avatar ->> '$.kind', '') NOT IN ('image', 'emoji', 'shape')
    OR json_type(avatar, '$.value') IS NOT 'text' OR json_type(avatar, '$.color') NOT IN ('text', 'null');
  `,
  `
  -- A draft belongs to the computer where it is written, be that "here" or another one's sign-in.
  -- Whoever goes on from another computer's words names their version: then these are replaced.
  -- What was replaced, sent or deleted stays as "null". Accounts at services have theirs here, too;
  -- what their other computers wrote is from "elsewhere".
  CREATE TABLE own_drafts (
    account_key TEXT NOT NULL, workspace_id TEXT NOT NULL, conversation_id TEXT NOT NULL,
    stream_id TEXT NOT NULL, computer TEXT NOT NULL, version TEXT NOT NULL, draft TEXT NOT NULL,
    saved_at INTEGER NOT NULL, replaces TEXT, is_told INTEGER NOT NULL DEFAULT 1,
    PRIMARY KEY (account_key, stream_id, computer)
  );
  INSERT INTO own_drafts
    SELECT d.account_id, c.workspace_id, c.id, d.stream_id, 'earlier', 'earlier', d.draft, 0, NULL, 1
    FROM drafts d JOIN conversations c ON c.id = d.conversation_id WHERE json_valid(d.draft);
  INSERT INTO own_drafts
    SELECT account_key, texts ->> '$.args.workspaceId', substr(place, 7), substr(place, 7), 'here',
      lower(hex(randomblob(16))),
      iif(coalesce(texts ->> '$.args.text', '') = '' AND texts ->> '$.args.quote' IS NULL, 'null',
        json_object('text', texts ->> '$.args.text',
          'entities', json(coalesce(texts -> '$.args.entities', '[]')),
          'quote', texts ->> '$.args.quote',
          'reply_to', json(coalesce(texts -> '$.args.replyTo', 'null')))),
      typed_at, 'earlier', 0
    FROM typed_texts WHERE place GLOB 'draft/*' AND json_valid(texts)
      AND texts ->> '$.args.workspaceId' IS NOT NULL;
  DELETE FROM typed_texts WHERE place GLOB 'draft/*';
  DROP TABLE drafts;
  ALTER TABLE own_drafts RENAME TO drafts;
  -- Files beside a draft are copied into the folder of files when they are chosen, and lie there
  -- until their message has gone. Those of messages that wait name these.
  CREATE TABLE own_files (
    position INTEGER PRIMARY KEY AUTOINCREMENT, key TEXT NOT NULL UNIQUE,
    account_key TEXT NOT NULL, workspace_id TEXT NOT NULL, conversation_id TEXT NOT NULL,
    stream_id TEXT NOT NULL, name TEXT NOT NULL, mime_type TEXT NOT NULL, size INTEGER NOT NULL,
    status TEXT NOT NULL, source_path TEXT, message_id TEXT
  );
  INSERT INTO own_files
    SELECT s.position, coalesce(s.file_key, s.local_id), s.account_id, c.workspace_id, c.id,
      s.stream_id, s.name, s.mime_type, s.size, iif(s.file_key IS NULL, 'failed', 'ready'),
      s.source_path, NULL
    FROM staged_files s JOIN conversations c ON c.id = s.conversation_id
    WHERE s.file_key IS NOT NULL OR s.source_path IS NOT NULL;
  INSERT OR IGNORE INTO own_files
    SELECT NULL, f.key, o.account_id, c.workspace_id, c.id, o.stream_id, f.name, f.mime_type,
      f.size, 'ready', NULL, o.local_id
    FROM outbox o JOIN conversations c ON c.id = o.conversation_id
      JOIN json_each(iif(json_valid(o.request), o.request, '{}'), '$.fileKeys') k
      JOIN files f ON f.key = k.value;
  DROP TABLE staged_files;
  DELETE FROM files WHERE key IN (SELECT key FROM own_files);
  DELETE FROM discarded_files WHERE key IN (SELECT key FROM own_files);
  ALTER TABLE own_files RENAME TO staged_files;
  CREATE INDEX staged_files_of_message ON staged_files (message_id);
  CREATE TRIGGER staged_file_removed AFTER DELETE ON staged_files
    WHEN NOT EXISTS (SELECT 1 FROM files WHERE key = old.key) BEGIN
    INSERT OR IGNORE INTO discarded_files VALUES (old.key);
  END;

  CREATE TRIGGER writing_has_no_conversation BEFORE DELETE ON conversations BEGIN
    DELETE FROM drafts WHERE conversation_id = old.id;
    DELETE FROM staged_files WHERE conversation_id = old.id;
  END;
  CREATE TRIGGER writing_has_no_account AFTER DELETE ON accounts BEGIN
    DELETE FROM drafts WHERE account_key = old.id;
    DELETE FROM staged_files WHERE account_key = old.id;
  END;
  CREATE TRIGGER writing_has_no_service AFTER DELETE ON service_accounts BEGIN
    DELETE FROM drafts WHERE account_key = old.key;
    DELETE FROM staged_files WHERE account_key = old.key;
  END;
  -- Messages that waited for their files in a page are what was typed ahead.
  UPDATE typed_texts SET place = 'typed ahead/' || substr(place, 9),
      texts = json_object('words', coalesce(texts ->> '$.content.text', ''))
    WHERE place GLOB 'leaving/*' AND json_valid(texts);
  `,
  `
  -- What was typed ahead is a draft of its own: each comes up once the one before it is sent.
  INSERT INTO drafts
    SELECT account_key, substr(named, instr(named, '/') + 1, instr(named, ' ') - instr(named, '/') - 1),
      iif(stream_id GLOB 'thread:*',
        'group:' || substr(stream_id, 8, instr(substr(stream_id, 8), ':') - 1), stream_id),
      stream_id, place, lower(hex(randomblob(16))),
      json_object('text', words, 'entities', json('[]'), 'quote', NULL, 'reply_to', NULL),
      -typed_at, NULL, 1
    FROM (
      SELECT *, substr(place, 13) AS named, substr(place, 13 + instr(substr(place, 13), ' ')) AS stream_id,
        texts ->> '$.words' AS words
      FROM typed_texts WHERE place GLOB 'typed ahead/*/* *:*' AND json_valid(texts)
    ) WHERE words <> '';
  DELETE FROM typed_texts WHERE place GLOB 'typed ahead/*';
  `,
  `
  -- Whoever taught an agent something for everybody. Null is what it came with.
  ALTER TABLE agent_files ADD COLUMN written_by TEXT;
  UPDATE agent_files SET written_by = (
    SELECT l.taught_by FROM learnings l
    WHERE l.agent_id = agent_files.agent_id AND l.reader_id IS NULL
      AND instr(agent_files.content, l.text) > 0 ORDER BY l.created_at DESC LIMIT 1);
  `,
  `
  -- What an agent did for somebody lately is found without a look at what others had done.
  CREATE INDEX tool_uses_of_asker ON tool_uses (asker_id, seq);
  `,
  `
  -- Nothing has read these since runs have records, and files wait beside their message.
  ALTER TABLE scheduled_tasks DROP COLUMN missed_at;
  ALTER TABLE waiting_files DROP COLUMN service_name;
  `,
  `
  -- The title of an example holds until its person writes there, which names it.
  ALTER TABLE conversations ADD COLUMN is_example INTEGER NOT NULL DEFAULT 0;
  -- Examples begin before their workspace, or with it. Work of one's own may stand in them already.
  UPDATE conversations SET is_example = 1 WHERE kind = 'session' AND (
    SELECT created_at FROM messages WHERE conversation_id = conversations.id
    ORDER BY thread_root_id, seq LIMIT 1
  ) <= (SELECT created_at FROM workspaces WHERE id = workspace_id);
  UPDATE conversations SET is_example = 0,
    title = iif(length(own.words) > 60, substr(own.words, 1, 59) || '…', own.words)
  FROM (
    SELECT m.conversation_id, min(m.seq), trim(replace(m.plain_text, char(10), ' ')) AS words
    FROM messages m JOIN conversations c ON c.id = m.conversation_id
      JOIN workspaces w ON w.id = c.workspace_id
    WHERE c.is_example AND m.author_kind = 'user' AND m.created_at > w.created_at
      AND m.plain_text NOT GLOB '[[]ui-submit*' AND trim(m.plain_text) <> ''
    GROUP BY m.conversation_id
  ) own WHERE own.conversation_id = conversations.id;
  `,
  `
  -- A question whose time is over is told as unanswered. Nobody is told of those from before.
  UPDATE approvals SET status = 'expired'
    WHERE status = 'pending' AND created_at <= (unixepoch() - 7 * 86400) * 1000;
  `,
  `
  -- Whoever signed out of a service and kept the way back finds all as it was.
  ALTER TABLE service_accounts ADD COLUMN left_at INTEGER;
  `,
  `
  -- Of somebody's computers, the one where they did something last.
  ALTER TABLE accounts ADD COLUMN last_sign_in TEXT;
  -- Sign-ins that their person ended. All others that nobody knows have only run out.
  CREATE TABLE ended_sign_ins (handle TEXT PRIMARY KEY, secret TEXT NOT NULL UNIQUE);
  `,
  `
  -- Who changed what an agent is told has a say in what it does with accounts of others.
  ALTER TABLE agents ADD COLUMN told_by TEXT NOT NULL DEFAULT '[]';
  `,
  `
  -- What was done for one question is known to all who work on it.
  ALTER TABLE approvals ADD COLUMN question TEXT NOT NULL DEFAULT '';
  ALTER TABLE approvals ADD COLUMN print TEXT NOT NULL DEFAULT '';
  CREATE INDEX deeds ON approvals (question, print) WHERE question <> '';
  `,
  `
  -- A yes ahead is one for the first thing that is done for words of its person, or for whatever comes
  -- up. What has run in a job covers all, so that jobs go on as before. None needs what was allowed in a
  -- group, or for an agent without jobs.
  ALTER TABLE grants ADD COLUMN covers_all INTEGER NOT NULL DEFAULT 0;
  UPDATE grants SET covers_all = 1 WHERE conversation_id IS NULL
    AND (agent_id IS NULL
      OR (account_id, agent_id) IN (SELECT owner_id, agent_id FROM scheduled_tasks))
    AND (account_id, subject, tool) IN (
      SELECT account_id, record ->> '$.wish.accountId', record ->> '$.wish.tool' FROM approvals
      WHERE status NOT IN ('pending', 'rejected', 'expired') AND record ->> '$.runId' IS NOT NULL);

  -- When its person was told of a deed. Answers that were cut off, or have failed, told nobody.
  ALTER TABLE approvals ADD COLUMN told_at INTEGER;
  UPDATE approvals SET told_at = created_at WHERE status NOT IN ('pending', 'running')
    AND conversation_id NOT IN (SELECT conversation_id FROM turns)
    AND conversation_id NOT IN (SELECT c.id FROM conversations c JOIN messages m ON m.seq = c.last_seq
      WHERE instr(m.body, '"turn_error"') OR instr(m.body, '"isCutOff"'));
  DROP INDEX deeds;
  CREATE INDEX deeds ON approvals (question, print);
  CREATE INDEX approvals_of_conversation ON approvals (conversation_id, status);
  CREATE INDEX untold_deeds ON approvals (conversation_id, print) WHERE told_at IS NULL;

  -- Threads in which somebody was spoken to, and that they haven't opened since. A read mark is for
  -- the main talk of a group, which shows no replies.
  CREATE TABLE missed_threads (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, first_seq INTEGER NOT NULL, last_seq INTEGER NOT NULL,
    is_mentioned INTEGER NOT NULL, PRIMARY KEY (account_id, conversation_id, stream_id)
  ) WITHOUT ROWID;
  INSERT INTO missed_threads
    SELECT n.account_id, s.conversation_id,
      replace(s.conversation_id, 'group:', 'thread:') || ':' || s.thread_root_id, min(s.seq), max(s.seq), 1
    FROM mentions n JOIN messages s ON s.seq = n.seq AND s.thread_root_id IS NOT NULL
    JOIN participants p ON p.conversation_id = s.conversation_id AND p.account_id = n.account_id
    LEFT JOIN read_marks r ON r.conversation_id = s.conversation_id AND r.account_id = n.account_id
    WHERE s.seq > coalesce(r.seq, 0) GROUP BY n.account_id, s.thread_root_id;

  -- Whose sign-in it was: an account that was deleted leaves nothing at its person's other computers.
  ALTER TABLE ended_sign_ins ADD COLUMN account_id TEXT;
  `,
  `
  -- How far somebody has read a thread while there was more to read in the main talk of its group.
  CREATE TABLE read_threads (
    account_id TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    conversation_id TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    stream_id TEXT NOT NULL, seq INTEGER NOT NULL,
    PRIMARY KEY (account_id, conversation_id, stream_id)
  ) WITHOUT ROWID;
  `,
  `
  -- A yes to a tool that only looks goes for whatever comes up. By its print, it is no other tool that
  -- had the same name.
  UPDATE grants SET covers_all = 1 WHERE (account_id, subject, tool, print) IN (
    SELECT account_id, record ->> '$.wish.accountId', record ->> '$.wish.tool', record ->> '$.wish.print'
    FROM approvals WHERE kind = 'connector' AND record ->> '$.wish.isReading');
  `,
];

/**
 * What each page has said last of a draft: two of them may write in one message box. No page outlives
 * the run that it knows.
 */
export const ofThisRun = `
  PRAGMA temp_store = MEMORY;
  CREATE TEMP TABLE said_drafts (
    account_key TEXT NOT NULL, stream_id TEXT NOT NULL, page TEXT NOT NULL, version TEXT NOT NULL,
    draft TEXT NOT NULL, PRIMARY KEY (account_key, stream_id, page)
  );
`;
