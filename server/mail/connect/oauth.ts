import { createHash, randomBytes } from "node:crypto";
import { isRecord, isText, parseJson } from "common/json";
import { mailProviderPresets } from "common/mail-presets";
import { z } from "zod";
import { Refusal } from "../../core/http";
import { perBackend } from "../../core/jobs";
import { fetchPublic } from "../../core/outbound";
import { wordsOfService } from "../../core/wordsOfService";
import { isAddress } from "../mime/addresses";
import type { Mailbox, MailboxInput } from "../records";
import { MailFailure } from "../servers/mail-server";
import { ACCESS_TOKENS } from "../servers/sign-in";
import { OAUTH_PROVIDER_NAMES, OAUTH_PROVIDERS, type OAuthProvider, oauthClient } from "./oauth-providers";

const CONSENT_LIVES_MS = 10 * 60_000;
const TIME_LIMIT_MS = 10_000;
/** Mail sessions end with their token, and rounds, which begin new ones, come every two minutes. */
const RENEW_AHEAD_MS = 4 * 60_000;

const granted = z.object({
  access_token: z.string().min(1),
  refresh_token: z.string().optional(),
  id_token: z.string().optional(),
  expires_in: z.coerce.number().catch(0),
});

/**
 * Who has signed in: the mail address and the name, as far as that is an address, too. The token comes from the provider
 * itself, so its signature proves nothing more.
 */
function signedIn(idToken = "") {
  const claims = parseJson(Buffer.from(idToken.split(".")[1] ?? "", "base64url").toString());
  const names = isRecord(claims) ? [claims.email, claims.preferred_username] : [];
  return names.map((name) => (isText(name) && isAddress(name) ? name : undefined));
}

function clientOf(provider: OAuthProvider) {
  const client = oauthClient(provider);
  if (!client)
    throw new MailFailure("unreachable", "这台服务器还没有配置该邮箱的授权登录，请联系管理员", "", 400);
  return client;
}

async function askForTokens(provider: OAuthProvider, grant: Record<string, string>) {
  const { id, secret } = clientOf(provider);
  const answer = await fetchPublic(new URL(OAUTH_PROVIDERS[provider].tokenAddress), {
    method: "POST",
    headers: { "Content-Type": "application/x-www-form-urlencoded" },
    body: new URLSearchParams({ ...grant, client_id: id, client_secret: secret }).toString(),
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  })
    .then((response) => response.json())
    .catch(({ message, cause }: Error) => ({ error: (cause as Error | undefined)?.message ?? message }));
  const tokens = granted.safeParse(answer);
  if (tokens.success) return tokens.data;
  const words = wordsOfService([answer?.error, answer?.error_description].filter(isText).join(": "), [
    secret,
    grant.refresh_token,
    grant.code,
    grant.code_verifier,
  ]);
  // Only this one ends the mailbox's retries; whatever else went wrong may pass.
  if (/^(invalid_grant|interaction_required)$/.test(answer?.error)) {
    throw new MailFailure("withdrawn", undefined, words);
  }
  throw new MailFailure("unreachable", "暂时无法从邮箱服务商取得授权，请稍后重试", words);
}

/** Signing in to a mailbox at its provider: an authorisation code with PKCE. `session` names the sign-in that asks. */
export const mailOAuth = perBackend(({ clock }) => {
  const consents = new Map<
    string,
    { provider: OAuthProvider; session: string; address: string; verifier: string; until: number }
  >();
  const accessTokens = new Map<string, { accessToken: string; until: number }>();
  const now = () => clock.now().getTime();

  function forgetOld(entries: Map<string, { until: number }>) {
    for (const [key, { until }] of entries) if (until <= now()) entries.delete(key);
  }
  function remember(refreshToken: string, { access_token, expires_in }: z.output<typeof granted>) {
    accessTokens.set(refreshToken, {
      accessToken: access_token,
      until: now() + expires_in * 1000 - RENEW_AHEAD_MS,
    });
  }

  return {
    /** Where the browser goes for the user's consent. Without an address the provider asks for it. */
    begin(provider: OAuthProvider, session: string, address: string): string {
      const client = clientOf(provider);
      if (address && !isAddress(address)) throw new Refusal(400, "请输入有效的邮箱地址");
      forgetOld(consents);
      const state = randomBytes(24).toString("base64url");
      const verifier = randomBytes(48).toString("base64url");
      consents.set(state, { provider, session, address, verifier, until: now() + CONSENT_LIVES_MS });
      const query = new URLSearchParams({
        ...(address ? { login_hint: address } : { prompt: "select_account" }),
        ...OAUTH_PROVIDERS[provider].consentQuery,
        response_type: "code",
        client_id: client.id,
        redirect_uri: client.returnAddress,
        state,
        code_challenge: createHash("sha256").update(verifier).digest("base64url"),
        code_challenge_method: "S256",
      });
      return `${OAUTH_PROVIDERS[provider].consentAddress}?${query}`;
    },

    /** Takes what the browser brought back, once, and gives what `mailboxes.connect` takes. `known` are the user's. */
    async finish(
      provider: OAuthProvider,
      session: string,
      { state = "", code = "", error = "" },
      known: Mailbox[] = [],
    ): Promise<MailboxInput> {
      forgetOld(consents);
      const consent = consents.get(state);
      if (consent?.session !== session || consent.provider !== provider) {
        throw new Refusal(400, "这次授权已过期或不属于当前登录，请重新开始");
      }
      consents.delete(state);
      if (!code && error && error !== "access_denied")
        throw new Refusal(400, `邮箱服务商没有给出授权（${wordsOfService(error, [])}），邮箱未连接`);
      if (!code) throw new Refusal(400, "你没有同意授权，邮箱未连接");
      const tokens = await askForTokens(provider, {
        grant_type: "authorization_code",
        code,
        code_verifier: consent.verifier,
        redirect_uri: clientOf(provider).returnAddress,
      });
      const preset = mailProviderPresets.find(({ id }) => id === OAUTH_PROVIDERS[provider].preset);
      if (!tokens.refresh_token || !preset) throw new Refusal(400, "邮箱服务商没有给出长期授权，请重新授权");
      const [ownAddress, signInName] = signedIn(tokens.id_token);
      const address = consent.address || ownAddress || signInName;
      if (!address) throw new Refusal(400, "邮箱服务商没有告知邮箱地址，请选择“其他邮箱”并输入地址后授权");
      // Some sign in at Microsoft by their address at another provider, whose mailbox this would overwrite.
      const namesake = known.find((one) => one.address.toLowerCase() === address.toLowerCase());
      if (!consent.address && namesake && namesake.imap.host !== preset.imap.host)
        throw new Refusal(400, `${address} 已连接在别的服务商，请选择“其他邮箱”并输入要添加的邮箱地址后授权`);
      remember(tokens.refresh_token, tokens);
      return {
        address,
        provider,
        imap: { ...preset.imap, username: address },
        // Microsoft reads by the mailbox's address, and sends by the name of the sign-in alone.
        smtp: { ...preset.smtp, username: signInName ?? address },
        serverSavesSent: preset.serverSavesSent,
        authMethod: "xoauth2",
        secret: tokens.refresh_token,
      };
    },

    /** A `refreshToken` in the answer replaces the stored one. */
    async accessToken(
      provider: OAuthProvider,
      refreshToken: string,
      refusedToken?: string,
    ): Promise<{ accessToken: string; refreshToken?: string }> {
      forgetOld(accessTokens);
      const kept = accessTokens.get(refreshToken);
      if (kept && kept.accessToken !== refusedToken) return { accessToken: kept.accessToken };
      accessTokens.delete(refreshToken);
      const tokens = await askForTokens(provider, {
        grant_type: "refresh_token",
        refresh_token: refreshToken,
      });
      remember(tokens.refresh_token ?? refreshToken, tokens);
      return { accessToken: tokens.access_token, refreshToken: tokens.refresh_token };
    },
  };
});

export const OAUTH_ROWS = OAUTH_PROVIDER_NAMES.map((provider) =>
  ACCESS_TOKENS.row({
    provider,
    accessToken: (backend, ...tokens) => mailOAuth(backend).accessToken(provider, ...tokens),
  }),
);
