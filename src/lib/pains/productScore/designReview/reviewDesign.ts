/** Checks a source tree against the few undisputed design rules. Only reads, so it can run at any time. */
import { join, relative, resolve } from 'node:path'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import {
  duplicatedTokens,
  foreignAccents,
  hexLiterals,
  pureBlackOrWhite,
  TOKEN_FILES,
  tokensIn,
} from './colorRules'
import { allCaps, explanatoryCopy } from './copyRules'
import { type Finding, finding, type Severity } from './finding'
import { readSources, type SourceLine } from './sourceFiles'

export interface ReviewRequest {
  /** The project folder. */
  cwd: string
  /** A folder or one file. */
  root?: string
  signal?: AbortSignal
}

export type DesignReview = Awaited<ReturnType<typeof reviewDesign>>

const GLOBAL_STYLES = { file: 'src/globals.css', line: 1 }
const GLASS = /backdrop-blur|backdrop-filter\s*:/
const MOST_GLASS = 8
const MOST_GRADIENTS = 14

export async function reviewDesign({ cwd, root = 'src', signal }: ReviewRequest) {
  const rootPath = resolve(cwd, root)
  const scanRoot = relative(cwd, rootPath)
  const sources = await readSources(rootPath, cwd, signal)
  const lines = sources.flat()
  const tokenFiles = [join(cwd, 'src'), rootPath].flatMap(folder =>
    TOKEN_FILES.map(name => join(folder, name)),
  )
  const tokens = tokensIn((await Promise.all(tokenFiles.map(file => readTextOrEmpty(file)))).join('\n'))
  const literals = hexLiterals(lines)
  const findings = [
    ...(sources.length === 0 ? [emptyScan(scanRoot)] : []),
    ...allCaps(lines),
    ...duplicatedTokens(literals, tokens),
    ...foreignAccents(literals, tokens),
    ...pureBlackOrWhite(lines),
    ...tooMuchGlass(lines),
    ...tooManyGradients(await readTextOrEmpty(join(cwd, GLOBAL_STYLES.file))),
    ...explanatoryCopy(lines),
  ]
  const of = (severity: Severity) => findings.filter(found => found.severity === severity)
  const counts = { critical: of('critical').length, warn: of('warn').length, info: of('info').length }
  // Counts rules, not warnings: one deviation in two hundred places is still one.
  const warningRules = new Set(of('warn').map(({ rule }) => rule)).size
  return {
    kind: 'design-review',
    ts: new Date().toISOString(),
    scanRoot,
    filesScanned: sources.length,
    totalHexLiterals: literals.length,
    tokensKnown: tokens.size,
    score: Math.max(0, 100 - 25 * counts.critical - 4 * warningRules - counts.info),
    ok: counts.critical === 0,
    counts,
    findings,
  }
}

/** Not every project has these files. */

const emptyScan = (file: string) =>
  finding(
    'scan-empty',
    { file, line: 1 },
    'design-review scanned zero readable source files. Check --root and fail closed instead of writing a false clean receipt.',
    { filesScanned: 0 },
  )

function tooMuchGlass(lines: SourceLine[]): Finding[] {
  const count = lines.filter(({ raw }) => GLASS.test(raw)).length
  const message = `${count} backdrop-blur/glass surfaces (> ${MOST_GLASS}) — glassmorphism everywhere reads as AI slop; reserve glass for 1–2 hero moments.`
  return count > MOST_GLASS ? [finding('glass-density', GLOBAL_STYLES, message, { count })] : []
}

function tooManyGradients(styles: string): Finding[] {
  const count = styles.split('gradient').length - 1
  const message = `${count} gradient declarations in globals.css (> ${MOST_GRADIENTS}) — audit for decorative gradients.`
  return count > MOST_GRADIENTS ? [finding('gradient-density', GLOBAL_STYLES, message, { count })] : []
}
