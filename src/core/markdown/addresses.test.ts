/*
 * Checks which addresses lead to an upload and which a note may use.
 */
import { expect, test } from "vitest";
import { safeNoteUrl, uploadPathOf } from "./addresses";

// The file name must directly follow a whole uploads segment, so neither a subfolder nor
// "myuploads" matches.
test.each([
  ["/uploads/a.png", "/uploads/a.png"],
  ["uploads/a.png", "/uploads/a.png"],
  ["https://other.example/x/uploads/a.png#top", "/uploads/a.png"],
  ["/api/notes/images/a.png?retry=5", "/uploads/a.png"],
  ["/uploads/sub/a.png", undefined],
  ["/myuploads/a.png", undefined],
  ["/ferrow/api/uploads/a.png?user=3", undefined],
])("the upload path of %s", (url, path) => expect(uploadPathOf(url)).toBe(path));

test("addresses are accepted by their scheme and used trimmed", () => {
  expect(safeNoteUrl("  https://a.b/c ")).toBe("https://a.b/c");
  // URL parsing drops the line break in "java\nscript", so the scheme is still javascript and gets
  // refused.
  for (const url of [
    "a/b",
    "//a.b",
    "blob:https://a.b/1",
    "javascript:alert(1)",
    "java\nscript:alert(1)",
    "",
  ]) {
    expect(safeNoteUrl(url), url).toBe("");
  }
});
