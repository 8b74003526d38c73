/** Why an action failed, and whether it is a failure at all, or work that the loop mustn't do. */
import { stripVTControlCharacters } from 'node:util'
import { messageOf } from '../../../base/errors'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'

interface FailureFacts {
  code?: string
  /** What the command-line tool printed. */
  stdout?: string
  stderr?: string
  missionResult?: Fields
}

export const actionFailure = (message: string, facts: FailureFacts): Error =>
  Object.assign(new Error(message), facts)

type SkipReason = 'needs_native_goal_start' | 'owner_not_member' | 'owner_asleep' | 'spend_limit'

const SKIP_REASONS = new Map<unknown, SkipReason>([
  ['native_goal_not_started', 'needs_native_goal_start'],
  ['requires_native_goal_start', 'needs_native_goal_start'],
  ['owner_not_member', 'owner_not_member'],
  ['owner_asleep', 'owner_asleep'],
  ['budget_exceeded', 'spend_limit'],
])

export function actionErrorDetails(failure: unknown) {
  const { stderr, stdout, code: ownCode, missionResult } = recordOf(failure)
  const message = messageOf(failure)
  const verdict = firstVerdict(stripVTControlCharacters([stderr, stdout, message].filter(Boolean).join('\n')))
  const code = verdict ? textOf(verdict.code) || 'requires_native_goal_start' : textOf(ownCode) || null
  const skipReason = SKIP_REASONS.get(
    verdict?.requires_native_goal_start === true ? 'requires_native_goal_start' : code,
  )
  return { message, code, skipReason, missionResult }
}

/** The tool's reason may stand anywhere in what it printed, also inside another object. */
function firstVerdict(text: string): Fields | undefined {
  for (const { index } of text.matchAll(/\{\s*"/g)) {
    const found = recordOf(jsonOf(balancedBraces(text, index)))
    if (typeof found.code === 'string' || found.requires_native_goal_start === true) return found
  }
}

/** The text from the brace at `start` to its closing one, or empty. */
function balancedBraces(text: string, start: number): string {
  let [depth, isInText] = [0, false]
  for (let index = start; index < text.length; index++) {
    const character = text[index]
    if (character === '\\') index++
    else if (character === '"') isInText = !isInText
    else if (!isInText && character === '{') depth++
    else if (!isInText && character === '}' && --depth === 0) return text.slice(start, index + 1)
  }
  return ''
}
