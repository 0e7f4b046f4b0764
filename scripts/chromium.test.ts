/*
 * Checks which browser is chosen on each platform. The environment and the list of existing paths
 * are made up, so the outcome doesn't hang on what is installed.
 */
import { expect, test } from "vitest";
import { findChromium } from "./chromium.mjs";

const EDGE = "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe";
const OWN_CHROME = "/Users/li/Applications/Google Chrome.app/Contents/MacOS/Google Chrome";
const SHELL = "/usr/bin/chromium-headless-shell";

// Names are tried before folders: /opt/bin leads the PATH of the third row, yet the headless shell
// in /usr/bin wins over its chromium.
test.each([
  ["win32", { "ProgramFiles(x86)": "C:\\Program Files (x86)" }, [EDGE], EDGE],
  ["darwin", { HOME: "/Users/li", PATH: "/usr/bin" }, [OWN_CHROME], OWN_CHROME],
  ["linux", { PATH: "/opt/bin:/usr/bin" }, ["/opt/bin/chromium", SHELL], SHELL],
  ["linux", { PATH: "/usr/bin" }, ["/usr/bin/chromium"], "/usr/bin/chromium"],
  ["linux", { PATH: "/usr/bin", CHROMIUM: "/opt/mine" }, [SHELL, "/opt/mine"], "/opt/mine"],
  ["linux", { PATH: "/usr/bin" }, [], undefined],
])("%s with %j and %j takes %s", (platform, env, installed: string[], taken) => {
  expect(findChromium({ platform, env }, (path) => installed.includes(path))).toBe(taken);
});
