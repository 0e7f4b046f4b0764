/*
 * Checks the calls that carry files or streams: which text a refusal raises, and whether a success
 * empties the cache of `request`. `fetch` is one mock, `server`, whose answer each test sets. The
 * cache outlives a test, so it is cleared before each.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { api, clearRequestCache, knowledgeBasesApi, knowledgePreparationApi, request } from ".";

const file = new File(["内容"], "资料.pdf");
const server = vi.fn<() => Promise<Response>>();

beforeEach(() => {
  vi.stubGlobal("fetch", server);
  server.mockReset();
  clearRequestCache();
});
afterEach(() => vi.unstubAllGlobals());

const own = '{"error":"文件太大"}';

// Each row holds a call, its text when the body is not JSON, and its text when the server sends
// one of its own. For the streams, `next()` asks for the first value and thereby brings out the
// failure.
it.each([
  [() => api.todos.uploadAttachment(7, file), "附件上传失败", "文件太大"],
  [() => api.todos.downloadAttachment(2), "附件下载失败", "附件下载失败"],
  [() => api.notes.upload(file), "图片上传失败（HTTP 413）", "文件太大"],
  [() => api.notes.importFlomo(file), "HTTP 413", "文件太大"],
  [() => api.cloudNotes.uploadAttachment(5, file), "上传附件失败", "文件太大"],
  [() => api.cloudNotes.downloadAttachment(2), "下载附件失败", "文件太大"],
  [() => api.reading.uploadOpenLibraryBook(file), "电子书上传失败", "文件太大"],
  [() => api.reading.openLibraryBookFile(4, "epub"), "电子书读取失败", "文件太大"],
  [() => api.export.download(), "HTTP 413", "HTTP 413"],
  [() => api.ai.sendMessage("你好").next(), "对话失败", "文件太大"],
  [() => api.ai.streamHarnessRunEvents("r1").next(), "Harness 事件流连接失败", "Harness 事件流连接失败"],
  [() => knowledgeBasesApi.upload(3, file), "文件操作失败，请重试", "文件太大"],
  [() => knowledgePreparationApi.upload(file), "上传失败，请重试", "文件太大"],
  [() => knowledgePreparationApi.download(6), "原件下载失败，请重试", "原件下载失败，请重试"],
])("%s fails with its own text or the server's", async (call, text, withServerText) => {
  // A function makes a new Response for each call, since a body can be read just once.
  server.mockImplementation(async () => new Response("<html>", { status: 413 }));
  await expect(call()).rejects.toThrow(text);
  server.mockImplementation(async () => new Response(own, { status: 413 }));
  await expect(call()).rejects.toMatchObject({ message: withServerText, status: undefined });
});

// With the first read and the upload, the server counts two calls. A third shows that the repeated
// read was not answered from the cache.
it.each([
  [() => api.todos.uploadAttachment(7, file), false],
  [() => api.notes.upload(file), false],
  [() => api.cloudNotes.uploadAttachment(5, file), true],
  [() => knowledgeBasesApi.upload(3, file), true],
  [() => knowledgeBasesApi.file(6), false],
  [() => knowledgePreparationApi.upload(file), true],
])("%s empties the cache: %s", async (call, empties) => {
  server.mockImplementation(async () => new Response("{}"));
  await request("/todos");
  await call();
  await request("/todos");
  expect(server).toHaveBeenCalledTimes(empties ? 3 : 2);
});

// The text "ok" is not JSON, so `readRecord` yields an empty record rather than an error.
it("takes an upload without a JSON answer as done", async () => {
  server.mockImplementation(async () => new Response("ok"));
  expect(await api.todos.uploadAttachment(7, file)).toEqual({});
});
