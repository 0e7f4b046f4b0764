import { Hono } from "hono";
import { Refusal, type SignedIn } from "../core/http";

/** No provider can be set up yet, and a text that no model wrote would be a lie. */
export const ai = () =>
  new Hono<SignedIn>().post("/ai/rewrite", () => {
    throw new Refusal(503, "尚未设置 AI 服务，暂时不能整理文字");
  });
