import { defineConfig, type ViteUserConfig } from "vitest/config";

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

/** The preview asks the stand-in of our server, with a player who is signed in. */
async function standIn() {
  const frame = new URL("../tests/services/frame.mjs", import.meta.url).href;
  const { startServices } = await import(frame);
  const { address } = await startServices();
  const login = address("server", "/auth/login?allow=1&app_callback=http://127.0.0.1:1/");
  const { headers } = await fetch(login, { redirect: "manual" });
  const code = new URL(headers.get("location")!).searchParams.get("code");
  const exchange = { method: "POST", body: JSON.stringify({ code }) };
  const { token } = await (await fetch(address("server", "/api/v1/auth/exchange"), exchange)).json();
  return { "/server": { target: address("").slice(0, -1), headers: { Authorization: `Bearer ${token}` } } };
}

export default defineConfig(async ({ command, mode }): Promise<ViteUserConfig> => ({
  base: "/",
  plugins: [(await import(new URL("tools/notices.mjs", import.meta.url).href)).notices],
  esbuild: { jsx: "automatic", jsxImportSource: "preact" },
  server: {
    port: 1420,
    strictPort: true,
    fs: { allow: [".."] }, // the game's data lies beside this folder
    proxy: command === "serve" && mode !== "test" ? await standIn() : undefined,
  },
  build: {
    target: "es2022",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    ...(mode === "bundle" ? bundle : {}),
  },
  define: mode === "bundle" ? { "process.env.NODE_ENV": '"production"' } : {},
  // The first import of a large page takes seconds on a busy machine.
  test: {
    environment: "jsdom",
    include: ["tests/**/*.test.{ts,tsx}"],
    setupFiles: "tests/timers.ts",
    testTimeout: 60_000,
  },
}));
