/** The review of one run's evidence: what it left behind, how that was checked, and what to do with it. */

import type { NuvroTurnReceipt, TaskProjectionTask, TaskReview } from '../../../../types'
import { textOf } from '../../../base/json/fields'
import { clipText } from '../../../base/text/plainText'
import { pluralize } from '../../../base/text/pluralize'
import { taskDisplayRef, taskDisplayTitle } from '../../../tasks/taskDisplay'
import { clipPacketLine } from '../shared/text'
import type {
  TeamHubFilmRoom,
  TeamHubLoopStage,
  TeamHubRunInput,
  TeamHubRunState,
  TeamHubValidation,
} from '../types'
import { clipDiffLines, type ReceiptEvidence, receiptEvidence, shortReceiptPath } from './receiptEvidence'

type Artifact = [kind: TeamHubFilmRoom['artifactKind'], excerpt: string, ref: string]

const SHOWN_FILES = 8
const SHOWN_VALIDATORS = 4

export const buildFilmRoom = (...facts: ConstructorParameters<typeof FilmRoom>): TeamHubFilmRoom =>
  new FilmRoom(...facts)

/** Thousands of runs have a film room and few are read, so each line is worded on demand. */
class FilmRoom implements TeamHubFilmRoom {
  constructor(
    private run: TeamHubRunInput,
    private task: TaskProjectionTask | undefined,
    private validation: TeamHubValidation,
    private state: TeamHubRunState,
    private loopStage: TeamHubLoopStage,
  ) {}

  get status() {
    return this.validation.state
  }
  get artifactKind() {
    return this.artifact[0]
  }
  get artifactExcerpt() {
    return this.artifact[1]
  }
  get artifactRef() {
    return this.artifact[2]
  }
  get replayLines() {
    return filmRoomReplayLines(this.evidence, textOf(this.review?.proof))
  }
  get transcriptLine() {
    return transcriptLine(this.run, this.task)
  }
  get receiptLine() {
    return receiptLine(this.run.receipt)
  }
  get validatorLine() {
    return validatorLine(this.validation)
  }
  get tasteLine() {
    return tasteLine(this.run.receipt, this.review)
  }
  get testsLine() {
    return testsLine(this.evidence, this.task)
  }
  get riskLine() {
    return filmRoomRiskLine(this.validation)
  }
  get nextMove() {
    return filmRoomNextMove(this.validation, this.state, this.loopStage)
  }
  private get evidence() {
    return receiptEvidence(this.run.receipt)
  }
  private get review() {
    return this.task?.review ?? this.run.review
  }
  private get artifact() {
    return filmRoomArtifact(this.run, this.task, this.evidence, textOf(this.review?.proof), this.validation)
  }
}

/** The run's most concrete result. */
function filmRoomArtifact(
  run: TeamHubRunInput,
  task: TaskProjectionTask | undefined,
  { diff, files, output, failures }: ReceiptEvidence,
  proof: string,
  validation: TeamHubValidation,
): Artifact {
  const reference = run.receipt?.path || run.threadId || run.id
  if (diff.count)
    return ['diff', clipArtifactLines(['Structured diffs:', ...diff.lines].join('\n'), 14, 900), reference]
  if (files.length) return ['diff', clipArtifactLines(changedFilesText(files, output)), reference]
  if (output) return ['output', clipArtifactLines(output), reference]
  if (proof) return ['receipt', clipArtifactLines(proof), task?.id || run.id]
  if (failures.length) return ['receipt', clipArtifactLines(failures.join('\n')), run.receipt?.path || run.id]
  if (validation.state !== 'missing') return ['receipt', clipArtifactLines(validation.detail), reference]
  return ['none', 'No concrete proof artifact is attached yet.', task?.id || run.id]
}

function changedFilesText(files: string[], output: string): string {
  const lines = ['Changed files:', ...files.slice(0, SHOWN_FILES).map(file => `- ${file}`)]
  if (files.length > SHOWN_FILES) lines.push(`- +${files.length - SHOWN_FILES} more`)
  if (output) lines.push('Output:', ...clipDiffLines(output, 5))
  return lines.join('\n')
}

function clipArtifactLines(text: string, maxLines = 10, maxChars = 700): string {
  const excerpt =
    (text.includes('\n') ? clipDiffLines(text, maxLines).join('\n') : text.trim()) || 'No artifact text.'
  return clipText(excerpt, maxChars, '...')
}

function filmRoomReplayLines(
  { diff, files, output, validators, failures, toolLine }: ReceiptEvidence,
  proof: string,
): string[] {
  const lines: string[] = []
  if (diff.count) lines.push(`Replay: ${pluralize(diff.count, 'structured diff')} captured`)
  if (files.length) {
    const changed = `${pluralize(files.length, 'file')} changed${output && ' + output captured'}`
    lines.push(`${diff.count ? 'Files:' : 'Replay:'} ${changed}`)
  } else if (output) lines.push(`Replay: output captured - ${clipPacketLine(output, 110)}`)
  if (validators.length) {
    const more = validators.length > SHOWN_VALIDATORS ? ` +${validators.length - SHOWN_VALIDATORS}` : ''
    lines.push(`Validators: ${validators.slice(0, SHOWN_VALIDATORS).join(', ')}${more}`)
  }
  if (failures.length) lines.push(`Failures: ${firstFailures(failures, 140)}`)
  if (toolLine) lines.push(toolLine)
  if (proof) lines.push(`Review proof: ${clipPacketLine(proof, 140)}`)
  return lines
}

const firstFailures = (failures: string[], max: number) =>
  clipPacketLine(failures.slice(0, 2).join('; '), max)

function transcriptLine(run: TeamHubRunInput, task?: TaskProjectionTask): string {
  if (run.threadId) return `Transcript: ${run.threadId}`
  return task ? `Task ${taskDisplayRef(task)}: ${taskDisplayTitle(task, 44)}` : `Run: ${run.id}`
}

function receiptLine(receipt?: NuvroTurnReceipt | null): string {
  if (!receipt) return 'Receipt: missing'
  if (textOf(receipt.path)) return `Receipt: ${shortReceiptPath(textOf(receipt.path))}`
  const status = receipt.status || (receipt.success === false ? 'failed' : 'captured')
  return `Receipt: ${status}${receipt.score == null ? '' : ` score ${receipt.score}`}`
}

const validatorLine = ({ label, score }: TeamHubValidation) =>
  `Validator: ${label}${score == null ? '' : ` (${score})`}`

function tasteLine(receipt?: NuvroTurnReceipt | null, review?: TaskReview | null): string {
  if (receipt?.expectation?.label) return `Taste: ${clipPacketLine(receipt.expectation.label, 130)}`
  return review?.reward == null ? 'Taste: not judged yet' : `Taste: reward ${review.reward}`
}

function testsLine({ validators, failures }: ReceiptEvidence, task?: TaskProjectionTask): string {
  if (validators.length) return `Tests: ${validators.slice(0, 3).join(', ')}`
  if (failures.length) return `Tests: ${firstFailures(failures, 130)}`
  const verify = clipPacketLine(task?.metadata?.verify, 130)
  return verify ? `Tests: ${verify}` : 'Tests: no verifier attached'
}

function filmRoomRiskLine({ state, detail }: TeamHubValidation): string {
  if (state === 'failed') return `Risk: high - ${clipPacketLine(detail, 130)}`
  if (state === 'passed') return `Risk: low - ${clipPacketLine(detail, 130)}`
  return state === 'pending' ? 'Risk: waiting on proof' : 'Risk: unknown - no proof attached'
}

function filmRoomNextMove(
  validation: TeamHubValidation,
  state: TeamHubRunState,
  loopStage: TeamHubLoopStage,
): string {
  if (validation.state === 'failed') return 'Next: human reviews evidence and rejects, edits, or approves.'
  if (validation.state === 'pending' || state === 'running')
    return 'Next: wait for the run to finish, then validate.'
  if (validation.state === 'passed') return 'Next: clear, ship, or use as training signal.'
  if (loopStage === 'plan') return 'Next: attach a plan and verifier before execution.'
  return 'Next: attach proof before asking for judgment.'
}
