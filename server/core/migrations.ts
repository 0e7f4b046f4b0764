/** Makes a kind bulky: the field of its body that named the parent becomes the column. */
const moveUnderParent = (kind: string, field: string) => `
  UPDATE records
  SET parent = placed.parent, sequence = placed.sequence, body = json_remove(body, '$.${field}')
  FROM (
    SELECT id, body ->> '${field}' AS parent,
      row_number() OVER (PARTITION BY body ->> '${field}' ORDER BY id) AS sequence
    FROM records WHERE kind = '${kind}'
  ) AS placed
  WHERE records.id = placed.id;`;

/** Of records.db; see `takeOver`. Add at the end, and never change one. */
export const MIGRATIONS = [
  // 1: folders from before the numbering have this already.
  `CREATE TABLE IF NOT EXISTS records (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     kind TEXT NOT NULL,
     owner INTEGER NOT NULL,
     revision INTEGER NOT NULL,
     body TEXT NOT NULL
   );
   CREATE INDEX IF NOT EXISTS records_by_kind ON records (kind, owner);`,

  // 2: bulky kinds.
  `ALTER TABLE records ADD COLUMN parent INTEGER;
   ALTER TABLE records ADD COLUMN sequence INTEGER;
   CREATE UNIQUE INDEX records_by_parent ON records (kind, owner, parent, sequence) WHERE parent IS NOT NULL;
   ${moveUnderParent("quick_note_version", "note_id")}
   ${moveUnderParent("todo_activity", "todo_id")}`,

  // 3: one kind for the keys of repeated writes.
  `UPDATE records
   SET kind = 'idempotency_key',
     body = json_object('scope', 'todo', 'key', body ->> 'key', 'record_id', body ->> 'todo_id')
   WHERE kind = 'todo-creation';
   INSERT INTO records (kind, owner, revision, body)
   SELECT 'idempotency_key', owner, 1,
     json_object('scope', 'quick_note', 'key', body ->> 'creation_key', 'record_id', id)
   FROM records WHERE kind = 'quick_note' AND body ->> 'creation_key' <> '';
   UPDATE records SET body = json_remove(body, '$.creation_key')
   WHERE kind = 'quick_note' AND body ->> 'creation_key' IS NOT NULL;`,

  // 4: the index of the bulky kinds that can be searched.
  `CREATE VIRTUAL TABLE record_texts USING fts5 (tokens, content = '', contentless_delete = 1, tokenize = 'ascii');
   CREATE TRIGGER forget_record_text AFTER DELETE ON records WHEN old.parent IS NOT NULL
   BEGIN DELETE FROM record_texts WHERE rowid = old.id; END;`,

  // 5: keys of repeated writes end with time.
  `UPDATE records SET body = json_set(body, '$.used_at', unixepoch() * 1000) WHERE kind = 'idempotency_key';`,

  // 6: tells without reading them how long the long records are that are held in memory.
  `CREATE INDEX long_records ON records (octet_length(body)) WHERE parent IS NULL AND octet_length(body) > 200000;`,
];
