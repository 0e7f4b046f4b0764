/*
 * Ties a WeChat sender to an account by means of a short-lived code. `newCode` gives the code to a
 * signed-in user and stores its signature, and `bind` later looks for the user whose stored
 * signature fits what the sender wrote. Codes and bindings are records under their user, so
 * finding a user by sender or by code means going through the owners.
 */
import { randomInt } from "node:crypto";
import type { WeChatBindingCode } from "common/connectors";
import { format } from "date-fns";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { createSecrets } from "../../core/secrets";

const BINDING = defineKind<Stored & { sender: string; bound_at: string }>("wechat_binding");
/**
 * Holds the signature alone: the code itself is shown once and cannot be read back from the
 * records.
 */
const CODE = defineKind<Stored & { signature: string; expires_at: number }>("wechat_binding_code");

const CODE_LIVES_MS = 15 * 60_000;
/** Without the signs that are read for each other. */
const SIGNS = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

/** The code in a message that is a binding command. */
export const codeIn = (text: string) => /^绑定\s*([a-z\d]{8})$/i.exec(text.trim())?.[1]?.toUpperCase();

/** One WeChat belongs to one account. */
export function createBindings(backend: Backend) {
  const { data, clock } = backend;
  const bindings = data.collection(BINDING);
  const codes = data.collection(CODE);
  const { sign } = createSecrets(backend);

  const signatureOf = (code: string) => sign(`wechat ${code}`);
  // There is at most one: a bound user gets no new code, and binding drops the codes that were
  // left.
  const of = (user: number) => bindings.list(user)[0];
  const ownerOf = (sender: string) => bindings.owners().find((user) => of(user)?.sender === sender);

  function dropCodes(user: number) {
    for (const { id } of codes.list(user)) codes.remove(user, id);
  }

  return {
    of,
    ownerOf,
    dropCodes,
    /** Takes the place of an earlier one. */
    newCode(user: number): WeChatBindingCode {
      if (of(user)) throw new Refusal(409, "微信已绑定，请先解除绑定");
      // 32 signs in 8 places give 32^8, about 1.1 million million codes. `codeIn` accepts exactly
      // 8 signs, so the two lengths must change together.
      const code = Array.from({ length: 8 }, () => SIGNS[randomInt(SIGNS.length)]).join("");
      const expires_at = clock.now().getTime() + CODE_LIVES_MS;
      data.transaction(() => {
        dropCodes(user);
        codes.insert(user, { signature: signatureOf(code), expires_at });
      });
      return { code, command: `绑定 ${code}`, expires_at: new Date(expires_at).toISOString() };
    },
    bind(sender: string, code: string) {
      const signature = signatureOf(code);
      // The end is not included: a code made at 12:00:00 no longer works at 12:15:00.
      const holds = (user: number) =>
        codes
          .list(user)
          .some((each) => each.signature === signature && each.expires_at > clock.now().getTime());
      const user = codes.owners().find(holds);
      if (user === undefined) throw new Refusal(400, "绑定口令无效或已过期，请重新生成。");
      // Refused before anything is written, so the code stays usable until it expires.
      if (ownerOf(sender) !== undefined) throw new Refusal(409, "这个微信已经绑定了账号，请先解除绑定。");
      data.transaction(() => {
        // Makes the code work only once.
        dropCodes(user);
        bindings.insert(user, { sender, bound_at: format(clock.now(), "yyyy-MM-dd HH:mm") });
      });
    },
    unbind: (user: number) =>
      data.transaction(() => {
        dropCodes(user);
        for (const { id } of bindings.list(user)) bindings.remove(user, id);
      }),
  };
}
