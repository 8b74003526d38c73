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
    folderTrust: { ...trustedFolder, mayStartTeam: async () => is.trusted },
  })
  /** How it went for the work that `meanwhile` happens to. */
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
    return started.ok ? 'begins' : (started.code ?? started.error.split(' for')[0])
  }
  return { root, is, start, write: (files: Record<string, string>) => writeTree(root, files) }
}

test.each<
  [Work['kind'], refusedFolder: string, noMoney: string, asleep: string, putToSleepMeanwhile: string]
>([
  ['loop', 'not_trusted', 'Spending is off', 'begins', 'away'],
  ['job', 'not_trusted', 'Spending is off', 'begins', 'away'],
  ['mission', 'not_trusted', 'Spending is off', 'begins', 'begins'],
  // The script asks for trust and money itself.
  ['tick', 'begins', 'begins', 'begins', 'away'],
  ['handoff', 'begins', 'begins', 'away', 'away'],
  ['keepWorking', 'begins', 'begins', 'away', 'away'],
])(
  'a %s in a refused folder: %s; without money: %s; of a sleeper: %s, of a new one: %s',
  async (kind, ...expected) => {
    const inRefusedFolder = withAda()
    inRefusedFolder.is.trusted = false
    const withoutMoney = withAda()
    withoutMoney.write({ '.nuvro/state/member-loops.json': SPENDING_OFF })
    const ofSleeper = withAda()
    ofSleeper.write({ [STOP]: '{}' })
    const ofNewSleeper = withAda()
    ofNewSleeper.write({ [STOP]: '{}' })
    utimesSync(join(ofNewSleeper.root, STOP), 1, 1)
    expect([
      await inRefusedFolder.start(kind),
      await withoutMoney.start(kind),
      await ofSleeper.start(kind),
      await ofNewSleeper.start(kind, () => ofNewSleeper.write({ [STOP]: '{}' })),
    ]).toEqual(expected)

    const ofLeaver = withAda()
    const remove = () => {
      ofLeaver.is.beingRemoved = true
    }
    expect([await ofLeaver.start(kind, remove), await ofLeaver.start(kind)]).toEqual(Array(2).fill('away'))
  },
)

test('a script that hangs keeps its member no longer than its time', async () => {
  const hang = "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)"
  expect(await withAda().start('tick', undefined, hang)).toBe('begins')
})
