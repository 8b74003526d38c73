import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

// The page of every window. Built, it has a folder to itself: the shell serves all that lies there.
export default defineConfig({
  plugins: [react()],
  base: './',
  define: process.env.TARQUEN_ALL_SURFACES === '1' ? { 'globalThis.__ALL_SURFACES__': 'true' } : {},
  build: {
    outDir: 'dist/page',
    emptyOutDir: false,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    // Its parts come from the disk, not over a network.
    chunkSizeWarningLimit: 2000,
  },
  server: {
    host: '127.0.0.1',
    port: 5173,
    strictPort: true,
    // What was built lies there, and the demo's home folder.
    watch: { ignored: ['**/dist/**'] },
  },
})
