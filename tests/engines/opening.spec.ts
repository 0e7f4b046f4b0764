import { appears, expect, inEveryEngine, test } from "./test";

inEveryEngine(() => {
  test("the plain address opens at the first try for somebody who is signed out", async ({
    hands,
    backend,
  }) => {
    await hands.run(() => localStorage.clear());
    await hands.open(backend.origin);
    await appears(hands, "input[type=password]");
    const repair = () => [location.search, sessionStorage.getItem("desktop-startup-recovery")];
    expect(await hands.run(repair)).toEqual(["", null]);
  });
});
