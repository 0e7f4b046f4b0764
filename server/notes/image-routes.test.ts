import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

const PNG = Buffer.from("\x89PNG\r\n\x1a\nrest", "latin1");

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

const see = (path: string, headers: Record<string, string>) =>
  server.app.request(`/api/notes/images/${path}`, { headers });

async function upload(token: string, bytes: BlobPart, name = "截图 1.png") {
  const body = new FormData();
  body.set("image", new File([bytes], name));
  const headers = { Authorization: `Bearer ${token}` };
  const response = await server.app.request("/api/notes/upload", { method: "POST", headers, body });
  return { status: response.status, body: (await response.json()) as { url: string; error: string } };
}

test("an uploaded image is shown to its owner, by token or by the cookie of the sign-in", async () => {
  const { token } = await server.signUp("chenyu");
  const login = await server.client()("POST /auth/login", { username: "chenyu", password: "password" });
  const cookie = login.headers.getSetCookie()[0] ?? "";
  expect(cookie).toMatch(/Path=\/api\/notes\/images; HttpOnly; SameSite=Lax$/);

  const { url } = (await upload(token, PNG)).body;
  expect(url).toMatch(/^\/uploads\/[a-z0-9]+\.png$/);
  const name = url.slice("/uploads/".length);
  const ways: Record<string, string>[] = [
    { Authorization: `Bearer ${token}` },
    { Cookie: cookie.split(";")[0] ?? "" },
  ];
  for (const headers of ways) {
    const response = await see(`${name}?retry=1`, headers);
    expect(Buffer.from(await response.arrayBuffer())).toEqual(PNG);
    expect(response.headers.get("Content-Type")).toBe("image/png");
    expect(response.headers.get("Content-Disposition")).toBe(
      "inline; filename*=UTF-8''%E6%88%AA%E5%9B%BE%201.png",
    );
  }

  // The cookie opens images alone.
  const key = cookie.split(/[=;]/)[1] ?? "";
  expect((await server.client(key)("GET /auth/me")).status).toBe(401);
  const me = await server.app.request("/api/auth/me", { headers: { Cookie: cookie } });
  expect(me.status).toBe(401);

  const cookieAfterSignOut = async (token?: string) =>
    (await server.client(token)("POST /auth/logout")).headers.get("Set-Cookie");
  expect(await cookieAfterSignOut(), "another tab without a session").toBeNull();
  expect(await cookieAfterSignOut(login.body.token)).toMatch(/^image_key=; Max-Age=0/);
  expect((await see(name, { Cookie: cookie })).status).toBe(401);
  const stranger = server.enter("linmo");
  expect((await see(name, { Authorization: `Bearer ${stranger.token}` })).status).toBe(404);
});

test("a name leads nowhere but to the user's own images", async () => {
  const { token } = server.enter("chenyu");
  await upload(token, PNG);
  for (const name of ["..%2Frecords.db", "..%2f..%2f..%2fetc%2fpasswd", "%00", "%", "x.png"]) {
    const response = await see(name, { Authorization: `Bearer ${token}` });
    expect([name, response.status]).toEqual([name, 404]);
  }
});

test("what is no picture, or too large a one, is refused", async () => {
  const { token } = server.enter("chenyu");
  const script = await upload(token, "<svg xmlns='http://www.w3.org/2000/svg' onload='alert(1)'/>");
  expect(script).toEqual({ status: 400, body: { error: "请选择 PNG、JPEG、GIF、WebP 或 AVIF 图片" } });
  const large = await upload(token, Buffer.concat([PNG, Buffer.alloc(10 * 2 ** 20)]));
  expect(large).toEqual({ status: 413, body: { error: "文件不能超过 10 MB" } });
  const none = await server.client(token)("POST /notes/upload", { image: "x" });
  expect(none).toMatchObject({ status: 400, body: { error: "请选择要上传的文件" } });
});
