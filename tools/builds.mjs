/** Builds the application, but only if its sources have changed. */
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

const note = join(root, 'dist/.built')
const lastSeen = join(root, 'dist/.seen')

/** The page's bundler takes # and ? for the end of a path. */
export function ensurePath() {
  if (/[#?]/.test(root))
    leave(`Nuvro can't be built in a folder with # or ? in its path: move it. It lies in ${root}`)
}

export async function ensureBuild() {
  if (isAsLastSeen()) return
  const { fingerprint, seen } = look()
  await ensure({
    note,
    wanted: fingerprint,
    async make() {
      console.error(
        'Building Nuvro. This takes a few seconds, and only happens when its sources have changed.',
      )
      // An interrupted build leaves a mixture of files. Without the note, it isn't taken for a complete build, even if
      // the sources are changed back.
      rmSync(note, { force: true })
      await build(root)
    },
  })
  try {
    writeFileSync(lastSeen, [headOf(fingerprint), ...seen].join('\n'))
  } catch {
    // If this fails, the next start looks through all folders again.
  }
}

/**
 * Returns an application folder for exactly these sources: with a build and a shell of its own, and links to everything
 * else. It appears only when complete and never changes, so tests that run from it aren't disturbed while somebody
 * edits, builds or tests in the checkout.
 */
export async function ensureTestCopy() {
  const copy = join(copies, look().fingerprint.slice(0, 12))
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
  // The windows' hosts are served directly from this folder, and have to match the build.
  cpSync(join(root, 'shell'), join(draft, 'shell'), { recursive: true })
  for (const name of readdirSync(root))
    if (!['dist', 'shell'].includes(name) && !name.startsWith('.'))
      symlinkSync(join('../../..', name), join(draft, name))
  moveUnlessThere(draft, copy)
}

/**
 * Drops the draft if the folder is there already: another run with the same sources may have been quicker.
 * @param {string} draft
 * @param {string} folder
 */
export function moveUnlessThere(draft, folder) {
  try {
    renameSync(draft, folder)
  } catch (error) {
    if (!existsSync(folder)) throw error
    rmSync(draft, { recursive: true })
  }
}

/**
 * Builds in a process of its own: this process may become the application, and would keep the build tools in memory.
 * @param {string} appPath
 */
async function build(appPath) {
  if (await run(process.execPath, [join(root, 'tools/build.mjs'), appPath])) return
  leaveOnFullDisk()
  process.exit(1)
}

const MAY_BE_GONE = { throwIfNoEntry: false }

/** The build's only setting. */
const setting = () => process.env.TARQUEN_ALL_SURFACES ?? ''

/**
 * Looks at all files that the build reads, except tests. `fingerprint` covers the files' names, sizes and times; `seen`
 * also lists the folders.
 */
function look() {
  const hash = createHash('sha256').update(setting())
  /** @type {string[]} */
  const seen = []
  /** @param {string} path */
  const add = path => {
    if (/\.test\.tsx?$/.test(path)) return
    const entry = statSync(root + path, MAY_BE_GONE)
    const line = lineOf(path, entry)
    seen.push(line)
    if (entry?.isDirectory()) for (const name of readdirSync(root + path)) add(`${path}/${name}`)
    else hash.update(line)
  }
  buildReads.forEach(add)
  return { fingerprint: hash.digest('hex'), seen }
}

/**
 * Whether nothing has changed since the last look. This is quicker than reading all folders: if a file is added or
 * removed, its folder's time changes.
 */
function isAsLastSeen() {
  if (!existsSync(note) || !existsSync(lastSeen)) return false
  const [head, ...lines] = readFileSync(lastSeen, 'utf8').split('\n')
  return (
    head === headOf(readFileSync(note, 'utf8')) &&
    lines.every(line => {
      const path = line.slice(0, line.indexOf('\t'))
      return line === lineOf(path, statSync(root + path, MAY_BE_GONE))
    })
  )
}

/** @param {string} fingerprint */
const headOf = fingerprint => `${fingerprint} ${setting()}`

/**
 * @param {string} path
 * @param {import('node:fs').Stats | undefined} entry
 */
const lineOf = (path, entry) => `${path}\t${entry?.size}\t${entry?.mtimeMs}`
