import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { hundredTurns, painsAtWork, RED_TEST, rowsIn } from '../../../../test/support/painsAtWork'
import { DAY_MS } from '../../base/durations'

const OWNER = 'devin-engine-owner'
const merged = () => ({ state: 'MERGED', mergedAt: new Date().toISOString() })

function withFailingTurns() {
  const pains = painsAtWork()
  pains.log(hundredTurns(Date.now(), 10))
  return pains
}

test("a red test is filed, proven within the hour of its fix, and its owner gets the next; a longer id isn't confused", async () => {
  const { team, finder, handoff, gh, files, clock, steps } = painsAtWork({
    'scripts/test-voice.js': '',
    'scripts/test-voice-intents.js': RED_TEST,
  })
  const { date } = (await finder.maybeRun())!
  const [long, short] = [`ph-${date}-gate.voice-intents`, `ph-${date}-gate.voice`]
  gh.putPull({ number: 1, body: `Pain-Handoff: ${long}` })
  await handoff.sync()
  team.tick('validator', `[pain-review ${long} #1]`)
  gh.putPull({ number: 1, ...merged() })
  team.pushToMain({ 'scripts/test-voice-intents.js': '' })
  // The same owner's next pain, whose id is the beginning of the first one's.
  const [sweep] = rowsIn(files.sweeps)
  const notOk = [...(sweep!.notOk as object[]), { file: 'scripts/test-voice.js', status: 'fail' }]
  team.checkoutAt('/').write({ [files.sweeps]: JSON.stringify({ ...sweep, notOk }) })

  expect(await finder.syncHandoffs()).toMatchObject({
    closedWithoutHuman: 1,
    run: { proven: [long], filed: short },
  })
  expect(steps()).toEqual(['filed', 'review_routed', 'landed', 'proven', 'filed'])
  expect(team.inbox('voice-owner')).toMatch(
    /- \[ \] .*gate\.voice\] .*\n- \[x\] .*intents\] .*score 10 to 0, guard held\)\n$/,
  )

  gh.putPull({ number: 2, body: `Pain-Handoff: ${long}`, headRefName: `fix/${long}`, ...merged() })
  team.project.write({
    'nuvro/team/ROSTER.json': '{"active":["health-sentinel"]}',
    'nuvro/team/voice-owner/feedback.md': team.inbox('voice-owner').replace('[x]', '[ ]'),
  })
  clock.ahead = 1000
  expect(await finder.syncHandoffs()).toMatchObject({
    current: [{ status: 'open', pr: null }],
    run: { moved: [short] },
  })
  expect(team.inbox('voice-owner')).toMatch(/- \[x\] .*voice-owner is not on the active roster\)\n- \[ \] /)
  expect(team.inbox('health-sentinel')).toContain(`- [ ] [pain-handoff ${short}]`)
  expect(rowsIn(files.checks)).toHaveLength(1)
})

test('a fix that does not help goes back to its owner, and what people did is counted once', async () => {
  const { team, finder, handoff, gh, tool, clock, log } = withFailingTurns()
  const id = `ph-${(await finder.run()).date}-turns.engine_error`
  expect(tool.calls()[0]!.args.slice(0, 7).join(' ')).toBe(
    `task delegate Fix what hurts most today: Turns fail on engine or sign-in errors --to ${OWNER} --tag pain-handoff`,
  )
  gh.putPull({ number: 4, body: 'A pain', headRefName: `fix/${id}`, title: 'Renew', ...merged() })
  gh.putPull({ number: 5, body: 'The pain finder score of boot.slow went from 30 to 4.' })
  gh.putPull({ number: 3, body: 'Pain finder: boot.slow score 30 -> 4', createdAt: '2020-01-01T00:00:00Z' })
  const revision = {
    kind: 'fix',
    landing: { hash: 'f00', subject: 'Renew (#4)' },
    revised_by: [{ subject: 'Oops' }],
  }
  tool.answer({ 'improve revisions': { prints: { revisions: [revision] } } })
  expect((await finder.run()).loop).toMatchObject({
    landed: 1,
    humanStepIns: { total: 2, relay: 1, review: 1, fix: 1 },
  })
  expect((await handoff.load()).handoffs[0]!.checks).toEqual([])

  clock.ahead = 7.5 * DAY_MS
  log(hundredTurns(Date.now() + clock.ahead, 10))
  expect(await finder.verifyHandoff(id)).toMatchObject({ ok: false, outcome: 'waiting' })
  expect((await finder.run()).loop).toMatchObject({
    reopens: 1,
    humanStepIns: { events: 3 },
    run: { reopened: [id] },
  })
  expect(team.inbox(OWNER)).toContain(
    `- [ ] [pain-handoff ${id} reopened 1] Reopened: the score did not fall: 15 at`,
  )
  expect(tool.calls().map(({ args }) => args[1])).toContain('reopen')

  await expect(handoff.recordStepIn({ kind: 'nap' })).rejects.toThrow(
    'kind must be one of relay, review, fix',
  )
  expect((await handoff.recordStepIn({ ref: '#4', kind: 'fix' })).humanStepIns).toMatchObject({
    total: 2,
    fix: 2,
  })
})

test('without its tools and with a stopped owner, the pain still reaches a member; no file is lost', async () => {
  const { team, finder, handoff, gh, tool, files } = withFailingTurns()
  tool.fail({ 'task delegate': 'crashes' })
  gh.answer({ 'pr list': { fails: 'not signed in' } })
  team.project.write({
    [`.nuvro/state/member-loops/${OWNER}.stop.json`]: '{}',
    'nuvro/team/health-sentinel/feedback.md': '## Inbox\n<!-- newest first -->\n- [ ] Water the vines\n',
  })
  team.checkoutAt('/').write({
    [files.handoffs]: '{"schema":"tarquen.pain_handoffs.v2"}',
    // A lock left by a quit during a pass.
    [files.handoffLock]: JSON.stringify({ pid: spawnSync('true').pid }),
  })

  expect((await finder.run()).loop).toMatchObject({
    run: { prLookup: 'unavailable', reason: 'nothing_eligible' },
  })
  expect((await handoff.load()).handoffs).toMatchObject([
    { owner: 'health-sentinel', routedFrom: OWNER, task: null },
  ])
  expect(team.inbox('health-sentinel')).toMatch(
    /-->\n- \[ \] \[pain-handoff .* Verify: node \S+ ph-\S+\n- \[ \] Water/,
  )
  const aside = readdirSync(dirname(files.handoffs)).filter(name => name.includes('unreadable'))
  expect(aside.map(name => readFileSync(join(dirname(files.handoffs), name), 'utf8'))).toEqual([
    expect.stringContaining('v2'),
  ])
})

test('a young lock holds it back, an old one does not, and a pass that fails saves nothing', async () => {
  const { team, finder, files } = withFailingTurns()
  team.checkoutAt('/').write({ [files.handoffLock]: '' })
  utimesSync(files.handoffLock, 0, new Date(Date.now() - 9 * 60_000))
  expect((await finder.run()).loop).toMatchObject({
    filed: 0,
    skipped: 'another app instance holds the handoff lock',
  })
  utimesSync(files.handoffLock, 0, new Date(Date.now() - 11 * 60_000))
  mkdirSync(join(team.root, `nuvro/team/${OWNER}/feedback.md`))
  expect((await finder.run()).loop).toEqual({ error: expect.stringContaining('EISDIR') })
  expect([files.handoffs, files.handoffLock].filter(existsSync)).toEqual([])
})
