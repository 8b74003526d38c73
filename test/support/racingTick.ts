/**
 * The steps of a tick that guard money and work, without an engine: `racingTick <root> <member> <name> [step]`. It waits
 * for its turn, and is killed after the named step.
 */
import { appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createGit } from '../../src/lib/base/process/git'
import { acquireOperateLease } from '../../src/lib/memberRuns/lease/operateLease'
import { reserveSpend, settleSpend } from '../../src/lib/memberRuns/spend/spendLedger'
import { prepareMemberOperateWorktree } from '../../src/lib/memberRuns/worktree/prepareWorktree'

const [root = '', member = '', name = '', lastStep] = process.argv.slice(2)
const git = createGit(() => process.env)
const record = (event: string) => appendFileSync(join(root, '..', 'turns.log'), `${name} ${event}\n`)

function reached(step: string) {
  if (step !== lastStep) return
  record('ends')
  process.kill(process.pid, 'SIGKILL')
}

while (!(await acquireOperateLease({ root, member, maxWallSeconds: 60 })).acquired) await pause(50)
record('begins')
reached('lease')

const worktree = await prepareMemberOperateWorktree(git, { root, member })
if (!worktree.ok) throw new Error(worktree.error)
reached('worktree')

if ((await reserveSpend(root, member, name)).hold) throw new Error('The spend was held.')
writeFileSync(join(worktree.path, `${name}.md`), name)
reached('edit')

await git.gitOutput(worktree.path, ['add', '-A'])
await git.gitOutput(worktree.path, ['commit', '-m', name])
await settleSpend(root, member, name, 0.25)
record('ends')
