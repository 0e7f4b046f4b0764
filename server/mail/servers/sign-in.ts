import type { Backend } from "../../core/backend";
import { defineTable } from "../../core/tables";

/** Asked anew for every connection, since an access token runs out. */
export type SignIn = () => Promise<
  { password: string; accessToken?: undefined } | { accessToken: string; password?: undefined }
>;

/** How the refresh token of a provider's mailbox becomes an access token for XOAUTH2. */
export const ACCESS_TOKENS = defineTable<{
  provider: string;
  /** Throws the `MailFailure` "password" for a grant that was withdrawn. A new refresh token replaces the stored one. */
  accessToken(
    backend: Backend,
    refreshToken: string,
  ): Promise<{ accessToken: string; refreshToken?: string }>;
}>();
