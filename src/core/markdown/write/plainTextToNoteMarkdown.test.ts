import { expect, test } from "vitest";
import { plainTextToNoteMarkdown } from "./plainTextToNoteMarkdown";

test.each([
  ["1、 第一项\n1、第一项", "1. 第一项\n1、第一项"],
  ["\t- a\n• b\n— c", "  - a\n- b\n- c"],
  ["一、总则\n第二章 方法", "## 一、总则\n## 第二章 方法"],
  ["3月15日\n3月15日 周会", "## 3月15日\n3月15日 周会"],
  ["a\n\n\n\nb\n \n", "a\n\nb"],
])("%j", (text, markdown) => expect(plainTextToNoteMarkdown(text)).toBe(markdown));
