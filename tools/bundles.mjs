/**
 * Which sources are bundled into which files in dist/, except the page, which Vite builds, and the main process
 * (mainBuild.mjs).
 */
import { root } from './root.mjs'
import { scriptNames } from './scriptLinks.mjs'

/** Packages that can't be bundled, because they have a compiled part or look for one. */
export const external = [
  'better-sqlite3',
  '@homebridge/dbus-native',
  'x11',
  '@cursor/sdk',
  '@lydell/node-pty',
]

/**
 * The program that ends child processes with their parent. Code that starts such a child looks for it beside its own
 * file.
 */
const keeper = 'src/lib/base/process/keeper.js'
const chatSearchThread = 'src/lib/threads/search/chatSearchThread.ts'

/** @type {import('esbuild').BuildOptions} */
const common = {
  absWorkingDir: root,
  bundle: true,
  sourcemap: true,
  logLevel: 'warning',
}

/** @type {import('esbuild').BuildOptions} */
const forNode = {
  ...common,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  loader: { '.py': 'text', '.page.js': 'text', '.sealed.js': 'text' },
  external,
  // Older packages use `__filename`, and call require() for Node.js's own modules.
  banner: {
    js: [
      "import { createRequire as requireFor } from 'node:module'",
      "import { fileURLToPath as pathOfUrl } from 'node:url'",
      'const require = requireFor(import.meta.url), __filename = pathOfUrl(import.meta.url)',
    ].join('; '),
  },
}

/** @type {import('esbuild').BuildOptions} The main process of `npm run dev`, made anew at each change. */
export const developmentMain = {
  ...forNode,
  entryPoints: { 'main.development': 'src/main.ts' },
  outdir: 'dist',
  splitting: true,
  define: { __DEVELOPMENT__: 'true' },
}

/** @type {import('esbuild').BuildOptions} What runs without the main process, and lies beside it. */
export const helpers = {
  ...forNode,
  entryPoints: { keeper, chatSearchThread },
  outdir: 'dist',
}

/** @type {import('esbuild').BuildOptions} */
export const bridgeScript = {
  ...common,
  outdir: 'dist',
  entryPoints: {
    preload: 'bridge/preload.ts',
    menu: 'shell/page/menu/index.ts',
    hostedBoard: 'src/renderer/apps/whiteboard/hostedPageScript.ts',
  },
  platform: 'browser',
  format: 'iife',
  // Each document reads these scripts before it begins, so they have to be short.
  minify: true,
}

/**
 * Returns the build options for scripts. Each script is a single file: that starts fastest, and stays intact if a later
 * build replaces it.
 * @returns {import('esbuild').BuildOptions}
 */
export function scripts(entryPoints = scriptNames().map(name => `scripts/${name}.ts`)) {
  return { ...forNode, entryPoints: [...entryPoints, { in: keeper, out: 'keeper' }], outdir: 'dist/scripts' }
}
