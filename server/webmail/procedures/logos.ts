import { z } from "zod";
import { isDemoAddress, isNoReplyAddress } from "../../mail";
import { procedure, router } from "../rpc";

const DEMO_LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" fill="#2563eb"/><path d="M8 11h16v11H8zm0 0 8 6 8-6" fill="none" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/></svg>`;

export const logoProcedures = router({
  /** Only the demonstration domain's own robots have one: a logo that nobody has checked would vouch for forged mail. */
  getByEmail: procedure
    .input(z.object({ email: z.string() }))
    .query(({ input: { email } }): { logo?: { svgContent?: string } } =>
      isDemoAddress(email) && isNoReplyAddress(email) ? { logo: { svgContent: DEMO_LOGO } } : {},
    ),
});
