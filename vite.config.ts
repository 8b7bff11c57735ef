import { defineConfig } from 'vite'

export default defineConfig({
  // The same files run from any folder of any server.
  base: './',
  build: { outDir: 'dist/window', emptyOutDir: true, target: 'chrome125', chunkSizeWarningLimit: 4000 },
  // A browser keeps the data under this address: on another port it would seem to be gone.
  preview: { port: 4170, strictPort: true },
})
