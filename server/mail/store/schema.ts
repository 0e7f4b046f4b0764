/** Of mail.db; see `takeOver`. Add at the end, and never change one. Times are milliseconds. */
export const SCHEMA_STEPS = [
  `
CREATE TABLE mailboxes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  address TEXT NOT NULL COLLATE NOCASE,
  name TEXT NOT NULL,
  color TEXT NOT NULL,
  provider TEXT NOT NULL,
  servers TEXT NOT NULL,
  auth_method TEXT NOT NULL,
  secret TEXT NOT NULL,
  server_saves_sent INTEGER NOT NULL,
  state TEXT NOT NULL,
  sync_error TEXT,
  synced_at INTEGER,
  connected_at INTEGER NOT NULL,
  UNIQUE (owner, address)
);

CREATE TABLE folders (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mailbox INTEGER NOT NULL REFERENCES mailboxes ON DELETE CASCADE,
  path TEXT NOT NULL,
  name TEXT NOT NULL,
  role TEXT,
  on_server INTEGER NOT NULL,
  keeps_keywords INTEGER NOT NULL DEFAULT 1,
  uid_validity TEXT,
  modseq TEXT,
  -- The UIDs up to this one are the first fill's; null until the folder has been opened.
  fill_uid INTEGER,
  filled INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX folders_of_mailbox ON folders (mailbox);

CREATE TABLE threads (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mailbox INTEGER NOT NULL REFERENCES mailboxes ON DELETE CASCADE,
  wake_at INTEGER,
  summary TEXT,
  -- From here on written by relist alone. Label ids stand between blanks: " INBOX UNREAD label-4 ".
  tags TEXT NOT NULL DEFAULT '',
  latest INTEGER,
  total INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX threads_of_mailbox ON threads (mailbox);
CREATE INDEX threads_asleep ON threads (wake_at) WHERE wake_at IS NOT NULL;

CREATE TABLE thread_keys (
  mailbox INTEGER NOT NULL,
  key TEXT NOT NULL,
  thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
  PRIMARY KEY (mailbox, key)
) WITHOUT ROWID;
CREATE INDEX keys_of_thread ON thread_keys (thread);

CREATE TABLE messages (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  mailbox INTEGER NOT NULL,
  thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
  fingerprint TEXT NOT NULL,
  time INTEGER NOT NULL,
  -- These five are written by relist alone. A message that is shown nowhere has no place.
  place TEXT,
  unread INTEGER NOT NULL DEFAULT 0,
  starred INTEGER NOT NULL DEFAULT 0,
  important INTEGER NOT NULL DEFAULT 0,
  gone_at INTEGER,
  own INTEGER NOT NULL,
  draft INTEGER NOT NULL,
  has_attachments INTEGER NOT NULL,
  category TEXT NOT NULL,
  sender_name TEXT NOT NULL,
  sender_address TEXT NOT NULL,
  subject TEXT NOT NULL,
  snippet TEXT NOT NULL,
  ai_summary TEXT,
  ai_category TEXT,
  ai_priority INTEGER,
  headers TEXT NOT NULL,
  reply_draft TEXT,
  form TEXT
);
CREATE INDEX messages_of_thread ON messages (thread);
CREATE INDEX messages_by_fingerprint ON messages (mailbox, fingerprint);
CREATE INDEX messages_of_owner ON messages (owner, place, time);
CREATE INDEX messages_of_mailbox ON messages (mailbox, place, time);
CREATE INDEX messages_unread ON messages (mailbox, place, time) WHERE unread = 1;
CREATE INDEX messages_starred ON messages (owner, time) WHERE starred = 1;
CREATE INDEX messages_gone ON messages (gone_at) WHERE gone_at IS NOT NULL;

CREATE TABLE copies (
  id INTEGER PRIMARY KEY,
  message INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
  -- Its own, since a draft's changes with every save while the older copy is still on the server.
  fingerprint TEXT NOT NULL,
  -- As shown. Without a folder it waits to be erased.
  folder INTEGER,
  flags INTEGER NOT NULL,
  -- As last seen on the server. Without a UID the next pull looks for it by its fingerprint.
  server_folder INTEGER NOT NULL,
  uid INTEGER,
  server_flags INTEGER NOT NULL,
  to_append INTEGER NOT NULL DEFAULT 0,
  -- Where a move was sent to whose answer has not come.
  moving_to INTEGER,
  due INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX copies_of_message ON copies (message);
CREATE INDEX copies_on_server ON copies (server_folder, uid);
CREATE INDEX copies_sought ON copies (fingerprint) WHERE uid IS NULL OR moving_to IS NOT NULL;
CREATE INDEX copies_waiting ON copies (due)
  WHERE folder IS NOT server_folder OR flags != server_flags OR to_append = 1 OR moving_to IS NOT NULL;

CREATE TABLE texts (message INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE, text TEXT NOT NULL);
CREATE TABLE sources (message INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE, raw BLOB NOT NULL);

CREATE TABLE labels (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  mailbox INTEGER NOT NULL REFERENCES mailboxes ON DELETE CASCADE,
  name TEXT NOT NULL,
  color TEXT
);

CREATE TABLE thread_labels (
  thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
  label INTEGER NOT NULL REFERENCES labels ON DELETE CASCADE,
  PRIMARY KEY (thread, label)
) WITHOUT ROWID;
CREATE INDEX threads_of_label ON thread_labels (label);

CREATE TABLE notes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
  content TEXT NOT NULL,
  color TEXT NOT NULL DEFAULT 'default',
  pinned INTEGER NOT NULL DEFAULT 0,
  position INTEGER NOT NULL DEFAULT 0,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE INDEX notes_of_thread ON notes (thread);

CREATE TABLE listings (
  mailbox INTEGER NOT NULL,
  list TEXT NOT NULL,
  time INTEGER NOT NULL,
  thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
  unread INTEGER NOT NULL,
  PRIMARY KEY (mailbox, list, time, thread)
) WITHOUT ROWID;
CREATE INDEX listings_of_thread ON listings (thread);
CREATE INDEX listings_unread ON listings (mailbox, list) WHERE unread = 1;

-- What the demonstration mailbox keeps in place of a server.
CREATE TABLE demo_folders (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  address TEXT NOT NULL,
  path TEXT NOT NULL,
  role TEXT,
  last_uid INTEGER NOT NULL DEFAULT 0,
  modseq INTEGER NOT NULL DEFAULT 1,
  UNIQUE (owner, address, path)
);
CREATE TABLE demo_mails (
  folder INTEGER NOT NULL REFERENCES demo_folders ON DELETE CASCADE,
  uid INTEGER NOT NULL,
  flags INTEGER NOT NULL,
  modseq INTEGER NOT NULL,
  time INTEGER NOT NULL,
  raw BLOB NOT NULL,
  PRIMARY KEY (folder, uid)
);
CREATE INDEX demo_mails_changed ON demo_mails (folder, modseq);
`,
  `
-- See text-marks.ts.
CREATE TABLE text_marks (run INTEGER PRIMARY KEY, marks BLOB NOT NULL);
CREATE TRIGGER text_changed AFTER UPDATE ON texts BEGIN
  DELETE FROM text_marks WHERE run = old.message >> 7;
END;
CREATE TRIGGER text_removed AFTER DELETE ON texts BEGIN
  DELETE FROM text_marks WHERE run = old.message >> 7;
END;

-- New mail that the assistant has not done with yet.
CREATE TABLE arrivals (message INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE);
`,
  `
-- New threads are numbered far above messages: the list of drafts names those where other lists name threads.
INSERT INTO sqlite_sequence SELECT 'threads', 0 WHERE 'threads' NOT IN (SELECT name FROM sqlite_sequence);
UPDATE sqlite_sequence SET seq = max(seq, 1000000000) WHERE name = 'threads';

-- The end of a draft's source: its files, which most saves leave as they are.
CREATE TABLE draft_files (message INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE, raw BLOB NOT NULL);
`,
  `
UPDATE sources SET raw = CAST(raw || (SELECT raw FROM draft_files WHERE message = sources.message) AS BLOB)
  WHERE message IN (SELECT message FROM draft_files);
DROP TABLE draft_files;

-- Bodies of parts that lie on disk: see createMailFiles.ts.
CREATE TABLE files (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  owner INTEGER NOT NULL,
  key TEXT NOT NULL,
  stored TEXT NOT NULL,
  length INTEGER NOT NULL,
  -- When a mail last took it, or let go of it.
  used_at INTEGER NOT NULL,
  UNIQUE (owner, key)
);
-- Where a source lacks one, counted from its end.
CREATE TABLE source_files (
  message INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
  followed_by INTEGER NOT NULL,
  file INTEGER NOT NULL REFERENCES files
);
CREATE INDEX files_of_source ON source_files (message);
CREATE INDEX sources_of_file ON source_files (file);

-- The whole of a large mail, of which the row has the beginning.
ALTER TABLE demo_mails ADD COLUMN file INTEGER REFERENCES files;
CREATE INDEX demo_files ON demo_mails (file) WHERE file IS NOT NULL;
`,
  `
-- Mails that were read wrongly. The next whole round fetches them once more: see readAgain.
CREATE TABLE rereads (copy INTEGER PRIMARY KEY REFERENCES copies ON DELETE CASCADE);
INSERT INTO rereads
  SELECT copies.id FROM messages JOIN texts ON texts.message = messages.id JOIN copies ON copies.message = messages.id
  WHERE draft = 0 AND uid IS NOT NULL AND moving_to IS NULL AND (
    -- Without an id, several were taken for one.
    headers ->> 'messageId' IS NULL
    -- Their text was taken for a file.
    OR (snippet = '' AND has_attachments = 1)
    -- Where two words of Japanese met, their escapes were left out.
    OR text GLOB '*(b $b*'
    -- Accents of Latin words were read as Chinese, in a text that has none of its commonest signs.
    OR (text NOT GLOB '*[的是不了，。、]*' AND text GLOB '*[a-z][一-龥][a-z]*'));
`,
  `
-- What the server itself said to the failure in sync_error.
ALTER TABLE mailboxes ADD COLUMN server_words TEXT NOT NULL DEFAULT '';
`,
  `
-- Fingerprints held what a parser had made of a mail. These are those of fingerprintOf.
CREATE TEMP TABLE renamed (id INTEGER PRIMARY KEY, former TEXT, fingerprint TEXT);
INSERT INTO renamed
  SELECT id, fingerprint, coalesce(headers ->> 'date', 0) || ' ' || trim(headers ->> 'messageId', '<>') || ' ' ||
    sender_address || ' ' || replace(substr(list, max(1, instr(list, '<'))), ' ', '')
  FROM (SELECT *, coalesce(headers ->> '$.list.id', headers ->> '$.list.post', '') AS list FROM messages)
  WHERE headers ->> 'messageId' IS NOT NULL;
UPDATE copies SET fingerprint = renamed.fingerprint FROM renamed WHERE renamed.id = message AND copies.fingerprint = former;
UPDATE messages SET fingerprint = renamed.fingerprint FROM renamed WHERE renamed.id = messages.id;
DROP TABLE renamed;

-- More that was read wrongly.
INSERT OR IGNORE INTO rereads
  SELECT copies.id
  FROM (SELECT id, subject || ' ' || sender_name || ' ' || snippet AS shown FROM messages WHERE draft = 0) AS mail
    JOIN copies ON message = mail.id
  WHERE uid IS NOT NULL AND moving_to IS NULL AND (
    -- GBK and UTF-8 were taken for a Western charset.
    shown GLOB '*[¡-ÿ][¡-ÿ][¡-ÿ][¡-ÿ]*'
    OR shown GLOB '*[ä-é][¡-¿]*[ä-é][¡-¿]*'
    -- For a zero byte at its end, GBK was taken for UTF-16, and looks Korean without the commonest signs of that.
    OR (shown GLOB '*[가-힣]*' AND NOT (shown GLOB '*이*' AND shown GLOB '*다*'))
    -- One may have come directly and the other from a mailing list: these are two mails now.
    OR mail.id IN (
      SELECT message FROM copies JOIN folders ON folders.id = server_folder
      WHERE role IS NULL OR role = 'inbox' GROUP BY message HAVING count(*) > 1));
`,
  `
-- Until this moment, different mails with the same id and date were taken for one: see storeMails.
CREATE TABLE IF NOT EXISTS told_apart (since INTEGER NOT NULL);
INSERT INTO told_apart SELECT (unixepoch() + 1) * 1000 WHERE EXISTS (SELECT 1 FROM messages);

INSERT OR IGNORE INTO rereads
  SELECT copies.id FROM messages JOIN copies ON message = messages.id
  WHERE own = 0 AND draft = 0 AND uid IS NOT NULL AND moving_to IS NULL AND (
    -- For a dot in the name of its charset, a text was taken for a file.
    (snippet = '' AND has_attachments = 1
      AND EXISTS (SELECT 1 FROM texts WHERE texts.message = messages.id AND instr(text, '未命名附件')))
    -- GBK was taken for UTF-8: see OBSOLETE in repairSource.ts.
    OR subject GLOB '*[\u0363-\u0373]*'
    -- They may be different ones, which only a source tells. Below "[Gmail]" lies a further copy of every mail.
    OR messages.id IN (
      SELECT message FROM copies JOIN folders ON folders.id = server_folder WHERE message IN (SELECT message FROM sources)
      GROUP BY message, iif(path GLOB '[[]G*', server_folder, 0) HAVING count(uid) > 1));
`,
  `
-- Of a mailbox whose sign-in was refused: how often that was tried again, and when last.
CREATE TABLE IF NOT EXISTS refused_sign_ins (
  mailbox INTEGER PRIMARY KEY REFERENCES mailboxes ON DELETE CASCADE,
  tries INTEGER NOT NULL,
  tried_at INTEGER NOT NULL
);
INSERT OR IGNORE INTO refused_sign_ins SELECT id, 0, unixepoch() * 1000 FROM mailboxes WHERE state = 'disconnected';
`,
  `
-- Those that were signed out for longer stay so: coming back by themselves, they would answer mails that are weeks old.
DELETE FROM refused_sign_ins WHERE mailbox IN (
  SELECT id FROM mailboxes WHERE coalesce(synced_at, connected_at) < (unixepoch() - 86400) * 1000);
`,
  `
-- Until now none that signs in by a token was tried again. Those that are signed out stay so, for the same reason.
DELETE FROM refused_sign_ins WHERE mailbox IN (SELECT id FROM mailboxes WHERE auth_method = 'xoauth2');
`,
];
