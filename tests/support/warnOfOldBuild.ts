import { existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { listFiles } from "../../scripts/confusable-paths.mjs";

const BUILT_FROM =
  /^(src|common|public|ferrow)\/(?!.*\.test\.)|^(index\.html|vite\.config\.ts|package\.json)$/;

/** The tests run against what was built last, which may not be what the editor shows. */
export default function warnOfOldBuild() {
  if (process.env.TEST_CLIENT === "dev") return;
  const page = join(process.env.CLIENT_DIR || "dist", "index.html");
  if (!existsSync(page)) throw new Error("There is no build to test. Run: npm run build");
  const builtAt = statSync(page).mtimeMs;
  const newer = listFiles(".").find((path) => BUILT_FROM.test(path) && statSync(path).mtimeMs > builtAt);
  if (newer) console.warn(`The build is older than ${newer}. To test what you see, run: npm run build\n`);
}
