/** `npm run bench [-- <area>…]`: what the application costs, beside the bare browser. */
import { root } from './root.mjs'
import { ensurePrograms, SCREEN_PROGRAMS, setUp } from './setUp.mjs'

// The boards that are switched off are measured too.
process.env.TARQUEN_ALL_SURFACES ??= '1'
await setUp()
if (process.platform === 'linux') ensurePrograms(SCREEN_PROGRAMS)
const esbuild = await import('esbuild')
const { importSource } = await import('./importSource.mjs')
/** @type {import('esbuild').BuildOptions} */
const common = { absWorkingDir: root, bundle: true }
await Promise.all([
  esbuild.build({
    ...common,
    entryPoints: ['tools/bench/echo.ts'],
    outdir: 'dist/bench',
    packages: 'external',
    platform: 'node',
    format: 'esm',
  }),
  esbuild.build({ ...common, entryPoints: ['test/page/echo.ts'], outfile: 'dist/bench/echoPreload.js' }),
])
await importSource('tools/bench/report.ts')
