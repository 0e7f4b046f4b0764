import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import packageJson from "./package.json" with { type: "json" };

export default defineConfig({
  plugins: [
    react(),
    tailwindcss(),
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
  },
  test: {
    include: ["{common,src,server}/**/*.test.{ts,tsx}"],
    environment: "node",
  },
});
