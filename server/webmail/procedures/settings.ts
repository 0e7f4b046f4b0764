import { userSettingsSchema } from "common/webmail-schemas";
import { defaultMailCategories, type UserSettings } from "common/webmail-settings";
import { z } from "zod";
import { checkInput } from "../../core/http";
import { DONE, procedure, router } from "../rpc";

/** Checked as part of the whole record, since the schema would fill what was not sent with its defaults. */
const someFields = z.looseObject({}) as z.ZodType<Partial<UserSettings>, Partial<UserSettings>>;

export const settingProcedures = router({
  get: procedure.query(({ ctx }) => ({ settings: ctx.preferences.settings() })),

  save: procedure.input(someFields).mutation(({ ctx: { preferences }, input }) => {
    preferences.saveSettings(checkInput(userSettingsSchema, { ...preferences.settings(), ...input }));
    return DONE;
  }),
});

export const categoryProcedures = router({ defaults: procedure.query(() => defaultMailCategories) });
