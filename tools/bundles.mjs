/** What becomes what in dist/: the main process, and the bridge script of every window. The page is Vite's. */
import { root } from './root.mjs'

/** Packages with a compiled part, which can't be bundled. */
const external = ['better-sqlite3']

/** @type {import('esbuild').BuildOptions} */
const common = {
  absWorkingDir: root,
  bundle: true,
  sourcemap: true,
  logLevel: 'warning',
}

/**
 * The main process. One file for what every start needs, further ones for what is imported on first use.
 * @param {{ development: boolean }} kind
 * @returns {import('esbuild').BuildOptions}
 */
export function mainProcess({ development }) {
  return {
    ...common,
    entryPoints: development
      ? { 'main.development': 'src/main.ts' }
      : { main: 'src/main.ts', findBrowser: 'shell/browser/findBrowser.ts' },
    outdir: 'dist',
    platform: 'node',
    target: 'node20',
    format: 'esm',
    splitting: true,
    external,
    // Bundled packages of the older kind ask for their file and call require() for Node.js's own modules.
    define: { __DEVELOPMENT__: String(development) },
    banner: {
      js: [
        "import { createRequire as requireFor } from 'node:module'",
        "import { fileURLToPath as pathOfUrl } from 'node:url'",
        'const require = requireFor(import.meta.url), __filename = pathOfUrl(import.meta.url)',
      ].join('; '),
    },
  }
}

/** @type {import('esbuild').BuildOptions} */
export const bridgeScript = {
  ...common,
  outfile: 'dist/preload.js',
  entryPoints: ['bridge/preload.ts'],
  platform: 'browser',
  format: 'iife',
}
