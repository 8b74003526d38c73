/** `npm run bench [-- <area>…]`: measures what the application costs, compared with the bare browser. */
import { root } from './root.mjs'
import { ensurePrograms, SCREEN_PROGRAMS, setUp } from './setUp.mjs'

// The views that are normally switched off are measured too.
process.env.TARQUEN_ALL_SURFACES ??= '1'
await setUp()
if (process.platform === 'linux') await ensurePrograms(SCREEN_PROGRAMS)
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
