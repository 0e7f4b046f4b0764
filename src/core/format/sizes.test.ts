/*
 * Pins the 1 KB floor and the switch to megabytes at exactly 2 ** 20 bytes.
 */
import { expect, test } from "vitest";
import { fileSize } from "./sizes";

test.each([
  [0, "1 KB"],
  [1536, "2 KB"],
  [2 ** 20 - 1, "1024 KB"],
  [2 ** 20, "1.0 MB"],
])("%i bytes", (bytes, text) => expect(fileSize(bytes)).toBe(text));
