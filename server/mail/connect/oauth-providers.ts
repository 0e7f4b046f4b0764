export const OAUTH_PROVIDERS = {
  microsoft: {
    preset: "outlook",
    consentAddress: "https://login.microsoftonline.com/common/oauth2/v2.0/authorize",
    tokenAddress: "https://login.microsoftonline.com/common/oauth2/v2.0/token",
    consentQuery: {
      scope:
        "openid email profile offline_access https://outlook.office.com/IMAP.AccessAsUser.All https://outlook.office.com/SMTP.Send",
    },
  },
  google: {
    preset: "gmail",
    consentAddress: "https://accounts.google.com/o/oauth2/v2/auth",
    tokenAddress: "https://oauth2.googleapis.com/token",
    // Without the last two a second consent brings no refresh token.
    consentQuery: {
      scope: "openid email https://mail.google.com/",
      access_type: "offline",
      prompt: "consent",
    },
  },
};

export type OAuthProvider = keyof typeof OAUTH_PROVIDERS;

export const OAUTH_PROVIDER_NAMES = Object.keys(OAUTH_PROVIDERS) as OAuthProvider[];

/** What whoever runs the server has registered with the provider; undefined until all of it is set. */
export function oauthClient(provider: OAuthProvider) {
  const prefix = `MAIL_${provider.toUpperCase()}_CLIENT`;
  const { PUBLIC_URL: origin, [`${prefix}_ID`]: id, [`${prefix}_SECRET`]: secret } = process.env;
  if (!origin || !id || !secret) return undefined;
  return {
    id,
    secret,
    returnAddress: `${origin.replace(/\/+$/, "")}/ferrow/api/imap-oauth/${provider}/callback`,
  };
}
