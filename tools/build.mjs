/** Builds what `npm start` runs: into dist/ of the application folder, or of the folder named on the command line. */
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import * as esbuild from 'esbuild'
import * as vite from 'vite'
import { bridgeScript, helpers, scripts } from './bundles.mjs'
import { buildMainProcess } from './mainBuild.mjs'
import { root } from './root.mjs'

const dist = join(process.argv[2] ?? root, 'dist')

// Every build, even for a test run, contains the same page that people get.
process.env.NODE_ENV = 'production'

try {
  await Promise.all([
    buildMainProcess(dist),
    esbuild.build({ ...helpers, outdir: dist }),
    esbuild.build({ ...bridgeScript, outdir: dist }),
    buildScripts(),
    vite.build({ root, logLevel: 'warn', build: { outDir: join(dist, 'page') } }),
  ])
  removeOldParts()
} catch (error) {
  console.error(`The build failed. ${/** @type {Error} */ (error).message}`)
  process.exitCode = 1
}

/**
 * Builds the scripts, and writes a list of their sources, so that a script's start sees quickly whether it is up to
 * date.
 */
async function buildScripts() {
  const outdir = join(dist, 'scripts')
  const { metafile } = await esbuild.build({ ...scripts(), outdir, metafile: true })
  const sources = Object.keys(metafile.inputs).filter(file => !file.includes('node_modules/'))
  mkdirSync(outdir, { recursive: true })
  writeFileSync(join(outdir, '.sources'), ['package-lock.json', ...sources].join('\n'))
}

/** Deletes files of earlier builds after a week. Until then, a copy that is still running may load them. */
function removeOldParts() {
  const weekAgo = Date.now() - 7 * 24 * 60 * 60 * 1000
  for (const folder of [dist, join(dist, 'page/assets'), join(dist, 'scripts')])
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const file = join(folder, entry.name)
      if (entry.isFile() && statSync(file).mtimeMs < weekAgo) rmSync(file)
    }
}
