import { cpSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

// The output directory comes from scripts/build.mjs. Addresses begin at the root, because a browser may ask for any path.
export default defineConfig({
  root: fileURLToPath(new URL('src/window', import.meta.url)),
  base: '/',
  resolve: { tsconfigPaths: true },
  plugins: [react(), tailwind(), pdfFiles()],
  worker: { format: 'es' },
  build: { emptyOutDir: true, target: 'chrome120', chunkSizeWarningLimit: 4000, assetsInlineLimit: 0 },
});

/** What the reader of PDF files fetches while it reads: tables of characters, fonts and decoders. */
function pdfFiles(): Plugin {
  return {
    name: 'pdf-files',
    writeBundle({ dir }) {
      for (const folder of ['cmaps', 'standard_fonts', 'wasm']) {
        const source = fileURLToPath(new URL(`node_modules/pdfjs-dist/${folder}`, import.meta.url));
        cpSync(source, join(dir!, 'pdf', folder), { recursive: true });
      }
    },
  };
}
