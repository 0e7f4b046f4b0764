// Opens the built product with accounts that are full of sample data, to look at every screen.
import { join } from "node:path";
import { buildClient, installPackages, runTool } from "./install.mjs";

process.chdir(join(import.meta.dirname, ".."));
installPackages();
process.exit(buildClient() && runTool("tsx", ["tests/support/open-sample.ts"]) ? 0 : 1);
