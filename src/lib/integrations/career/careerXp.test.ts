import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { CAREER_LEDGER, careerLedger } from '../../../../test/fakes/nuvro/careerLedger'
import { nuvroCliAtWork } from '../../../../test/support/nuvroCliAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { localDayKey } from '../../base/text/localDay'
import { createCareerXp } from './careerXp'

function careerOf(ledgers: Record<string, unknown>, { project = 'work/garden' } = {}) {
  const home = temporaryFolder()
  const root = join(home, project)
  mkdirSync(root, { recursive: true })
  for (const [workspace, ledger] of Object.entries(ledgers)) {
    const file = join(home, workspace, CAREER_LEDGER)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, typeof ledger === 'string' ? ledger : JSON.stringify(ledger))
  }
  const { nuvroCli, tool } = nuvroCliAtWork(home)
  const career = createCareerXp({
    home: '/home/ann',
    collectionFolder: join(home, 'dedir'),
    workingFolder: '/',
    safeProjectPathAsync: async path => (path === root ? root : null),
    nuvroCli,
  })
  return { ...career, profile: () => career.buildCareerXpProfile(root), root, tool }
}

const proof = (title: string, accepted_at: string) => ({
  latest_accepted_proof: { title, accepted_at, reward: 5 },
})

test('started in the root of the disk, the strip adds up the verified ledgers of the collection folder', async () => {
  const today = localDayKey(Date.now())
  const { loadCareerXpCalendarSnapshot } = careerOf({
    'dedir/a': { ...careerLedger(1000, { [today]: 10, '2020-5-1': 3 }), today_xp: 99 },
    'dedir/b/c/d/e': { ...careerLedger(234, { [today]: 5, '2020-05-02': 7 }), metric_label: 'Sprouts' },
    'dedir/too/deep/for/the/search': careerLedger(1),
    'dedir/node_modules/x': careerLedger(1),
    'dedir/pending': { ...careerLedger(1), integrity: { status: 'pending' } },
    'dedir/damaged': '{"schema',
    elsewhere: careerLedger(1),
  })
  expect(await loadCareerXpCalendarSnapshot()).toMatchObject({
    metricLabel: 'Sprouts',
    totalXp: 1234,
    todayXp: 15,
    level: 2,
    nextLevelProgress: { nextLevel: 3, currentXp: 234, remainingXp: 766, percent: 23.4 },
    days: [
      { date: '2020-05-02', xp: 7 },
      { date: today, xp: 15 },
    ],
    verifiedWorkspaceCount: 2,
  })
})

test('the profile is what the tool says, after its banner and in either spelling', async () => {
  const { profile, root, tool } = careerOf({})
  const said = {
    career_xp: '2500',
    todayXp: null,
    next_level_progress: { nextLevel: 4 },
    ...proof('Beans', '2026'),
  }
  tool.answer({ 'xp status': { prints: `A new version is out\n${JSON.stringify(said)}` } })
  expect(await profile()).toMatchObject({
    source: 'nuvro-cli',
    totalXp: 2500,
    todayXp: 0,
    level: undefined,
    nextLevelProgress: { nextLevel: 4 },
    latestAcceptedProof: { label: 'Beans', xp: 5 },
  })
  expect(tool.calls()).toMatchObject([
    { args: ['xp', 'status', '--all', '--json', '--root', dirname(root), '--workspace', root] },
  ])
})

test.each([
  [{ prints: 'locked\n  again', status: 1 }, 'locked again'],
  [{ prints: '' }, 'Career XP did not return a readable profile.'],
])('when the tool answers %j, the ledgers beside the project stand in', async (answer, reason) => {
  const { profile, tool } = careerOf({
    'work/garden': { ...careerLedger(400), ...proof('Newer', '2026-02-01') },
    'work/shed': { ...careerLedger(600), ...proof('Older', '2026-01-01') },
    'work/forged': { ...careerLedger(9000), ...proof('Forged', '2027-01-01'), integrity_status: 'broken' },
  })
  tool.answer({ 'xp status': answer })
  expect(await profile()).toMatchObject({
    partial: true,
    totalXp: 1000,
    level: 2,
    integrityStatus: 'warnings',
    integrityNote: expect.stringContaining(`attestation. CLI fallback used: ${reason}`),
    latestAcceptedProof: { label: 'Newer', workspaceName: 'garden' },
    workspaces: [{ name: 'shed' }, { name: 'garden' }, { name: 'forged', included: false }],
  })
})

test('a project that the search passes over has its own ledger, and without any the profile fails', async () => {
  expect(await careerOf({ build: careerLedger(70) }, { project: 'build' }).profile()).toMatchObject({
    source: 'nuvro-local-projection',
    totalXp: 70,
    verifiedWorkspaceCount: 1,
  })
  expect(await careerOf({}).profile()).toMatchObject({
    ok: false,
    error: expect.stringContaining('unknown command'),
  })
})
