import { defineConfig } from "vitest/config";

// The program carries the interface as split chunks. A downloaded interface is one script and one stylesheet,
// because a script that runs from a blob: address cannot import its neighbours.
const bundle = {
  outDir: "build",
  copyPublicDir: false,
  lib: {
    entry: "src/app-entry.tsx",
    formats: ["es" as const],
    fileName: () => "ui-bundle.js",
    cssFileName: "ui-bundle",
  },
  rollupOptions: { output: { inlineDynamicImports: true } },
};

export default defineConfig(({ mode }) => ({
  base: "/",
  esbuild: { jsx: "automatic", jsxImportSource: "preact" },
  server: { port: 1420, strictPort: true },
  build: {
    target: "es2022",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    ...(mode === "bundle" ? bundle : {}),
  },
  define: mode === "bundle" ? { "process.env.NODE_ENV": '"production"' } : {},
  test: { environment: "jsdom", include: ["tests/**/*.test.{ts,tsx}"] },
}));
