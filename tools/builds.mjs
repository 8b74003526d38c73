/** Builds when the sources have changed, and only then. */
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
} from 'node:fs'
import { join } from 'node:path'
import { ensure, leave, leaveOnFullDisk, run } from './ensure.mjs'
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

export async function ensureBuild() {
  const note = join(root, 'dist/.built')
  await ensure({
    note,
    wanted: fingerprint(buildReads),
    async make() {
      // Cut short, it leaves a mixture, also for whoever goes back to the sources of the build before.
      rmSync(note, { force: true })
      await build(root)
    },
  })
}

/**
 * An application folder for these very sources: a build and a shell of its own, and links to everything else. It
 * appears whole and never changes, so tests that run from it go on undisturbed while somebody edits, builds or tests
 * beside them.
 */
export async function ensureTestCopy() {
  const copy = join(copies, fingerprint(buildReads).slice(0, 12))
  if (!existsSync(copy)) await makeCopy(copy)
  utimesSync(copy, new Date(), new Date())
  for (const name of readdirSync(copies)) {
    const lastUsed = statSync(join(copies, name), { throwIfNoEntry: false })?.mtimeMs ?? 0
    if (lastUsed < Date.now() - COPY_KEPT_MS) rmSync(join(copies, name), { recursive: true, force: true })
  }
  return copy
}

/** @param {string} copy */
async function makeCopy(copy) {
  mkdirSync(copies, { recursive: true })
  const draft = mkdtempSync(`${copy}-`)
  await build(draft)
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
async function build(appPath) {
  // The page's bundler takes both for the end of a path.
  if (/[#?]/.test(root))
    leave(`Nuvro can't be built in a folder with # or ? in its path: move it. It lies in ${root}`)
  if (await run(process.execPath, [join(root, 'tools/build.mjs'), appPath])) return
  leaveOnFullDisk()
  process.exit(1)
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
