/** Builds when the sources have changed, and only then. */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { root } from './root.mjs'

const buildReads = [
  'bridge',
  'public',
  'scripts',
  'shell',
  'src',
  'tools/build.mjs',
  'tools/bundles.mjs',
  'tools/mainBuild.mjs',
  'index.html',
  'package-lock.json',
  'package.json',
  'tsconfig.base.json',
  'vite.config.ts',
]

const copies = join(root, 'dist/copies')
const COPY_KEPT_MS = 2 * 60 * 60 * 1000

export function ensureBuild() {
  const note = join(root, 'dist/.built')
  const wanted = fingerprint(buildReads)
  if (existsSync(note) && readFileSync(note, 'utf8') === wanted) return
  build(root)
  writeFileSync(note, wanted)
}

/**
 * An application folder for these very sources: a build and a shell of its own, and links to everything else. It
 * appears whole and never changes, so tests that run from it go on undisturbed while somebody edits, builds or tests
 * beside them.
 */
export function ensureTestCopy() {
  const copy = join(copies, fingerprint(buildReads).slice(0, 12))
  if (!existsSync(copy)) makeCopy(copy)
  utimesSync(copy, new Date(), new Date())
  for (const name of readdirSync(copies)) {
    const lastUsed = statSync(join(copies, name), { throwIfNoEntry: false })?.mtimeMs ?? 0
    if (lastUsed < Date.now() - COPY_KEPT_MS) rmSync(join(copies, name), { recursive: true, force: true })
  }
  return copy
}

/** @param {string} copy */
function makeCopy(copy) {
  mkdirSync(copies, { recursive: true })
  const draft = mkdtempSync(`${copy}-`)
  build(draft)
  // The windows' hosts are served from there as they are, and have to fit the build.
  cpSync(join(root, 'shell'), join(draft, 'shell'), { recursive: true })
  for (const name of readdirSync(root))
    if (!['dist', 'shell'].includes(name) && !name.startsWith('.'))
      symlinkSync(join('../../..', name), join(draft, name))
  try {
    renameSync(draft, copy)
  } catch (error) {
    // Another run may have been quicker with the same sources.
    if (!existsSync(copy)) throw error
    rmSync(draft, { recursive: true })
  }
}

/**
 * In a process of its own: this one may become the application, and keeps what it loads.
 * @param {string} appPath
 */
function build(appPath) {
  // The page's bundler takes both for the end of a path.
  if (/[#?]/.test(root)) {
    console.error(`Nuvro can't be built in a folder with # or ? in its path: move it. It lies in ${root}`)
    process.exit(1)
  }
  const { status } = spawnSync(process.execPath, [join(root, 'tools/build.mjs'), appPath], {
    stdio: ['ignore', 2, 2],
  })
  if (status !== 0) process.exit(1)
}

/**
 * Names, sizes and times of what lies at these paths, tests apart, and the build's one setting.
 * @param {string[]} paths
 */
function fingerprint(paths) {
  const hash = createHash('sha256').update(process.env.TARQUEN_ALL_SURFACES ?? '')
  /** @param {string} path */
  const add = path => {
    if (/\.test\.tsx?$/.test(path)) return
    const entry = statSync(join(root, path), { throwIfNoEntry: false })
    if (entry?.isDirectory()) for (const name of readdirSync(join(root, path))) add(`${path}/${name}`)
    else hash.update(`${path} ${entry?.size} ${entry?.mtimeMs}\n`)
  }
  paths.forEach(add)
  return hash.digest('hex')
}
