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

const REASON = 'worktree_isolation_failed:'

export const isolationFailureReason = (code: IsolationFailureCode) => `${REASON}${code}` as const

/** Empty for a receipt of any other end. */
export function whyNotIsolated({ reason, error }: { reason?: unknown; error?: unknown }): string {
  const [start, code = ''] = textOf(reason).split(REASON)
  if (start || !code) return ''
  const told = TOLD_BY_GIT.find(([words]) => words.test(textOf(error)))?.[1]
  return told ?? BY_CODE[code as IsolationFailureCode] ?? BY_CODE.worktree_add_failed
}
