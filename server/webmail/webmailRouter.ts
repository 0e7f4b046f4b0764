/*
 * Joins the procedure groups of the webmail into one router and exports its type for typed
 * callers.
 */
import { aiProcedures, brainProcedures } from "./procedures/ai";
import { connectionProcedures } from "./procedures/connections";
import { draftProcedures } from "./procedures/drafts";
import { labelProcedures } from "./procedures/labels";
import { logoProcedures } from "./procedures/logos";
import { mailProcedures } from "./procedures/mail";
import { noteProcedures } from "./procedures/notes";
import { categoryProcedures, settingProcedures } from "./procedures/settings";
import { templateProcedures } from "./procedures/templates";
import { router } from "./rpc";

/**
 * A key is the first part of the name that callers use, so renaming one breaks them. It need not
 * match the module: the logos answer under `bimi`.
 */
export const webmailRouter = router({
  ai: aiProcedures,
  bimi: logoProcedures,
  brain: brainProcedures,
  categories: categoryProcedures,
  connections: connectionProcedures,
  drafts: draftProcedures,
  labels: labelProcedures,
  mail: mailProcedures,
  notes: noteProcedures,
  settings: settingProcedures,
  templates: templateProcedures,
});

/**
 * Only a type, so importing it pulls no server code along.
 */
export type WebmailRouter = typeof webmailRouter;
