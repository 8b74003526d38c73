/** Lines for the engine's prompt that carry a goal from one run into the next, so that it goes on instead of starting over. */
import { type Fields, firstText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { pluralize } from '../../base/text/pluralize'
import { isOperateReceipt } from '../receipt/tickReceipt'

export interface NextRun {
  goalTitle?: string
  target?: string
  /** The member's worktree as it is now; an old receipt's file names may be out of date. */
  inspection?: WorktreeInspection | null
}

interface WorktreeInspection {
  ok?: boolean
  produced?: boolean
  /** Git's status records. */
  dirty?: readonly string[]
  commits_ahead?: number | null
}

const PATHS_SHOWN = 8

/** None unless the previous run worked on the same goal or target. */
export function memberContinuityLines(previous: unknown, next: NextRun = {}): string[] {
  const receipt = recordOf(previous)
  const status = textOf(receipt.status).toLowerCase()
  if (!isOperateReceipt(receipt) || !['operated', 'timed_out', 'failed'].includes(status)) return []
  const goesOn =
    isSameTitle(next.goalTitle, recordOf(receipt.active_goal).title) ||
    isSameTitle(next.target, firstText(receipt, ['selected_target', 'next_step']))
  if (!goesOn) return []

  const progress = oneLine(textOf(recordOf(receipt.reflection).summary), 300)
  const reason = oneLine(textOf(receipt.reason), 160)
  return present([
    'Continuity — this goal is already in motion from an earlier run:',
    progress && `- Most recent progress: ${progress}`,
    status === 'timed_out' && '- That run was cut off mid-work. Resume it exactly where it stopped.',
    status === 'failed' &&
      `- That attempt failed${reason && ` (${reason})`}. Fix or route around the failure instead of repeating the same attempt.`,
    ...interruptedWorkLines(receipt, next.inspection),
    '- Do NOT restart the goal, re-plan from scratch, or redo work that already landed. If the previous step is complete, take the next useful step toward the same goal.',
  ])
}

function interruptedWorkLines(receipt: Fields, inspection: NextRun['inspection']): string[] {
  if (!inspection?.ok || inspection.produced !== true) return []
  const paths = present(
    listOf(inspection.dirty).map(record => oneLine(record.replace(/^[ MADRCU?!]{1,2} /, ''), 240)),
  )
  const more = paths.length > PATHS_SHOWN ? ` (+${paths.length - PATHS_SHOWN} more)` : ''
  const ahead = numberOf(inspection.commits_ahead) ?? 0
  const work = present([
    paths.length > 0 &&
      `- Uncommitted changes in your checkout: ${paths.slice(0, PATHS_SHOWN).join(', ')}${more}. Inspect them before editing; continue from the saved work.`,
    ahead > 0 &&
      `- The member branch already carries ${pluralize(ahead, 'commit')} ahead of its base. Inspect them before doing more work.`,
  ])
  const output = oneLine(textOf(recordOf(receipt.agent).output).slice(-240), 240)
  return present([
    ...work,
    work.length === 0 &&
      '- The earlier run left work in your checkout. Inspect it before writing so nothing is duplicated.',
    output && `- Last captured output: ${output}`,
  ])
}

function isSameTitle(one: unknown, other: unknown): boolean {
  const title = oneLine(textOf(one), 180)
  return title !== '' && title === oneLine(textOf(other), 180)
}

const present = (lines: (string | false)[]) => lines.filter((line): line is string => Boolean(line))
