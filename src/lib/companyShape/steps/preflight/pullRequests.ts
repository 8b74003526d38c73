/** A pull request in the preflight's record, and what prevents merging an open one. */
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { present } from '../../packet/wording'

const TARGET_BRANCH = 'master'

export const PR_FIELDS =
  'number,title,state,baseRefName,headRefName,headRefOid,mergeCommit,mergedAt,mergeable,mergeStateStatus,statusCheckRollup,url'

const CLEAN_MERGE_STATES = ['CLEAN', 'HAS_HOOKS']
const GREEN_CHECK_STATES = ['SUCCESS', 'COMPLETED', 'PASSING']

export const summarizePr = (pr: Fields): Fields => ({
  number: pr.number,
  title: pr.title,
  url: pr.url,
  state: pr.state,
  targetBranch: pr.baseRefName,
  headBranch: pr.headRefName,
  headSha: pr.headRefOid,
  mergeSha: recordOf(pr.mergeCommit).oid || pr.mergeSha || null,
  mergedAt: pr.mergedAt || null,
  mergeable: pr.mergeable,
  mergeStateStatus: pr.mergeStateStatus,
  statusChecks: normalizeChecks(pr.statusCheckRollup),
  error: pr.error || null,
})

export const unreadablePr = (number: number, error: string): Fields => ({
  number,
  state: 'UNKNOWN',
  targetBranch: null,
  headSha: null,
  mergeable: 'UNKNOWN',
  mergeStateStatus: 'UNKNOWN',
  statusChecks: [],
  error,
})

export const wrongTargetBlocker = ({ number, targetBranch }: Fields): string | false =>
  targetBranch !== TARGET_BRANCH && `PR #${number} targets ${targetBranch || 'unknown'}, not master`

export const notOpenBlocker = ({ number, state }: Fields): string | false =>
  state !== 'OPEN' && `PR #${number} is not open (${state || 'unknown'})`

/** The status matches the words of the first two, to tell GitHub's "UNKNOWN" from a real obstacle. */
export function mergeBlockers({ number, mergeable, mergeStateStatus, statusChecks }: Fields): string[] {
  const nonGreen = listOf(statusChecks)
    .map(recordOf)
    .filter(({ state }) => !GREEN_CHECK_STATES.includes(textOf(state).toUpperCase()))
    .map(({ name, state }) => `${name}:${state}`)
  return present(
    mergeable !== 'MERGEABLE' && `PR #${number} mergeable is ${mergeable || 'unknown'}`,
    !CLEAN_MERGE_STATES.includes(textOf(mergeStateStatus)) &&
      `PR #${number} merge state is ${mergeStateStatus || 'unknown'}`,
    nonGreen.length > 0 && `PR #${number} has non-green checks: ${nonGreen.join(', ')}`,
  )
}

/** GitHub uses different field names for check runs and commit statuses. */
const normalizeChecks = (rollup: unknown) =>
  listOf(rollup)
    .map(recordOf)
    .map(check => ({
      name: firstText(check, ['name', 'context', 'workflowName', '__typename']) || 'unknown',
      state: firstText(check, ['state', 'conclusion', 'status']) || 'UNKNOWN',
      url: firstText(check, ['detailsUrl', 'url']) || null,
    }))
