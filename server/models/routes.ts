import type { AIConnectionTest } from "common/ai-profiles";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, Refusal, readBody, type SignedIn } from "../core/http";
import { addressAndKey, connectionBody, profileBody, rewriteBody } from "./bodies";
import { ModelFailure } from "./failures";
import { createGateway } from "./gateway";
import { createProfiles } from "./profiles";
import { type Connection, listModels, takeStep } from "./provider";
import { askText } from "./questions";

const REWRITING = "按要求整理用户给出的文字，不添加原文没有的事实。只输出整理后的 Markdown，不要解释。";

async function testConnection(connection: Connection, signal: AbortSignal): Promise<AIConnectionTest> {
  try {
    const messages = [{ role: "user" as const, content: "请只回答：好" }];
    // A model that thinks at length may not come to its word, and has answered all the same.
    await takeStep(connection, { purpose: "connection-test", messages, signal, onCut() {} });
    return { success: true, message: "连接成功" };
  } catch (error) {
    if (!(error instanceof ModelFailure)) throw error;
    const { message, providerWords } = error;
    return { success: false, message: providerWords ? `${message}（${providerWords}）` : message };
  }
}

export function providerProfiles(backend: Backend) {
  const profiles = createProfiles(backend);
  return new Hono<SignedIn>()
    .get("/admin/ai-profiles", (context) => context.json(profiles.list()))
    .post("/admin/ai-profiles", async (context) =>
      context.json(profiles.save(await readBody(context, profileBody))),
    )
    .put("/admin/ai-profiles/:id", async (context) =>
      context.json(profiles.save(await readBody(context, profileBody), idParam(context))),
    )
    .delete("/admin/ai-profiles/:id", (context) => {
      profiles.remove(idParam(context));
      return context.json({ ok: true });
    })
    .post("/admin/ai-profiles/:id/activate", (context) => {
      profiles.activate(idParam(context));
      return context.json({ ok: true });
    })
    .post("/admin/ai-models/discover", async (context) => {
      const body = await readBody(context, addressAndKey);
      return context.json({ models: await listModels({ ...body, model: "", key: profiles.keyOf(body) }) });
    })
    .post("/admin/ai-config/test", async (context) => {
      const body = await readBody(context, connectionBody);
      return context.json(
        await testConnection({ ...body, key: profiles.keyOf(body) }, context.req.raw.signal),
      );
    });
}

export function rewriting(backend: Backend) {
  const gateway = createGateway(backend);
  return new Hono<SignedIn>().post("/ai/rewrite", async (context) => {
    const { text, instruction } = await readBody(context, rewriteBody);
    const provider = gateway.provider();
    // The answer replaces the user's text, so no script may give it.
    if (!provider) throw new Refusal(503, "尚未设置 AI 服务，暂时不能整理文字");
    const rewritten = await askText(provider, {
      purpose: "rewrite",
      instruction: `${REWRITING}\n要求：${instruction}`,
      text,
      signal: context.req.raw.signal,
    });
    return context.json({ text: rewritten });
  });
}
