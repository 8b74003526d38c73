#!/usr/bin/env node
/**
 * Every link `scripts/<name>` points to this file, which runs the built script of that name. It loads anything else
 * only if that script is missing or older than its sources, to build it first.
 */
import { createRequire } from 'node:module'

// `import` would load everything that Node.js's own modules might ever need, which takes several milliseconds.
const { existsSync, readFileSync, statSync } = createRequire(import.meta.url)('node:fs')

const root = new URL('..', import.meta.url)
// Some scripts have a second link, `<name>.js`, for tools that run a script only under that name.
const name = process.argv[1]?.split('/').at(-1)?.replace(/\.js$/, '')
const built = new URL(`dist/scripts/${name}.js`, root)

if (!isFresh()) {
  const { ensurePackages } = await import('./packages.mjs')
  const { ensureBuild, ensurePath } = await import('./builds.mjs')
  ensurePath()
  await ensurePackages()
  await ensureBuild()
}
await import(built.href)

function isFresh() {
  const list = new URL('.sources', built)
  if (!existsSync(built) || !existsSync(list)) return false
  const builtAt = statSync(list).mtimeMs
  /** @type {string[]} */
  const sources = readFileSync(list, 'utf8').split('\n')
  return sources.every(file => statSync(new URL(file, root), { throwIfNoEntry: false })?.mtimeMs <= builtAt)
}
