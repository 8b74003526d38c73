import { once } from 'node:events'
import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../test/support/trustedFolder'
import { createActiveRuns } from './loops/activeRuns'
import { createStartWork, type Work } from './startWork'

const STOP = '.nuvro/state/member-loops/ada.stop.json'
const SPENDING_OFF = '{ "members": { "ada": { "dailyCapUsd": 0 } } }'

function withAda() {
  const root = temporaryFolder()
  const memberRuns = createActiveRuns()
  const is = { trusted: true, beingRemoved: false }
  const startWork = createStartWork({
    isLocked: () => is.beingRemoved,
    folderTrust: {
      ...trustedFolder,
      mayStartTeam: async () => is.trusted,
      mayTeamWork: async () => is.trusted,
    },
  })
  /** How work went with `meanwhile` in its preparation. */
  async function start(kind: Work['kind'], meanwhile = () => {}, script = '') {
    const run =
      kind === 'mission'
        ? { kind, root, slug: 'ada', end() {} }
        : memberRuns.take({ kind, root, slug: 'ada' })!
    const started = await startWork(run, {}, async () => {
      meanwhile()
      const args = ['-e', script]
      return { command: process.execPath, args, env: process.env, longestSeconds: 0.5, graceMs: 100 }
    })
    if (started.ok) await once(started.child, 'close')
    expect(memberRuns.find(root, 'ada') === undefined || kind === 'handoff').toBe(true)
    return started.ok ? 'begins' : started.error.split(' ', 2).join(' ')
  }
  return { root, is, start, write: (files: Record<string, string>) => writeTree(root, files) }
}

/** How the refusals begin. */
const [DISTRUSTED, NO_MONEY, ASLEEP, REMOVED] = ['This team', 'Spending is', 'Ada was', 'Teammate is']

test.each<[Work['kind'], refusedFolder: string, noMoney: string, asleep: string, asleepMeanwhile: string]>([
  ['loop', DISTRUSTED, NO_MONEY, 'begins', ASLEEP],
  ['job', DISTRUSTED, NO_MONEY, 'begins', ASLEEP],
  ['mission', DISTRUSTED, NO_MONEY, 'begins', 'begins'],
  // The script asks for trust and money itself.
  ['tick', 'begins', 'begins', 'begins', ASLEEP],
  ['handoff', 'begins', 'begins', ASLEEP, ASLEEP],
  ['keepWorking', 'begins', 'begins', ASLEEP, ASLEEP],
])('a %s in a refused folder: %s; without money: %s; of a sleeper: %s, of a new one: %s', async (...row) => {
  const [kind, ...expected] = row
  const [inRefusedFolder, withoutMoney, ofSleeper, ofNewSleeper, ofLeaver] = Array.from(
    { length: 5 },
    withAda,
  )
  inRefusedFolder!.is.trusted = false
  withoutMoney!.write({ '.nuvro/state/member-loops.json': SPENDING_OFF })
  for (const sleeper of [ofSleeper!, ofNewSleeper!]) sleeper.write({ [STOP]: '{}' })
  utimesSync(join(ofNewSleeper!.root, STOP), 1, 1)
  expect([
    await inRefusedFolder!.start(kind),
    await withoutMoney!.start(kind),
    await ofSleeper!.start(kind),
    await ofNewSleeper!.start(kind, () => ofNewSleeper!.write({ [STOP]: '{}' })),
  ]).toEqual(expected)

  const leave = () => {
    ofLeaver!.is.beingRemoved = true
  }
  expect([await ofLeaver!.start(kind, leave), await ofLeaver!.start(kind)]).toEqual([REMOVED, REMOVED])
})

test('a script that hangs keeps its member no longer than its time', async () => {
  const hang = "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)"
  expect(await withAda().start('tick', undefined, hang)).toBe('begins')
})
