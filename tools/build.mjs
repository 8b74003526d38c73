/** Builds the copy that `npm start` runs. */
import { readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import * as esbuild from 'esbuild'
import * as vite from 'vite'
import { bridgeScript, mainProcess } from './bundles.mjs'
import { root } from './root.mjs'

// Whoever builds, a test run too, gets the page that people get.
process.env.NODE_ENV = 'production'

try {
  await Promise.all([
    esbuild.build(mainProcess({ development: false })),
    esbuild.build(bridgeScript),
    vite.build({ root, logLevel: 'warn' }),
  ])
  removeOldParts()
} catch (error) {
  console.error(`The build failed. ${/** @type {Error} */ (error).message}`)
  process.exitCode = 1
}

/** Parts of earlier builds stay for a week, because a copy that still runs loads what it needs later from there. */
function removeOldParts() {
  const weekAgo = Date.now() - 7 * 24 * 60 * 60 * 1000
  for (const folder of [join(root, 'dist'), join(root, 'dist/assets')])
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const file = join(folder, entry.name)
      if (entry.isFile() && statSync(file).mtimeMs < weekAgo) rmSync(file)
    }
}
