/*
 * Checks on which side names are placed and which stars go without one when room runs out.
 */
import { expect, it } from "vitest";
import { placeNames } from "./placeNames";

const star = (id: string, x: number, degree = 1) => ({ id, label: `主题${id}`, x, y: 0, degree, radius: 5 });

it("puts a name to the right of its star, or to the left where the map or another name ends the room", () => {
  // Each name is 30 wide and starts 10 from its star. 甲 would end at 520, past the edge at 500. 丙
  // has the higher degree and chooses first; 乙 would run into its star.
  const names = placeNames([star("甲", 480), star("乙", 0), star("丙", 40, 2)], 10);
  const sides = [...names].map(([id, { dx, dy }]) => [id, Math.sign(dx), dy]);
  expect(sides).toEqual([
    ["丙", 1, 0],
    ["甲", -1, 0],
    ["乙", -1, 0],
  ]);
});

it("of many stars in one place names the largest, each on a line of its own", () => {
  const names = placeNames(
    Array.from({ length: 20 }, (_, index) => star(String(index), 0, index)),
    10,
  );
  expect([...names.keys()].slice(0, 3)).toEqual(["19", "18", "17"]);
  // Seven lines on two sides give at most fourteen places.
  expect(names.size).toBeLessThan(20);
  const places = [...names.values()].map(({ dx, dy }) => `${Math.sign(dx)} ${dy}`);
  expect(new Set(places).size).toBe(names.size);
});
