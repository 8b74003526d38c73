/** Pull requests, through `gh`. Nothing else of the handoff leaves this machine. */
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { parseJsonOut } from '../../productCli/cliJsonOutput'

const FIELDS =
  'number,url,state,title,body,headRefName,createdAt,mergedAt,mergeCommit,commits,isDraft,headRefOid,files,mergeable,statusCheckRollup'
const FAILING = ['FAILURE', 'ERROR', 'CANCELLED', 'TIMED_OUT', 'ACTION_REQUIRED', 'STARTUP_FAILURE']
const PENDING = ['PENDING', 'QUEUED', 'IN_PROGRESS', 'EXPECTED', 'WAITING', '']

export type CodeHost = ReturnType<typeof createCodeHost>
export type PullRequest = ReturnType<typeof pullRequestOf>

export function createCodeHost(runProcessCapture: RunProcessCapture) {
  const gh = (cwd: string, args: string[], timeoutMs: number) =>
    runProcessCapture('gh', args, { cwd, timeoutMs, forceKillAfterMs: 1, maxOutput: Infinity, isTied: true })

  return {
    /** Null without an answer, which doesn't mean that there are no pull requests. */
    async listPullRequests(root: string): Promise<PullRequest[] | null> {
      const search = ['--state', 'all', '--limit', '40', '--search', 'pain in:body']
      const { ok, stdout } = await gh(root, ['pr', 'list', ...search, '--json', FIELDS], 30_000)
      const listed = ok && parseJsonOut(stdout)
      return Array.isArray(listed) ? listed.map(recordOf).map(pullRequestOf) : null
    },

    /** The host refuses if somebody has pushed since `head`. */
    mergePullRequest: (root: string, number: number, head: string) =>
      gh(root, ['pr', 'merge', `${number}`, '--merge', '--match-head-commit', head], 60_000),
  }
}

function pullRequestOf(listed: Fields) {
  const records = (name: string) => listOf(listed[name]).map(recordOf)
  return {
    number: Number(listed.number),
    url: textOf(listed.url) || null,
    state: textOf(listed.state) || null,
    title: textOf(listed.title),
    body: textOf(listed.body),
    branch: textOf(listed.headRefName),
    head: textOf(listed.headRefOid),
    createdAt: textOf(listed.createdAt) || null,
    mergedAt: textOf(listed.mergedAt) || null,
    mergeCommit: textOf(recordOf(listed.mergeCommit).oid) || null,
    isDraft: listed.isDraft === true,
    hasConflicts: listed.mergeable === 'CONFLICTING',
    paths: records('files').map(({ path }) => textOf(path)),
    checks: checksState(records('statusCheckRollup')),
    commits: records('commits').map(commit => ({
      oid: textOf(commit.oid),
      headline: textOf(commit.messageHeadline),
      body: textOf(commit.messageBody),
      time: Date.parse(firstText(commit, ['committedDate', 'authoredDate'])),
    })),
  }
}

function checksState(checks: Fields[]): 'failing' | 'pending' | 'ok' {
  const words = checks.map(check => firstText(check, ['conclusion', 'state', 'status']).toUpperCase())
  if (words.some(word => FAILING.includes(word))) return 'failing'
  return words.some(word => PENDING.includes(word)) ? 'pending' : 'ok'
}
