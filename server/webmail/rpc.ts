/*
 * Sets up tRPC with Caller as its context, and holds the input pieces and the success answer that
 * procedures share.
 */
import { initTRPC } from "@trpc/server";
import { JSON_ENVELOPE } from "common/webmail";
import { z } from "zod";
import type { Caller } from "./caller";

export const { router, procedure } = initTRPC.context<Caller>().create({ transformer: JSON_ENVELOPE });

export const id = z.string().max(100);
export const inMailbox = z.object({ connectionId: id.optional() });

export const DONE = { success: true };
