import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { deskOf } from "../outside/testing";
import { startBackend } from "../testing";
import { sharesIn } from "./douyin/shares";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
beforeEach(() => {
  server = startBackend(new Date(2025, 2, 1, 10));
  me = server.enter("me");
});
afterEach(() => server.close());

const sources = async () => (await me("GET /knowledge-preparation/workspace")).body.sources;
const TARGET = { target_space: "work", target_section: "项目" };

describe("WeChat", () => {
  const BASE = "/integrations/wechat-collector";
  const desk = (action: string, text = "", user = me.userId) =>
    deskOf(server, user, "wechat_collector")(action, { text });
  const newCommand = async () => (await me(`POST ${BASE}/binding-code`)).body.command;

  test("a code binds once, for fifteen minutes, and a newer one takes its place", async () => {
    const replaced = await newCommand();
    const late = await newCommand();
    expect(await desk("send_todo", replaced)).toMatch(/^400/);
    server.passTime(15 * 60_000);
    expect(await desk("send_todo", late)).toMatch(/^400/);

    const command = await newCommand();
    await desk("send_todo", `${command}\r\n`);
    expect((await me(`GET ${BASE}/status`)).body.binding).toMatchObject({
      bound: true,
      bound_at: "2025-03-01 10:15",
    });
    const other = server.enter("other");
    expect(await desk("send_todo", command, other.userId)).toMatch(/^400/);
    expect(await desk("send_todo", (await other(`POST ${BASE}/binding-code`)).body.command)).toMatch(/^409/);
    expect((await other(`GET ${BASE}/status`)).body.binding.bound).toBe(false);
  });

  test("a forwarded text becomes a source or a task, only while bound and delivered", async () => {
    expect(await desk("send_todo", "太早")).toMatch(/^409/);
    await desk("send_knowledge", await newCommand());
    await desk("send_knowledge", "一篇好文章 https://example.com/a。\r\n第二行");
    await desk("send_todo", "交房租\r\n周五之前");
    await desk("fail");
    expect(await desk("send_knowledge", "没有送到")).toMatch(/^502/);
    await desk("recover");
    expect((await me(`DELETE ${BASE}/binding`)).body.binding.bound).toBe(false);
    expect(await desk("send_knowledge", "太晚")).toMatch(/^409/);

    expect((await me(`GET ${BASE}/recent`)).body).toMatchObject([{ status: "failed" }, { status: "review" }]);
    expect(await sources()).toMatchObject([{ source_url: "https://example.com/a" }]);
    expect((await me("GET /todos")).body).toMatchObject([
      { title: "交房租", description: "交房租\n周五之前", tags: "微信" },
    ]);
  });

  test("the rules keep fields that they do not know, and take no section of another space", async () => {
    const preferences = { ...TARGET, auto_compile: false, later: 1 };
    await me(`PUT ${BASE}/preferences`, preferences);
    const refused = await me(`PUT ${BASE}/preferences`, { ...TARGET, target_space: "personal" });
    expect(refused.body.error).toBe("请选择有效的默认模块");
    expect((await me(`GET ${BASE}/status`)).body.preferences).toEqual(preferences);
  });
});

describe("Douyin", () => {
  const link = (name: unknown) => `https://v.douyin.com/${name}/`;
  const sync = async (content: string, who = me) =>
    (await who("POST /integrations/douyin-favorites/sync", { content, ...TARGET })).body;

  test.each([
    [`甲 ${link("a")} 04/12 x:/\n\n乙\n${link("b")}`, [`甲 ${link("a")} 04/12 x:/`, `乙\n${link("b")}`]],
    [`甲${link("a")}乙${link("b")}，再看\n一行`, [`甲${link("a")}`, `乙${link("b")}，再看\n一行`]],
  ])("each link keeps its own words: %j", (content, texts) => {
    expect(sharesIn(content)).toEqual([
      { url: link("a"), text: texts[0] },
      { url: link("b"), text: texts[1] },
    ]);
  });

  test("each work is collected once for an account; what failed can be tried again", async () => {
    const content = `7.4 复制打开抖音，看看【作者】的作品 ${link("a")}\n${link("a")}?from=copy\nhttps://notdouyin.com/x`;
    expect(await sync(content)).toMatchObject({ total: 3, created: 1, skipped: 1, failed: 1 });
    expect(await sources()).toMatchObject([{ title: "【作者】的作品", source_url: link("a") }]);
    expect((await sync(content, server.enter("other"))).created).toBe(1);

    const desk = deskOf(server, me.userId, "douyin_favorites");
    const more = ["a", "b", "c"].map(link).join(" ");
    await desk("fail");
    expect(await sync(more)).toMatchObject({
      created: 0,
      failed: 2,
      errors: ["抖音暂时无法访问，请稍后重试"],
    });
    await desk("recover");
    expect(await sync(more)).toMatchObject({ created: 2, skipped: 1 });
  });

  test("no link and more than thirty are refused as a whole", async () => {
    const links = Array.from({ length: 31 }, (_, place) => link(place));
    expect((await sync("只有文字")).error).toContain("没有找到");
    expect((await sync(links.join("\n"))).error).toContain("最多收集 30 条");
    expect((await sync(links.slice(1).join("\n"))).created).toBe(30);
  });
});
