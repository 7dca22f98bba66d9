import { fileURLToPath } from 'node:url';
import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

// The output directory comes from scripts/build.mjs. Addresses are relative, so the page may lie under any path.
export default defineConfig({
  root: fileURLToPath(new URL('src/window', import.meta.url)),
  base: './',
  resolve: { tsconfigPaths: true },
  plugins: [react(), tailwind()],
  worker: { format: 'es' },
  build: { emptyOutDir: true, target: 'chrome120', chunkSizeWarningLimit: 4000, assetsInlineLimit: 0 },
});
