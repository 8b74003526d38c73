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
    // Each sheet that arrives later has the whole page styled anew.
    cssCodeSplit: false,
    rolldownOptions: {
      output: {
        // Fetching a small file costs more than its content, so the icons and helpers that views share are one.
        codeSplitting: {
          groups: [
            { name: 'first', tags: ['$initial'] },
            {
              name: 'controls',
              test: /lucide-react|@radix-ui|src\/renderer\/ui\/|src\/lib\/base\//,
              minShareCount: 2,
            },
          ],
        },
      },
    },
  },
  server: {
    host: '127.0.0.1',
    port: 5173,
    strictPort: true,
    // What was built lies there, and the demo's home folder.
    watch: { ignored: ['**/dist/**'] },
  },
})
