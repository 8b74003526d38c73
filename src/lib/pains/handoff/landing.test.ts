import { expect, test } from 'vitest'
import { hundredTurns, painsAtWork } from '../../../../test/support/painsAtWork'

const OWNER = 'devin-engine-owner'
const oid = (letter: string) => letter.repeat(40)
const commit = (
  letter: string,
  at = Date.now(),
  messageBody = 'Co-Authored-By: Bot <Agent@nuvro.example>',
) => ({
  oid: oid(letter),
  messageHeadline: 'Renew the token',
  messageBody,
  committedDate: new Date(at).toISOString(),
})

async function underReview(commits = [commit('a')]) {
  const pains = painsAtWork()
  pains.log(hundredTurns(Date.now(), 10))
  await pains.finder.run()
  const { id, task } = (await pains.handoff.load()).handoffs[0]!
  pains.gh.putPull({ number: 7, body: `Pain-Handoff: ${id}\n`, commits })
  await pains.handoff.sync()
  return {
    ...pains,
    id,
    ref: task!.ref,
    merges: () => pains.gh.calls().flatMap(args => (args[1] === 'merge' ? args.join(' ') : [])),
    /** Returns the steps of the next pass after this change of the pull request. */
    async after(changes: object = {}) {
      const before = pains.steps().length
      pains.gh.putPull({ number: 7, ...changes })
      await pains.handoff.sync()
      return pains.steps().slice(before)
    },
  }
}

test('a commit that arrives with the tick is reviewed again, and exactly that one lands', async () => {
  const { team, id, after, merges, handoff } = await underReview()
  team.switchOnAutoland()
  team.tick('validator', `[pain-review ${id} #7]`)
  expect(await after({ headRefOid: oid('b'), commits: [commit('a'), commit('b')] })).toEqual([
    'rereview_routed',
  ])
  expect(await after()).toEqual([])
  team.tick('validator', `[pain-rereview ${id} #7 bbbbbbbbb]`)
  expect(await after()).toEqual(['auto_merged'])
  expect(merges()).toEqual([`pr merge 7 --merge --match-head-commit ${oid('b')}`])
  expect(await after()).toEqual(['landed'])
  expect((await handoff.summary()).humanStepIns.total).toBe(0)
})

test("only the validator's pass on the task counts, after the last commit and unless it is blocked", async () => {
  const { team, ref, nuvro, after } = await underReview()
  const pass = (actor: string) => nuvro('task', 'review', ref, '--reward', '0', '--as', actor)
  await pass(OWNER)
  expect(await after()).toEqual([])
  await pass('validator-review')
  expect(await after({ commits: [commit('a', Date.now() + 60_000)] })).toEqual([])
  await nuvro('task', 'note', ref, 'block: it hides failures', '--as', 'validator')
  expect(await after({ commits: [commit('a', 0)] })).toEqual([])
  await pass('validator-review')
  expect(await after()).toEqual(['review_passed', 'merge_held'])
  expect(team.inbox('validator')).toMatch(new RegExp(`- \\[x\\] .*\\(passed on ${ref}\\)`))
})

test('a pass on the task lands neither an older commit that is pushed after it nor another pull request', async () => {
  const { team, gh, id, ref, nuvro, after, merges } = await underReview()
  const pass = () => nuvro('task', 'review', ref, '--reward', '0', '--as', 'validator-review')
  gh.putPull({ number: 8, body: `Pain-Handoff: ${id}`, headRefOid: oid('c'), commits: [commit('c', 0)] })
  await pass()
  expect(await after()).toEqual(['review_passed', 'merge_held'])
  team.switchOnAutoland()
  expect(await after({ headRefOid: oid('b'), commits: [commit('b', 0)] })).toEqual(['rereview_routed'])
  expect(await after({ state: 'CLOSED' })).toEqual(['review_routed'])
  expect(team.inbox('validator')).toContain(`- [ ] [pain-review ${id} #8]`)
  await pass()
  expect(await after()).toEqual(['review_passed', 'auto_merged'])
  expect(merges()).toEqual([`pr merge 8 --merge --match-head-commit ${oid('c')}`])
})

test('a passed pull request waits for every gate, and each wait is told once', async () => {
  const { team, gh, id, after, merges, handoff } = await underReview()
  const isHeld = async (changes: object, why: string) => {
    expect(await after(changes)).toEqual(['merge_held'])
    expect((await handoff.load()).handoffs[0]!.mergeHold).toBe(why)
  }
  team.tick('validator', `[pain-review ${id} #7]`)
  await isHeld({}, 'autoland is off')
  expect(await after()).toEqual([])
  team.switchOnAutoland()
  for (const path of ['src/Authz/a.ts', 'scripts/validate-all'])
    await isHeld({ files: [{ path: 'src/oauth.ts' }, { path }] }, `it touches a protected lane (${path})`)
  expect(await after({ files: [], statusCheckRollup: [{ conclusion: '', status: 'QUEUED' }] })).toEqual([])
  await isHeld(
    { statusCheckRollup: [{ status: 'QUEUED' }, { state: 'error' }] },
    'a check on the PR is failing',
  )
  await isHeld({ statusCheckRollup: [], headRefOid: '' }, 'GitHub did not report its head commit')
  expect(await after({ headRefOid: oid('a'), isDraft: true })).toEqual(['ready_asked'])
  expect(await after()).toEqual([])
  expect(await after({ isDraft: false, mergeable: 'CONFLICTING' })).toEqual(['update_asked'])
  expect(team.inbox(OWNER)).toContain(`- [ ] [pain-update ${id} #7] The validator passed PR #7. It conflicts`)
  expect(merges()).toEqual([])

  gh.answer({ 'pr merge': { fails: 'Head branch was modified.' } })
  expect(await after({ mergeable: 'MERGEABLE' })).toEqual(['auto_merge_failed'])
  gh.answer({ 'pr merge': { prints: '' } })
  expect(await after()).toEqual(['auto_merged'])
  expect(await after()).toEqual([])
})

test("a commit is a person's until a run explains it, even when it is rewritten away", async () => {
  const { team, after, steps, handoff } = await underReview([commit('a', Date.now(), '')])
  expect(steps()).toEqual(['filed', 'review_routed', 'step_in'])
  const run = { member: OWNER, at: new Date().toISOString(), seconds: 60 }
  team.project.write({ 'nuvro/team/runs.jsonl': JSON.stringify(run) })
  expect(await after()).toEqual(['step_in_retracted'])
  expect(await after({ commits: [commit('b', 0, '')] })).toEqual(['step_in'])
  expect(await after({ commits: [commit('a')] })).toEqual([])
  expect(await after({ state: 'CLOSED' })).toEqual(['review_closed'])
  expect(await handoff.summary()).toMatchObject({ humanStepIns: { fix: 1 }, current: [{ status: 'open' }] })
  expect(await after({ state: 'OPEN' })).toEqual(['review_routed'])
})
