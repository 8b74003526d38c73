/** Why a member got no checkout of its own, as a sentence without its end mark. Pages use this too. */
import { textOf } from '../../base/json/fields'

export type IsolationFailureCode =
  | 'not_a_git_repo'
  | 'no_base_ref'
  | 'worktree_not_owned'
  | 'branch_not_owned'
  | 'worktree_add_failed'
  | 'operator_policy_sync_failed'

/** What git says tells more than the step at which it said it. */
const TOLD_BY_GIT: [error: RegExp, why: string][] = [
  [/git ENOENT/, 'Teammates keep their work with git, which is not installed on this computer'],
  [/dubious ownership/i, 'This folder belongs to another user of the computer, so git does not work in it'],
  [/no space left|ENOSPC/i, 'The disk is full'],
  [
    /'refs\/heads\/codex' exists/,
    'Teammates’ branches begin with “codex/”, which git can’t have beside your branch “codex”. Rename that one',
  ],
  [
    /permission denied|read-only file system|EACCES|EPERM|EROFS/i,
    'Teammates work in a folder beside the project, and you may not write there',
  ],
]

const BY_CODE: Record<IsolationFailureCode, string> = {
  not_a_git_repo: 'Teammates keep their work with git, and this folder is no git repository yet',
  no_base_ref: 'Teammates start from what was committed last, and nothing has been committed here yet',
  worktree_not_owned: 'The checkout in which this teammate worked is used for something else now',
  branch_not_owned: 'The branch for this teammate’s work is used for something else',
  worktree_add_failed: 'Git could not make a checkout for this teammate',
  operator_policy_sync_failed: 'The spending rules could not be copied into this teammate’s checkout',
}

/** What the person can do, where the reason itself doesn't say it. */
const WAYS_OUT: Partial<Record<IsolationFailureCode, string>> = {
  not_a_git_repo: 'Ask in a chat here to make it one and to commit what there is.',
  no_base_ref: 'Ask in a chat here to commit what there is.',
}

const REASON = 'worktree_isolation_failed:'

export const isolationFailureReason = (code: IsolationFailureCode) => `${REASON}${code}` as const

interface IsolationReceipt {
  reason?: unknown
  error?: unknown
}

/** Empty for a receipt of any other end. */
export function whyNotIsolated(receipt: IsolationReceipt): string {
  const code = codeIn(receipt)
  return code && (toldByGit(receipt) ?? BY_CODE[code] ?? BY_CODE.worktree_add_failed)
}

/** A sentence; empty when there is none to add. */
export function howToIsolate(receipt: IsolationReceipt): string {
  const code = codeIn(receipt)
  return (code && !toldByGit(receipt) && WAYS_OUT[code]) || ''
}

function codeIn({ reason }: IsolationReceipt): IsolationFailureCode | '' {
  const [start, code = ''] = textOf(reason).split(REASON)
  return start ? '' : (code as IsolationFailureCode)
}

const toldByGit = ({ error }: IsolationReceipt) =>
  TOLD_BY_GIT.find(([words]) => words.test(textOf(error)))?.[1]
