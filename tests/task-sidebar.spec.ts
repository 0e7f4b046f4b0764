/*
 * Drives the task page in a browser by way of its sidebar: opening places, and making, renaming,
 * collapsing and deleting lists, folders and tags. Most tests seed the account through
 * `backend.call` first, then load the page with `open`, act by role and accessible name, and
 * compare what is drawn or what the backend returns. Several break the network on purpose with
 * `page.route`, so the order of routing, acting and waiting matters there. The tests hand no state
 * to one another; what they need comes from the `page`, `backend` and `account` fixtures.
 */
import type { Locator, Page } from "@playwright/test";
import type { Todo, TodoList, TodoListFolder } from "common/tasks";
import type { Account, Backend } from "./support/backend";
import { compose } from "./support/compose";
import { place, sidebar, storedTasks } from "./support/task-page";
import { expect, test } from "./support/test";

/**
 * Without `exact` a role name matches as a substring, so 标签 would also find a region whose name
 * merely contains it.
 */
const section = (page: Page, name: string) => sidebar(page).getByRole("region", { name, exact: true });

/**
 * 今天 being visible shows that the sidebar is drawn, not that lists or tags have arrived; tests
 * wait for those themselves.
 */
async function open(page: Page) {
  await page.goto("/#/todos");
  await expect(place(page, "今天")).toBeVisible();
}

const addList = (backend: Backend, account: Account, list: Partial<TodoList>) =>
  backend.call<TodoList>(account, "/todo-lists", list);

test("opens places and counts what is open in them", async ({ page, backend, account }) => {
  const { id } = await addList(backend, account, { name: "搬家" });
  // The template turns the missing tag into the title 装箱 null, by which that task is found further
  // down.
  for (const tags of ["家", "家/厨房", null])
    await backend.call<Todo>(account, "/todos", { title: `装箱 ${tags}`, tags, list_id: id });
  await open(page);
  await expect(section(page, "清单").getByRole("button", { name: "收集箱" })).toHaveCount(0);
  // The name and the count run together in the text: 搬家 followed by its 3 open tasks.
  await expect(place(page, "搬家")).toHaveText("搬家3");

  await place(page, "搬家").click();
  await expect(place(page, "搬家")).toHaveAttribute("aria-current", "page");
  await expect(place(page, "全部")).not.toHaveAttribute("aria-current");
  // Finishing the untagged task leaves the two tagged ones for the tag steps, so both counts go
  // from 3 to 2.
  await page.getByRole("button", { name: /^完成任务：装箱 null/ }).click();
  await page.mouse.move(0, 0);
  await expect(place(page, "搬家")).toHaveText("搬家2");
  await expect(place(page, "全部")).toHaveText("全部2");

  await place(page, "家").click();
  // A tag also shows the tasks of its child tags: one row comes from 家 and one from 家/厨房.
  await expect(page.locator("[data-task-id]")).toHaveCount(2);
  await page.getByRole("button", { name: "折叠「家」的子标签" }).click();
  await expect(place(page, "厨房")).toHaveCount(0);
  // 家 is still the chosen place, and a second click on it goes back to 全部.
  await place(page, "家").click();
  await expect(place(page, "全部")).toHaveAttribute("aria-current", "page");
});

test("a task that a link has opened does not come back after another place was chosen", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await backend.call<Todo>(account, "/todos", { title: "装箱" });
  await page.goto(`/#/todos?todo=${id}`);
  const title = page.getByRole("textbox", { name: "任务标题" });
  await expect(title).toHaveValue("装箱");
  await place(page, "明天").click();
  await expect(place(page, "明天")).toHaveAttribute("aria-current", "page");
  await expect(page).toHaveURL(/#\/todos$/);
  await page.reload();
  // The reload starts at 今天 although 明天 was chosen before it.
  await expect(place(page, "今天")).toHaveAttribute("aria-current", "page");
  await expect(title).toHaveCount(0);
});

test("a name corrected after a lost answer is that of the same item, and the next form makes another", async ({
  page,
  backend,
  account,
}) => {
  await open(page);
  // Each row holds the button that opens a form, the label of its field and the path that creates
  // the item. Sections come last because their path needs a list, and the row before has made some
  // by then; `*` stands for the list's id.
  const forms = [
    ["新建清单文件夹", "文件夹名称", "/todo-list-folders"],
    ["新建标签", /^标签名称/, "/todo-tags"],
    ["新建清单", "清单名称", "/todo-lists"],
    ["+ 分区", "分区名称", "/todo-lists/*/sections"],
  ] as const;
  for (const [opener, label, path] of forms) {
    const field = page.getByRole("textbox", { name: label });
    if (opener === "+ 分区") await page.getByRole("button", { name: "分组与排序" }).click();
    await page.getByRole("button", { name: opener, exact: true }).click();
    // `route.fetch()` lets the server create the item, and `abort()` then withholds the answer.
    // The page sees a failure although the item exists. Other methods pass, so that reading still
    // works.
    await page.route(`**/api${path}`, async (route) => {
      if (route.request().method() !== "POST") return route.continue();
      await route.fetch();
      await route.abort();
    });
    await field.fill("读书");
    // The wait begins before Enter is pressed; begun afterwards, it could miss the failure.
    const failure = page.waitForEvent("requestfailed");
    await field.press("Enter");
    await failure;
    await expect(field).toBeEditable();
    await page.unroute(`**/api${path}`);
    // 阅读 is sent from the form whose answer was lost, so it must rename the 读书 that already
    // exists. Then the form is opened afresh, and 写作 must become a second item.
    for (const name of ["阅读", "写作"]) {
      await field.fill(name);
      await field.press("Enter");
      await expect(field).toBeHidden();
      if (name === "阅读") await page.getByRole("button", { name: opener, exact: true }).click();
    }
  }
  const paths = ["/todo-list-folders", "/todos/tags", "/todo-lists", "/todo-sections"];
  for (const path of paths) {
    const names = (await backend.call<{ name: string }[]>(account, path)).map(({ name }) => name);
    // The comparison is exact: a leftover 读书 or a third item fails it. 收集箱 is left out because the
    // test did not make it.
    expect(names.filter((name) => name !== "收集箱").sort()).toEqual(["写作", "阅读"]);
  }
});

test("tags that do not load are never said to be none, and the known ones stay, also at the next start", async ({
  page,
  backend,
  account,
}) => {
  // No tag is created by itself here; 家 comes into being with the task that bears it.
  await backend.call(account, "/todos", { title: "装箱", tags: "家" });
  const tags = section(page, "标签");
  const fail = () => page.route("**/api/todos/tags", (route) => route.fulfill({ status: 500, json: {} }));
  await fail();
  await open(page);
  const again = tags.getByRole("button", { name: "标签加载失败，请重试" });
  await expect(again).toBeVisible();
  await expect(tags).not.toContainText("暂无标签");
  await page.unrouteAll();
  await again.click();
  await expect(place(page, "家")).toBeVisible();
  await expect(again).toHaveCount(0);
  // The reload below gets no tags from the server, so 家 can only come from what the browser has
  // stored. It must be stored before the page goes.
  await expect.poll(async () => (await storedTasks(page))?.todoTags).toHaveLength(1);

  await fail();
  // Waiting for the failed answer, and then for a quiet network, makes the last check judge the
  // page after the failure and not just before it.
  const failure = page.waitForResponse("**/api/todos/tags");
  await page.reload();
  await failure;
  await page.waitForLoadState("networkidle");
  await expect(place(page, "家")).toBeVisible();
});

test("makes lists, folders and tags without leaving the keyboard", async ({ page, backend, account }) => {
  await open(page);
  await page.getByRole("button", { name: "新建清单文件夹" }).click();
  // The keys go to whatever has the focus, so this works only if the opened form has focused its
  // field.
  await page.keyboard.type("生活");
  await page.keyboard.press("Enter");
  await place(page, "生活").hover();
  await page.getByRole("button", { name: "在文件夹生活中新建清单" }).click();

  const name = page.getByRole("textbox", { name: "清单名称" });
  // Until `commit` is called, 旅行 is still being composed. Enter and Escape then belong to the
  // composition and must neither send the form nor close it.
  const commit = await compose(page, "旅行");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Escape");
  await expect(name).toHaveValue("旅行");
  await commit();
  // The form may change its place.
  await page.getByRole("button", { name: "新建清单", exact: true }).click();
  // Opening the form in another place and coming back keeps the name typed so far.
  await place(page, "生活").hover();
  await page.getByRole("button", { name: "在文件夹生活中新建清单" }).click();
  await expect(name).toHaveValue("旅行");
  await page.getByRole("button", { name: "选择颜色 #10b981" }).click();
  // The colour button must hand the focus back, or the Enter below would not send the form.
  await expect(name).toBeFocused();
  await page.keyboard.press("Enter");
  await expect(place(page, "旅行")).toBeVisible();
  await expect(name).toHaveCount(0);
  await expect(page.getByPlaceholder("添加任务至「旅行」")).toBeFocused();

  await page.getByRole("button", { name: "新建标签" }).click();
  await page.keyboard.type("家");
  await page.keyboard.press("Enter");
  await place(page, "家").hover();
  await page.getByRole("button", { name: "在「家」下新建子标签" }).click();
  // Only 厨房 is typed; the parent is put in front, which gives the 家/厨房 checked at the end.
  await expect(page.getByText("父标签：家")).toBeVisible();
  await page.keyboard.type("厨房");
  await page.keyboard.press("Enter");
  await expect(place(page, "厨房")).toBeVisible();

  const [folder] = await backend.call<TodoListFolder[]>(account, "/todo-list-folders");
  expect(await backend.call(account, "/todo-lists")).toContainEqual(
    expect.objectContaining({ name: "旅行", color: "#10b981", folder_id: folder?.id }),
  );
  // An array must match in length too, so there are exactly these two tags, in this order.
  expect(await backend.call(account, "/todos/tags")).toMatchObject([{ name: "家" }, { name: "家/厨房" }]);
});

test("renames in place, and saves only what should be saved", async ({ page, backend, account }) => {
  await addList(backend, account, { name: "买菜" });
  await backend.call(account, "/todo-list-folders", { name: "家务" });
  for (const name of ["吃", "喝"]) await backend.call(account, "/todo-tags", { name });
  await open(page);
  const written: string[] = [];
  page.on("request", (request) => {
    if (/todo-/.test(request.url()) && request.method() === "PUT") written.push(request.postData() ?? "");
  });
  const field = sidebar(page).getByRole("textbox", { name: /^重命名/ });
  // The tag 吃 is renamed with its hover button, lists and folders through the context menu. Both
  // ways must end in a focused field that holds the old name, which also shows that `first()` hit
  // the right tag.
  const rename = async (name: string) => {
    if (name === "吃") {
      await place(page, name).hover();
      await sidebar(page).getByRole("button", { name: "重命名标签及其子标签路径" }).first().click();
    } else {
      await place(page, name).click({ button: "right" });
      await page.getByRole("menuitem", { name: "重命名" }).click();
    }
    await expect(field).toBeFocused();
    await expect(field).toHaveValue(name);
  };

  // Three items times three ways that must save nothing: Escape, a blank name and the unchanged
  // name. The focus returns to the item after each.
  for (const name of ["买菜", "家务", "吃"]) {
    for (const [text, key] of [
      ["不要这个", "Escape"],
      ["  ", "Enter"],
      [name, "Enter"],
    ] as const) {
      await rename(name);
      await field.fill(text);
      await field.press(key);
      await expect(place(page, name)).toBeFocused();
    }
  }
  expect(written).toEqual([]);

  await rename("买菜");
  await field.fill("超市");
  // Choosing another place while the field is open saves the name, just as Enter does.
  await place(page, "今天").click();
  await expect(place(page, "超市")).toBeVisible();
  await rename("家务");
  await field.fill("家里的事");
  await field.press("Enter");
  await expect(place(page, "家里的事")).toBeFocused();
  // Each rename sends one request with nothing but the name in it.
  expect(written).toEqual(['{"name":"超市"}', '{"name":"家里的事"}']);

  // Refused: what was typed is still there.
  await rename("吃");
  await field.fill("喝");
  await field.press("Enter");
  await expect(page.getByRole("alert")).toContainText("已存在同名标签");
  await expect(field).toHaveValue("喝");
  await field.fill("吃喝");
  await field.press("Enter");
  await expect(place(page, "吃喝")).toBeVisible();
});

test("a name under which nothing would be seen is refused and stays in its field", async ({
  page,
  backend,
  account,
}) => {
  await open(page);
  // The reason is matched in full, so a different prefix fails. Creating puts one such as 创建清单失败
  // in front, renaming does not.
  const refuse = async (field: Locator, name: string, reason: string) => {
    await field.fill(name);
    await field.press("Enter");
    await expect(page.getByRole("alert").getByText(reason, { exact: true })).toBeVisible();
    await expect(field).toHaveValue(name);
  };
  const inbox = "已经有收集箱了，请换一个名称";
  await page.getByRole("button", { name: "新建清单", exact: true }).click();
  const listName = page.getByRole("textbox", { name: "清单名称" });
  await refuse(listName, "收件箱", `创建清单失败：${inbox}`);
  await listName.fill("收件");
  await listName.press("Enter");
  await place(page, "收件").click({ button: "right" });
  await page.getByRole("menuitem", { name: "重命名" }).click();
  const newName = sidebar(page).getByRole("textbox", { name: /^重命名/ });
  await refuse(newName, "收集箱", inbox);
  await newName.press("Escape");

  await page.getByRole("button", { name: "新建标签" }).click();
  const tagName = page.getByRole("textbox", { name: /^标签名称/ });
  // The slash at the end is dropped before the check, so 邮件/ is refused as 邮件. A leading # is
  // dropped as well: #邮件往来 becomes 邮件往来, which is allowed because it merely begins with the
  // refused name.
  await refuse(tagName, "邮件/", "创建标签失败：「邮件」标明任务的来源，请换一个名称");
  await tagName.fill("#邮件往来");
  await tagName.press("Enter");
  await place(page, "邮件往来").hover();
  await sidebar(page).getByRole("button", { name: "重命名标签及其子标签路径" }).click();
  await refuse(newName, "飞书", "「飞书」标明任务的来源，请换一个名称");
  await newName.fill("#飞书群");
  await newName.press("Enter");
  await expect(place(page, "飞书群")).toBeVisible();
  await expect(place(page, "收件")).toBeVisible();
  // One tag in total shows that the refused names have created nothing.
  expect(await backend.call(account, "/todos/tags")).toMatchObject([{ name: "飞书群" }]);
});

test("a folder set to start closed is closed at the next visit, and its lists outlive it", async ({
  page,
  backend,
  account,
}) => {
  const folder = await backend.call<TodoListFolder>(account, "/todo-list-folders", { name: "工作" });
  await addList(backend, account, { name: "周报", folder_id: folder.id });
  await open(page);
  await expect(place(page, "周报")).toBeVisible();
  await place(page, "工作").click({ button: "right" });
  await page.getByRole("menuitemcheckbox", { name: "默认收起" }).click();
  await expect(place(page, "周报")).toHaveCount(0);
  // The setting is a JSON text keyed by folder id; for the id 7 it would be `{"7":"closed"}`. The
  // reload has to wait until the server holds it.
  await expect
    .poll(() => backend.call<Record<string, string>>(account, "/settings"))
    .toMatchObject({ todoFolderDefaultStates: `{"${folder.id}":"closed"}` });

  await page.reload();
  await expect(place(page, "工作")).toHaveAttribute("aria-expanded", "false");
  await place(page, "工作").click();
  // With 周报 as the current place, deleting it must send the page back to 全部.
  await place(page, "周报").click();
  await place(page, "工作").hover();
  await page.getByRole("button", { name: "解散文件夹（不会删除清单）" }).click();
  await expect(place(page, "工作")).toHaveCount(0);
  await place(page, "周报").hover();
  await page.getByRole("button", { name: "删除清单" }).click();
  await expect(page.getByText("清单已删除")).toBeVisible();
  await expect(place(page, "全部")).toHaveAttribute("aria-current", "page");
});
