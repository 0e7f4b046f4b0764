import type Database from "libsql";

/**
 * Deleted rows stay readable in a database's free pages and in its journal until both are written anew, as here.
 * It takes as long as copying the file.
 */
export const compact = (database: Database.Database) =>
  void database.exec("VACUUM; PRAGMA wal_checkpoint(TRUNCATE)");
