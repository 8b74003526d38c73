/** Following the run of a mission block by its receipt, up to the fields that its fence ends with. */
import type { MissionBlockResult } from '../../../types'
import { sleep } from '../../base/async/sleep'
import { MINUTE_MS } from '../../base/durations'
import { hasText, trimmedTextOf } from '../../base/json/fields'
import type { EmbedConfig } from '../markdown/embeds'

/** How long a run is followed, and how old a receipt may be to be taken up. A run itself stops after 90 s. */
const FOLLOW_CAP_MS = 5 * MINUTE_MS
const READ_EVERY_MS = 1000

export const isGoing = (status: unknown): boolean => status === 'queued' || status === 'running'

export interface RunFollower {
  readStatus: (runId: string) => Promise<MissionBlockResult>
  isWanted: () => boolean
  showStage: (stage: string) => void
}

/** Undefined when the block has gone meanwhile. */
export async function followRun(
  runId: string,
  { readStatus, isWanted, showStage }: RunFollower,
): Promise<EmbedConfig | undefined> {
  const interrupted = (error: string) => ({ status: 'interrupted', error })
  if (!runId) return interrupted('this run has no receipt to check')

  const deadline = Date.now() + FOLLOW_CAP_MS
  const read = () =>
    new Promise<MissionBlockResult | undefined>(resolve => {
      const timer = setTimeout(() => resolve(undefined), deadline - Date.now())
      // A failed read counts as a missing receipt.
      void readStatus(runId)
        .catch(() => undefined)
        .then(resolve)
        .finally(() => clearTimeout(timer))
    })
  const isMissing = (answer: MissionBlockResult) => !answer.ok && !answer.receiptPath && !answer.runId
  const missing = (answer?: MissionBlockResult) => interrupted(answer?.error || 'mission receipt is missing')
  const ending = (answer: MissionBlockResult) =>
    outcomeOf(answer, runId) ??
    (isMissing(answer) ? missing(answer) : interrupted('the run ended in an unknown state'))

  let answer = await read()
  if (!isWanted()) return
  if (!answer || isMissing(answer)) return missing(answer)
  if (!isGoing(answer.status)) return ending(answer)
  const isFresh = Date.now() - Date.parse(answer.updatedAt || answer.createdAt || '') <= FOLLOW_CAP_MS
  if (!isFresh) return interrupted('the run stopped while the editor was closed')

  while (isGoing(answer.status)) {
    showStage(answer.stage || (answer.status === 'running' ? 'Working' : 'Queued'))
    await sleep(READ_EVERY_MS)
    if (!isWanted()) return
    if (Date.now() >= deadline) return interrupted('the run outlived its time cap')
    answer = await read()
    if (!isWanted()) return
    if (!answer) return interrupted('the run receipt stopped answering')
  }
  return ending(answer)
}

function outcomeOf(answer: MissionBlockResult, runId: string): EmbedConfig | undefined {
  const { ok, status, output, receiptPath = '', verifier = null, budget = null, durationMs = 0 } = answer
  if (status === 'error' || status === 'interrupted')
    return { status, receiptPath, error: answer.error || 'mission did not finish' }
  if (status === 'done' && ok && hasText(output))
    return {
      status,
      runId: answer.runId || runId,
      receiptPath,
      output: output.trim(),
      verifier,
      budget,
      durationMs,
    }
}

/** A new mission's config, which carries on from `earlier`. */
export function followUpMission(note: string, earlier: EmbedConfig): EmbedConfig {
  const prompt = trimmedTextOf(earlier.prompt)
  const output = trimmedTextOf(earlier.output).slice(0, 2000)
  const parts = [
    note.trim(),
    `This continues an earlier mission in this doc.${prompt && `\nOriginal mission: "${prompt}"`}`,
    output && `Previous result (may be truncated):\n${output}`,
  ]
  return { prompt: parts.filter(Boolean).join('\n\n'), steerFrom: trimmedTextOf(earlier.runId) || undefined }
}
