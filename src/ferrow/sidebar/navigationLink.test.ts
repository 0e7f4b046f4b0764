/*
 * Checks that the return path is carried from one settings page to the next, and that an unusable
 * one becomes "/mail".
 */
import { Settings } from "lucide-react";
import { expect, test } from "vitest";
import { navigationLink } from "./navigationLink";

const page = { title: "", url: "/settings/ai", icon: Settings, isSettingsPage: true };

// Each row holds `from`, the back button's target and the next page's link. "%E0" alone is not
// valid UTF-8, so it cannot be decoded.
test.each([
  [null, "/mail", "/settings/ai"],
  ["/mail/sent", "/mail/sent", "/settings/ai?from=%2Fmail%2Fsent"],
  ["//elsewhere.example", "/mail", "/settings/ai?from=/mail"],
  ["https://elsewhere.example/", "/mail", "/settings/ai?from=/mail"],
  ["/mail/%E0", "/mail", "/settings/ai?from=/mail"],
])("coming from %s, back is %s and a page is %s", (from, back, next) => {
  const place = { path: "/settings/privacy", category: null, from };
  expect(navigationLink({ ...page, isBackButton: true }, place)).toBe(back);
  expect(navigationLink(page, place)).toBe(next);
});
