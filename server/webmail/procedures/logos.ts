/*
 * Looks up the logo for an e-mail address and answers with its SVG text, or with an empty object
 * where there is none.
 */
import { z } from "zod";
import { logoOf } from "../logoOf";
import { procedure, router } from "../rpc";

export const logoProcedures = router({
  getByEmail: procedure
    .input(z.object({ email: z.string() }))
    .query(({ input: { email } }): { logo?: { svgContent?: string } } => {
      const svgContent = logoOf(email);
      return svgContent ? { logo: { svgContent } } : {};
    }),
});
