/**
 * `<origin/branch> <proof paths as JSON>`: prints everything that a reviewer sees of a checkout. Runs alone in the
 * sandbox.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { lstatSync, readFileSync, realpathSync } from 'node:fs'
import { isAbsolute, join, sep } from 'node:path'

const MAX_PACKET_BYTES = 512 * 1024
const LARGEST_FILE = 8 * 1024 * 1024
const LARGEST_INLINE = 64 * 1024
const MAP = 'nuvro/MAP.md'
const SETTINGS = [
  'core.hooksPath=/dev/null',
  'core.fsmonitor=false',
  'color.ui=never',
  'diff.noprefix=false',
  'diff.mnemonicPrefix=false',
]

/** @typedef {{ path: string, deleted?: true, bytes?: number, sha256?: string, text?: string, omitted?: string }} Entry */

const root = realpathSync('.')

try {
  const [target = '', proofPaths = '[]'] = process.argv.slice(2)
  const packet = JSON.stringify(readPacket(target, JSON.parse(proofPaths)))
  if (Buffer.byteLength(packet) > MAX_PACKET_BYTES)
    throw new Error('Complete review packet exceeds 512 KiB; split the repair')
  process.stdout.write(packet)
} catch (error) {
  process.stderr.write(/** @type {Error} */ (error).message)
  process.exitCode = 1
}

/** @param {string} target @param {string[]} proofPaths */
function readPacket(target, proofPaths) {
  if (!/^origin\/[\w./-]+$/.test(target) || target.includes('..')) throw new Error('Invalid protected branch')
  const identity = () => ['commit', 'tree'].map(kind => git('rev-parse', '--verify', `HEAD^{${kind}}`).trim())
  /** @param {string[]} options */
  const diffWith = (...options) =>
    git('diff', '--no-ext-diff', '--no-textconv', '--no-renames', ...options, `${target}...HEAD`, '--')
  /** @param {string[]} options */
  const names = (...options) =>
    diffWith('--name-only', ...options, '-z')
      .split('\0')
      .filter(Boolean)

  const [head, tree] = identity()
  const status = git('status', '--porcelain=v1', '--untracked-files=all')
  const diff = diffWith('--binary', '--unified=20')
  const [changed, added] = [names(), names('--diff-filter=A')]
  const files = changed.map(path => {
    const entry = readEntry(path)
    if (!added.includes(path) || entry.text === undefined || addedText(diff, path) !== entry.text)
      return entry
    const coverage = 'Complete added file, including every line, is in its diff section.'
    return { ...entry, text: undefined, textRef: { ref: '#/diff', path, coverage } }
  })
  /** @param {string} path */
  const evidence = path =>
    changed.includes(path) ? { path, ref: `#/files/${changed.indexOf(path)}` } : readEntry(path)
  const proofFiles = proofPaths.map(evidence)
  const map = lstatSync(join(root, MAP), { throwIfNoEntry: false }) ? evidence(MAP) : null
  if (identity().join() !== [head, tree].join()) throw new Error('Candidate changed during review capture')
  return { head, tree, status, diff, files, proofFiles, map }
}

/** @param {string} path @returns {Entry} */
function readEntry(path) {
  if (isAbsolute(path) || path.split('/').includes('..')) throw new Error('Unsafe changed file')
  const file = join(root, path)
  const found = lstatSync(file, { throwIfNoEntry: false })
  if (!found) return { path, deleted: true }
  if (!found.isFile()) throw new Error('Changed file is not a regular file')
  if (!realpathSync(file).startsWith(root + sep))
    throw new Error('Changed file is not a contained regular file')
  if (found.size > LARGEST_FILE) throw new Error('Changed file exceeds review reader bound')
  const bytes = readFileSync(file)
  if (bytes.includes(0)) throw new Error('Changed binary file requires a separate reviewer')
  const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  const entry = { path, bytes: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
  return bytes.length > LARGEST_INLINE
    ? { ...entry, omitted: 'Unmodified body omitted; complete patch with 20 lines of context is included.' }
    : { ...entry, text }
}

/**
 * The text of an added file according to the diff; undefined in any doubt.
 * @param {string} diff @param {string} path
 */
function addedText(diff, path) {
  const sections = diff.split(/(?<![^\n])(?=diff --git )/)
  const [section, twin] = sections.filter(text => text.startsWith(`diff --git a/${path} b/${path}\n`))
  if (!/^[\w./-]+$/.test(path) || !section || twin) return undefined
  const lines = section.replace(/\n$/, '').split('\n')
  const hunk = lines.findIndex(line => line.startsWith('@@ '))
  const [isWhole, count = '1'] = /^@@ -0,0 \+1(?:,(\d+))? @@/.exec(lines[hunk] ?? '') ?? []
  const [header, body] = [lines.slice(0, hunk), lines.slice(hunk + 1)]
  if (!isWhole || !header.includes('--- /dev/null') || !header.includes(`+++ b/${path}`)) return undefined
  const lacksNewline = body.at(-1) === '\\ No newline at end of file' && body.pop()
  if (body.length !== Number(count) || !body.every(line => line.startsWith('+'))) return undefined
  return body.map(line => line.slice(1)).join('\n') + (lacksNewline ? '' : '\n')
}

/** @param {string[]} args */
function git(...args) {
  const { status, stdout, stderr, error } = spawnSync(
    'git',
    ['--no-pager', ...SETTINGS.flatMap(setting => ['-c', setting]), ...args],
    {
      env: { ...process.env, GIT_OPTIONAL_LOCKS: '0' },
      encoding: 'utf8',
      timeout: 15_000,
      maxBuffer: MAX_PACKET_BYTES,
    },
  )
  if (status !== 0) throw new Error(stderr || error?.message || 'Sealed Git read failed')
  return stdout
}
