/** The checks behind a result, in words. */

import { recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { pluralize } from '../../../base/text/pluralize'
import type { FeedCheck, FeedTaskCheck } from '../records'

/** Null after a later review or revision, of which the check says nothing. */
export function savedTaskCheck(value: unknown, projectPath: string, taskId: string): FeedTaskCheck | null {
  const task = recordOf(value)
  if (
    task.id !== taskId ||
    task.workspace_root !== projectPath ||
    (task.status !== 'review' && task.status !== 'done')
  )
    return null
  const metadata = recordOf(task.metadata)
  const result = recordOf(recordOf(metadata.feed).result)
  const { command, exit, passed, at, tail } = recordOf(result.check)
  const timeOf = (value: unknown) => Date.parse(textOf(value))
  const holds =
    Number.isInteger(exit) &&
    passed === (exit === 0) &&
    timeOf(at) <= timeOf(result.at) &&
    (!metadata.agent_reviewed_at || timeOf(result.at) >= timeOf(metadata.agent_reviewed_at)) &&
    (!metadata.human_revision_at || timeOf(at) > timeOf(metadata.human_revision_at))
  const line = trimmedTextOf(command)
  return holds && line ? { command: line, passed: exit === 0, at: textOf(at), tail: textOf(tail) } : null
}

export function testSuiteName(command: string): string | null {
  const last = command
    .split(/&&|;/)
    .at(-1)!
    .trim()
    .replace(/^(?:[A-Z\d_]+=\S*\s+)+/, '')
  const file = /^node\s+--test\s+(?:"([^"]+)"|'([^']+)'|([^\s;&|<>]+))$/.exec(last)?.slice(1).find(Boolean)
  const name = /(?:^|[/\\])([A-Za-z][\w-]{0,55})\.(?:test|spec)\.[cm]?[jt]sx?$/.exec(file ?? '')?.[1]
  return name ? capitalizeLabel(name.replace(/[-_]+/g, ' ')) : null
}

export function checkLabel({ name, passedCase, passedTests }: FeedCheck): string {
  const plain = [name, passedCase].find(isPlainName)
  if (plain) return capitalizeLabel(plain)
  if (isSavedCheck(name)) return 'Saved check'
  const suite = testSuiteName(name)
  if (passedTests) return pluralize(passedTests, `${suite ?? 'automated'} test`)
  return suite ? `${suite} tests` : 'Automated check'
}

export function checkPassedLine({ name, passedCase, passedTests }: FeedCheck): string {
  if (passedTests === 0) return 'The command finished with no passing tests'
  if (isPlainName(passedCase)) return `The test “${passedCase}” passed`
  const suite = testSuiteName(name)
  if (passedTests) return `${pluralize(passedTests, suite ? `${suite} test` : 'test')} passed`
  if (suite) return `The ${suite} test suite passed`
  if (isSavedCheck(name)) return 'The saved check passed'
  return isPlainName(name) ? `The check “${name}” passed` : 'The automated check passed'
}

export function checksSummary(checks: readonly FeedCheck[]): string {
  const passed = checks.filter(check => check.passed)
  const failed = checks.filter(hasFailed).length
  const open = checks.length - passed.length - failed
  // A result whose checks failed must not read as checked.
  if (passed.length === 0 && failed === 0) return 'The result was marked as checked.'
  if (checks.length === 2 && passed.filter(({ name }) => isPlainName(name)).length === 2)
    return `Both checks passed (${checks.map(({ name }) => `“${name}”`).join(' and ')}).`
  const parts = [
    passed[0] && (passed.length === 1 ? checkPassedLine(passed[0]) : `${passed.length} checks passed`),
    failed && `${pluralize(failed, 'check')} failed`,
    open && `${pluralize(open, 'check')} ${open === 1 ? 'is' : 'are'} still unconfirmed`,
  ]
  return `${new Intl.ListFormat('en').format(parts.filter(part => typeof part === 'string'))}.`
}

export const hasFailed = ({ name, passed }: FeedCheck): boolean => !passed && !isSavedCheck(name)

const isSavedCheck = (name: string) => /^(?:the )?saved check$/i.test(name)

const COMMAND =
  /[/\\=|&;<>$`]|(?:^|\s)--?\w|\.\w{2,3}\b|^(?:node|npm|npx|pnpm|yarn|bun|python3?|pytest|cargo|go|make|git|sh|bash|nuvro)\b/

const isPlainName = (name: string | null | undefined) =>
  !!name && name.length <= 80 && !COMMAND.test(name) && !isSavedCheck(name)
