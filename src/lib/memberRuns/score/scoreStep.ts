/**
 * A member whose mission says `score: product` moves one line of the product score in each tick. No word of the engine
 * counts: its change is kept on two measurements, the changed files and, for a slow line, a test that it mends.
 */
import { messageOf } from '../../base/errors'
import type { Git } from '../../base/process/git'
import {
  type KeepDecision,
  keepDecision,
  PROTECTED_PATHS_TEXT,
  REPRO_TEST_FOLDER,
  rejection,
  usesProductScore,
} from '../../pains/productScore/keepPolicy'
import { measureProductScore, type ProductScore, scoreHistoryPath } from '../../pains/productScore/measure'
import type { ScoreLine, ScoreTarget } from '../../pains/productScore/scoreLines'
import { appendJsonLines } from '../../projects/ownFiles'
import { changesSince, type GitSnapshot, scoreGitSnapshot } from './gitEvidence'
import { measurementEdit } from './measurementEdit'
import { envForUntrustedCode, FREE_TEST_MARK, verifyRepro } from './reproProof'
import { type SettleRequest, settleScoreCopy } from './settleScoreCopy'

export interface ScoreStepNeeds {
  git: Git
  /** Measuring runs the project's own checks. Where they may not run, there is no score. */
  isTrusted: boolean
  /** The tick's environment. Checks and tests get only the harmless part of it. */
  env: NodeJS.ProcessEnv
  /** `telemetry.jsonl` in the data folder. */
  telemetryPath: string
}

export interface SelectRequest {
  /** The source to measure. */
  root: string
  /** The shared checkout, which holds the known failures, the history and the score file. */
  baselineRoot?: string
  missionText: string
}

export interface ScoreSelection {
  before: ProductScore & { targetId: string | null }
  line: ScoreTarget | null
  /** Takes the place of the tick's own choice of a target. */
  selection: { target: string; candidates: string[]; retried_set_aside: false; notice_lines: string[] }
}

export interface FinishRequest {
  /** The shared checkout. */
  root: string
  /** The copy that the engine worked in. */
  execRoot: string
  score: ScoreSelection
  gitBefore: GitSnapshot | null
}

export interface ScoreHistoryRow extends KeepDecision {
  measuredAt: string
  targetId: string | null
  before: ScoreLine[]
  after: ScoreLine[]
  changedFiles: string[]
  evidenceError: string | null
}

/** A receipt's `product_score`. */
export interface ScoreDecision extends KeepDecision {
  outcome: ScoreHistoryRow
  pushed?: boolean
  copyRemoved?: boolean
}

export type ScoreStep = ReturnType<typeof createScoreStep>

export function createScoreStep({ git, env: tickEnv, isTrusted, telemetryPath }: ScoreStepNeeds) {
  // The checks run the engine's code as well. All measurements of a tick go without credentials, so that they compare.
  const env = envForUntrustedCode(tickEnv)
  const measure = (root: string, baselineRoot: string) =>
    measureProductScore({ root, baselineRoot, telemetryPath, env })

  /** Null for a member that hasn't opted in; then nothing is read or written. */
  async function selectProductScore(request: SelectRequest): Promise<ScoreSelection | null> {
    const { root, baselineRoot = root, missionText } = request
    if (!isTrusted || !usesProductScore(missionText)) return null
    const measured = await measure(root, baselineRoot)
    const line = measured.target
    return { before: { ...measured, targetId: line?.id ?? null }, line, selection: selectionOf(line) }
  }

  /** Fails only when the history can't be written. */
  async function finishProductScore(request: FinishRequest): Promise<ScoreDecision> {
    const { before } = request.score
    // Without a second measurement the target is missing, which the policy rejects.
    const after = (await measure(request.execRoot, request.root).catch(() => null))?.lines ?? []
    const { decision, changedFiles, evidenceError } = await judge(request, after)
    const outcome: ScoreHistoryRow = {
      measuredAt: new Date().toISOString(),
      targetId: before.targetId,
      before: before.lines,
      after,
      changedFiles,
      ...decision,
      evidenceError,
    }
    await appendJsonLines(scoreHistoryPath(request.root), [outcome])
    return { ...decision, outcome }
  }

  async function judge({ execRoot, score, gitBefore }: FinishRequest, lines: ScoreLine[]) {
    try {
      if (!gitBefore) throw new Error('missing pre-run git snapshot')
      const { changedFiles, diff } = await changesSince(git, execRoot, gitBefore.head)
      const line = measurementEdit(diff)
      if (line)
        return { decision: { ...rejection('touches_measurement'), line }, changedFiles, evidenceError: null }
      const reproTest = score.line?.needsReproTest
        ? await verifyRepro(git, { execRoot, gitBefore, lineId: score.line.id, changedFiles, env })
        : null
      const decision = keepDecision(score.before, { lines, reproTest }, changedFiles)
      return { decision, changedFiles, evidenceError: null }
    } catch (error) {
      const decision = rejection('git_evidence_unavailable')
      return { decision, changedFiles: [], evidenceError: messageOf(error) }
    }
  }

  return {
    selectProductScore,
    scoreGitSnapshot: (root: string) => scoreGitSnapshot(git, root),
    finishProductScore,
    /** After the worktree's clean-up rule: pushes what is kept, removes the copy, and answers the completed decision. */
    settleScoreCopy: (request: SettleRequest) => settleScoreCopy(git, request),
  }
}

function selectionOf(line: ScoreTarget | null): ScoreSelection['selection'] {
  const target = line
    ? `Product score: ${line.id} (${line.label}), value ${line.value}, pass ${line.pass}. Make one small change.`
    : 'Product score: no measured unpassed target remains. Stop and record the missing measurement or exhausted targets.'
  const notice_lines = [
    'Product score rule: make one small change to the selected line, then stop for re-measurement.',
    `Do not edit ${PROTECTED_PATHS_TEXT}.`,
    'Fix what users actually hit. Changing how the number is counted (telemetry calls, turn outcome fields like ok, aborted, error) is rejected automatically.',
  ]
  if (line?.needsReproTest)
    notice_lines.push(
      `needsReproTest: true. Add one free CLI-only test at ${REPRO_TEST_FOLDER}${line.id}.test.mjs. It must fail against the pre-run source and pass after the change. The score stays pending until confirmed after a release.`,
      `The test counts only with the comment "${FREE_TEST_MARK}" in it.`,
    )
  return { target, candidates: [target], retried_set_aside: false, notice_lines }
}
