import type { Backend } from "../../core/backend";
import { defineTable } from "../../core/tables";
import { MailFailure } from "./mail-server";

/** Asked anew for every connection, since an access token runs out. One that a server has refused is not given again. */
export type SignIn = (
  refusedToken?: string,
) => Promise<{ password: string; accessToken?: undefined } | { accessToken: string; password?: undefined }>;

/** How the refresh token of a provider's mailbox becomes an access token for XOAUTH2. */
export const ACCESS_TOKENS = defineTable<{
  provider: string;
  /** Throws the `MailFailure` "withdrawn" for a grant that was. A new refresh token replaces the stored one. */
  accessToken(
    backend: Backend,
    refreshToken: string,
    refusedToken?: string,
  ): Promise<{ accessToken: string; refreshToken?: string }>;
}>();

export const TOKEN_REFUSED = "邮箱拒绝了登录，请检查邮箱地址，或重新授权";

/** A busy server refuses good tokens, and one may have ended early: the next one tells. A password is tried once. */
export async function withNextToken<Result>(
  signIn: SignIn,
  connect: (signIn: SignIn) => Promise<Result>,
): Promise<Result> {
  let offered: string | undefined;
  const isTokenRefused = (error: unknown): error is MailFailure =>
    offered !== undefined && error instanceof MailFailure && error.kind === "password";
  try {
    return await connect(async () => {
      const secret = await signIn();
      offered = secret.accessToken;
      return secret;
    });
  } catch (error) {
    if (!isTokenRefused(error)) throw error;
  }
  return connect(() => signIn(offered)).catch((error) => {
    throw isTokenRefused(error) ? error.retold(TOKEN_REFUSED) : error;
  });
}
