/** `npm run bench`: what the application costs, beside the bare browser. */
import { root } from './root.mjs'
import { setUp } from './setUp.mjs'

await setUp()
const esbuild = await import('esbuild')
await esbuild.build({
  absWorkingDir: root,
  entryPoints: ['tools/bench/report.ts'],
  outdir: 'dist/bench',
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm',
})
await import(new URL('../dist/bench/report.js', import.meta.url).href)
