/** Whether an approval's words cover this lane, everything that will be done to it, and nothing else. */
import { HUMAN_SOURCE, RESOLVED_REFERENCE } from '../../handoffs/laneApproval'
import type { Lane } from '../../lanes'
import { present } from '../../packet/wording'

interface Approval {
  text: string | null
  source: string | null
  ref: string | null
}

const MISSING_WITHOUT_TEXT = [
  'approval text',
  'human approval source',
  'approval reference',
  'lane id or PR number',
  'merge/deploy/live canary scope',
  'only',
]

const NEEDED_WORDS = {
  merge: /\bmerge\b/,
  deploy: /\bdeploy\b/,
  'live canary': /\bcanar(y|ies)\b/,
  only: /\bonly\b/,
}

export function approvalMatchesLaneScope(laneId: string, lane: Lane, { text, source, ref }: Approval) {
  const sourceCaptured = Boolean(text) && HUMAN_SOURCE.test(source ?? '')
  const refCaptured = RESOLVED_REFERENCE.test(ref ?? '')
  const missing = text
    ? present(
        !sourceCaptured && 'human approval source',
        !refCaptured && 'approval reference',
        ...missingWords(text.toLowerCase(), laneId, lane),
      )
    : MISSING_WITHOUT_TEXT
  return {
    captured: missing.length === 0,
    sourceCaptured,
    source,
    refCaptured,
    ref,
    ...(text && { approvalText: text }),
    missing,
  }
}

function missingWords(text: string, laneId: string, { prs }: Lane) {
  // Compares whole numbers: approving #670 doesn't approve #67.
  const namesPr = [...text.matchAll(/(?:#|pr )(\d+)/g)].some(([, number]) => prs.includes(Number(number)))
  return [
    !text.includes(laneId) && !namesPr && 'lane id or PR number',
    ...Object.entries(NEEDED_WORDS).map(([name, word]) => !word.test(text) && name),
  ]
}
