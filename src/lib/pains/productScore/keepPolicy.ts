/** Who works on the product score, and which of their changes are kept. */
import { readFrontMatter } from '../../base/text/frontMatter'
import { measuredValue, type ScoreLine } from './scoreLines'

export interface KeepDecision {
  kept: boolean
  moved: boolean
  /** A "pending" change is kept, but only use after a release can confirm it. */
  status: 'kept' | 'pending' | 'rejected'
  reason: RejectionReason | 'target_improved' | 'confirm_after_release'
  /** For "touches_measurement": the file and the line in its diff. */
  line?: string
  /** For "pending": the path of the test. */
  reproTest?: string
}

type RejectionReason =
  | 'git_evidence_unavailable'
  | 'touches_measurement'
  | 'protected_file'
  | 'missing_target'
  | 'instant_regression'
  | 'needs_repro_test'
  | 'no_movement'

export interface ReproTest {
  path: string
  added: boolean
  beforePassed: boolean
  afterPassed: boolean
}

export const REPRO_TEST_FOLDER = 'tests/product-score/'

/** Whoever is judged may not change the files that judge. */
export const PROTECTED_PATHS_TEXT =
  'scripts/test-*, scripts/product-score.ts, src/lib/pains/productScore/, scripts/design-review.ts, or scripts/ship.ts'
const PROTECTED_PATH =
  /^(scripts\/test-|src\/lib\/pains\/productScore\/|(scripts\/(product-score|design-review|ship)|src\/lib\/productScore)(\.[cm]?[jt]s)?$)/

const REPRO_TEST_PATH = new RegExp(`^${REPRO_TEST_FOLDER}[\\w-]+\\.test\\.[cm]js$`)
const OPT_IN = /^score:\s*["']?product["']?\s*(#.*)?$/

export const usesProductScore = (missionText: string): boolean =>
  (readFrontMatter(missionText).block ?? '').split(/\r?\n/).some(line => OPT_IN.test(line))

export const rejection = (reason: RejectionReason): KeepDecision => ({
  kept: false,
  moved: false,
  status: 'rejected',
  reason,
})

export function keepDecision(
  before: { targetId: string | null; lines: ScoreLine[] },
  after: { lines: ScoreLine[]; reproTest?: ReproTest | null },
  changedFiles: string[],
): KeepDecision {
  if (changedFiles.some(isProtected)) return rejection('protected_file')
  const target = before.lines.find(line => line.id === before.targetId)
  if (!target || !after.lines.some(line => line.id === target.id)) return rejection('missing_target')

  const hasRegressed = (line: ScoreLine) =>
    measuredValue(line) !== null && (movement(line, after.lines) ?? -Infinity) < -line.minDelta
  if (before.lines.some(line => line.kind === 'instant' && line !== target && hasRegressed(line)))
    return rejection('instant_regression')

  if (target.kind === 'slow') {
    const test = after.reproTest
    return test && provesChange(test, changedFiles)
      ? { kept: true, moved: false, status: 'pending', reason: 'confirm_after_release', reproTest: test.path }
      : rejection('needs_repro_test')
  }
  return (movement(target, after.lines) ?? 0) >= target.minDelta
    ? { kept: true, moved: true, status: 'kept', reason: 'target_improved' }
    : rejection('no_movement')
}

/** Positive means better; null unless it was measured both times. */
function movement(line: ScoreLine, laterLines: ScoreLine[]): number | null {
  const later = laterLines.find(({ id }) => id === line.id)
  const [from, to] = [measuredValue(line), later ? measuredValue(later) : null]
  return from === null || to === null ? null : from - to
}

function isProtected(file: string): boolean {
  const path = file.replaceAll('\\', '/')
  return !path || path.split('/').includes('..') || PROTECTED_PATH.test(path.replace(/^\.\//, ''))
}

const provesChange = ({ path, added, beforePassed, afterPassed }: ReproTest, changedFiles: string[]) =>
  added && !beforePassed && afterPassed && changedFiles.includes(path) && REPRO_TEST_PATH.test(path)
