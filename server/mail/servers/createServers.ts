import type { Backend } from "../../core/backend";
import { createSecrets } from "../../core/secrets";
import type { MailFiles } from "../createMailFiles";
import type { Mailbox } from "../records";
import type { Store } from "../store/openStore";
import { createDemoPost } from "./createDemoPost";
import { createDemoServer } from "./createDemoServer";
import { createImapServer } from "./createImapServer";
import { isDemoAddress } from "./demo-addresses";
import { MailFailure, type MailServer } from "./mail-server";
import { ACCESS_TOKENS, type SignIn } from "./sign-in";

type Account = Pick<Mailbox, "owner" | "address" | "provider" | "authMethod" | "imap" | "smtp">;

/** The password or refresh token. It is undefined when it was sealed with another key. */
interface Secret {
  value: string | undefined;
}

export type Servers = ReturnType<typeof createServers>;

/** Chooses a mailbox's server, and is the only one to read its secret. */
export function createServers(backend: Backend, store: Store, files: MailFiles) {
  const secrets = createSecrets(backend);
  const demo = createDemoPost(store, files);

  function serverFor(account: Account, secret: Secret): MailServer {
    const signIn: SignIn = async (refusedToken) => {
      const { value } = secret;
      if (value === undefined)
        throw new MailFailure("password", "保存的授权信息已无法读取，请重新连接这个邮箱");
      if (account.authMethod === "password") return { password: value };
      const issuer = ACCESS_TOKENS.rows(backend).find(({ provider }) => provider === account.provider);
      if (!issuer) throw new MailFailure("password", "这个邮箱的登录方式已不可用，请重新连接");
      const { accessToken, refreshToken } = await issuer.accessToken(backend, value, refusedToken);
      if (refreshToken && refreshToken !== value) secret.value = refreshToken;
      return { accessToken };
    };
    return isDemoAddress(account.address)
      ? createDemoServer(store, demo, account, signIn)
      : createImapServer(account, signIn);
  }

  return {
    demo,
    seal: secrets.seal,
    /** For a mailbox that is not stored yet. */
    serverFor,
    of: (mailbox: Mailbox) =>
      serverFor(mailbox, {
        get value() {
          const row = store.get<{ secret: string }>("SELECT secret FROM mailboxes WHERE id = ?", mailbox.id);
          return row && secrets.unseal(row.secret);
        },
        set value(renewed) {
          if (renewed)
            store.run("UPDATE mailboxes SET secret = ? WHERE id = ?", secrets.seal(renewed), mailbox.id);
        },
      }),
  };
}
