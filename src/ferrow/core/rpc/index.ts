import type { QueryKey } from "@tanstack/react-query";
import { createTRPCClient, getUntypedClient, httpLink, TRPCClientError } from "@trpc/client";
import type { inferRouterInputs } from "@trpc/server";
import { createTRPCContext } from "@trpc/tanstack-react-query";
import { JSON_ENVELOPE } from "common/webmail";
import type { WebmailRouter } from "../../../../server/webmail";
import { NeverSent, postWhileLeaving, RPC_ENDPOINT, rpcFetch } from "./transport";

export { API, getActiveConnectionId, setActiveConnectionId, tellHost, withUser } from "./transport";

export type RpcInputs = inferRouterInputs<WebmailRouter>;

export const rpcClient = createTRPCClient<WebmailRouter>({
  links: [
    httpLink({ url: RPC_ENDPOINT, methodOverride: "POST", fetch: rpcFetch, transformer: JSON_ENVELOPE }),
  ],
});

export const { TRPCProvider: RpcProvider, useTRPC: useRpc } = createTRPCContext<WebmailRouter>();

/** "mail.get" for a procedure's key; the empty text for any other. */
export const procedureOf = ([first]: QueryKey) => (Array.isArray(first) ? first.join(".") : "");

/** Whether the server has refused a call, and with this status. */
export const isRefusal = (error: unknown, status: number): error is Error =>
  error instanceof TRPCClientError && error.data?.httpStatus === status;

/** What an outside service itself has said of a failure, to be shown below its message. */
export const detailsOf = (error: unknown): string | undefined =>
  error instanceof TRPCClientError ? error.data?.details : undefined;

/** Whether nobody knows what became of a call: it may have been carried out. */
export const hasNoAnswer = (error: unknown) =>
  error instanceof TRPCClientError && !error.data && !(error.cause instanceof NeverSent);

/** A mutation that is written down now and sent later, by whichever of the two ways is open then. */
export interface RpcCall {
  send(): Promise<unknown>;
  sendWhileLeaving(): boolean;
}

export function rpcCall<Router extends "mail" | "drafts", Name extends keyof RpcInputs[Router] & string>(
  router: Router,
  name: Name,
  input: RpcInputs[Router][Name],
): RpcCall {
  const path = `${router}.${name}`;
  return {
    send: () => getUntypedClient(rpcClient).mutation(path, input),
    sendWhileLeaving: () => postWhileLeaving(path, input),
  };
}
