/*
 * Checks when watchKeyboard reports an open keyboard, with single measurements against an upright
 * page of 390 by 800 and with a chain of three calls that hands on each returned baseline.
 */
import { expect, test } from "vitest";
import { watchKeyboard } from "./viewport";

const UPRIGHT = { width: 390, height: 800 };

test.each([
  { why: "the keyboard covers the page", now: { height: 480, innerHeight: 800 }, open: true },
  { why: "the keyboard shrinks the window", now: { height: 480, innerHeight: 480 }, open: true },
  {
    why: "the window shrinks without a field",
    now: { height: 480, innerHeight: 480, editing: false },
    open: false,
  },
  { why: "only the browser's bars appear", now: { height: 700, innerHeight: 700 }, open: false },
  {
    why: "the phone is turned while editing",
    now: { width: 844, height: 380, innerHeight: 380 },
    open: false,
  },
])("keyboard open is $open when $why", ({ now, open }) => {
  // The row is spread last and overrides only what differs. A height of 480 leaves 800 - 480 =
  // 320, above the limit of 140, while 700 leaves only 100.
  const measured = { ...UPRIGHT, editing: true, ...now };
  expect(watchKeyboard(UPRIGHT, measured).keyboardOpen).toBe(open);
});

test("the keyboard is noticed again after the phone was turned back", () => {
  const field = { innerHeight: 380, editing: true };
  const turned = watchKeyboard(UPRIGHT, { width: 844, height: 380, ...field });
  // From 844 to 390 the width jumps by 454, so the baseline starts anew at 800 instead of keeping
  // 380.
  const back = watchKeyboard(turned.baseline, { width: 390, height: 800, innerHeight: 800, editing: true });
  const typing = watchKeyboard(back.baseline, { width: 390, height: 480, innerHeight: 480, editing: true });
  expect(typing.keyboardOpen).toBe(true);
});
