/*
 * Checks what resolveSafeLink makes of an address: true is a page of the app, false a site
 * outside, undefined no link.
 */
import { expect, test } from "vitest";
import { resolveSafeLink } from "./resolveSafeLink";

test.each([
  ["/notes?note=1", true],
  ["https://example.com/a", false],
  ...[
    "javascript:alert(1)",
    "//example.com",
    "/notes/\\example.com",
    "/notes?\t",
    "/notes2",
    "/admin/ai",
    "https://a:b@example.com",
  ].map((url): [string, undefined] => [url, undefined]),
])("%j leads inside: %s", (url, internal) => expect(resolveSafeLink(url)?.internal).toBe(internal));
