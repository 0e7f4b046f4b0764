import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { build, type Plugin, type Rolldown } from "vite";
import { defineConfig } from "vitest/config";
import packageJson from "./package.json" with { type: "json" };

/** Puts the code of `<script inline src="…">` into the page itself, for what must run before the first paint. */
const inlineScripts: Plugin = {
  name: "inline-scripts",
  transformIndexHtml: {
    order: "pre",
    async handler(html) {
      const [tag, entry] = /<script inline src="\/(.+?)"><\/script>/.exec(html) ?? [];
      if (!tag || !entry) return html;
      const [built] = (await build({
        configFile: false,
        logLevel: "warn",
        build: { write: false, copyPublicDir: false, lib: { entry, formats: ["iife"], name: "inline" } },
      })) as Rolldown.RolldownOutput[];
      return html.replace(tag, () => `<script>${built?.output[0].code.trim()}</script>`);
    },
  },
};

/**
 * Few files instead of one for each small module that two pages share. Everything else is split by the pages that
 * ask for it.
 */
const FILES = [
  // Stays the same from one release to the next, and so in the browser's cache.
  { name: "react", test: /node_modules[\\/](react|react-dom|react-router|scheduler)[\\/]/, priority: 2 },
  { name: "start", tags: ["$initial" as const], priority: 1 },
  { name: "icons", test: /node_modules[\\/]lucide-react[\\/]/, minShareCount: 2 },
  { name: "dates", test: /node_modules[\\/]date-fns[\\/]/, minShareCount: 2 },
];

export default defineConfig({
  plugins: [
    react(),
    tailwindcss(),
    inlineScripts,
    {
      name: "app-version",
      transformIndexHtml: (html) => html.replaceAll("%APP_VERSION%", packageJson.version),
    },
  ],
  resolve: { tsconfigPaths: true },
  build: {
    target: "es2022",
    sourcemap: true,
    chunkSizeWarningLimit: 800,
    rolldownOptions: {
      output: { codeSplitting: { groups: FILES } },
      // Nothing that whoever starts the product could mend.
      checks: { sourcemapBroken: false, ineffectiveChunkOptimization: false },
    },
  },
  test: {
    include: ["{common,src,server}/**/*.test.{ts,tsx}"],
    environment: "node",
  },
});
