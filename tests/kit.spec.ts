import { expect, test } from "./support/gallery";
import { noteAnnouncements } from "./support/noteAnnouncements";

test.beforeEach(({ page }) => page.goto("/tests/gallery/kit.html"));

test("the keys of an open select are not for the dialog or the menu around it", async ({ page }) => {
  const select = page.getByLabel("城市");
  const option = (name: string) => select.getByRole("option", { name });
  for (const opener of ["打开对话框", "打开菜单"]) {
    await page.getByRole("button", { name: opener }).click();
    await select.click();
    await expect(option("北京")).toBeFocused();
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await expect(select).toHaveValue("上海");

    await select.click();
    await expect(option("上海")).toBeFocused();
    await page.keyboard.press("Escape");
    await expect(select).toBeFocused();
    await page.keyboard.press("Escape");
    await expect(select).toHaveCount(0);
  }
});

test("tabs, a switch and a list box are worked by the keyboard", async ({ page }) => {
  await page.getByRole("tab", { name: "常规" }).press("ArrowLeft");
  await expect(page.getByRole("tabpanel", { name: "高级" })).toHaveText("高级设置");
  await page.keyboard.press("ArrowRight");
  await expect(page.getByRole("tab", { name: "常规", selected: true })).toBeFocused();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Space");
  await expect(page.getByRole("switch", { name: "到期时提醒我" })).not.toBeChecked();

  const field = page.getByRole("combobox", { name: "目的地" });
  await field.press("ArrowUp");
  await field.dispatchEvent("keydown", { key: "Enter", isComposing: true });
  await expect(page.getByRole("status")).toHaveText("还没有选择");
  await field.press("Enter");
  await expect(page.getByRole("status")).toHaveText("已选广州");
});

test("a quiet notice comes to screen readers once it stands", async ({ page }) => {
  const told = await noteAnnouncements(page);
  await page.reload();
  await expect.poll(told).toEqual(["还没有选择"]);
});

test("a date that is emptied by keys is gone; a half emptied or a required one comes back", async ({
  page,
}) => {
  const [day, time] = [page.getByLabel("日期"), page.getByLabel("时间")];
  await day.fill("2023-10-01");
  await day.press("Backspace");
  await day.blur();
  await expect(day).toHaveValue("2023-10-01");
  await expect(page.getByText("2023年10月1日 周日")).toBeVisible();

  await time.fill("09:30");
  for (const field of [day, time]) {
    for (const key of ["Backspace", "ArrowRight", "Backspace", "ArrowRight", "Backspace"])
      await field.press(key);
    await field.blur();
  }
  await expect(page.getByText("选择日期")).toBeVisible();
  await expect(time).toHaveValue("09:30");
});

test("a contrast theme, which paints no backgrounds, outlines what is chosen and where the keyboard is", async ({
  page,
}) => {
  const outlines = {
    "the open tab": [page.getByRole("tab", { name: "常规" }), "solid"],
    "another tab": [page.getByRole("tab", { name: "通知" }), "none"],
    "the option for Enter": [page.getByRole("listbox").getByRole("option").first(), "solid"],
    "the command with the focus": [page.getByRole("menuitem"), "double"],
  } as const;
  await page.getByRole("button", { name: "打开菜单" }).press("Enter");
  await page.keyboard.press("ArrowDown");
  for (const [what, [place]] of Object.entries(outlines))
    await expect(place, what).toHaveCSS("outline-style", "none");
  await page.emulateMedia({ forcedColors: "active" });
  for (const [what, [place, style]] of Object.entries(outlines))
    await expect(place, what).toHaveCSS("outline-style", style);
  await page.keyboard.press("Escape");
  await outlines["the open tab"][0].press("Shift");
  await expect(outlines["the open tab"][0], "the open tab with the focus").toHaveCSS(
    "outline-style",
    "double",
  );
});
