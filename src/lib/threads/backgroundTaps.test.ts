import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createThreadStore } from './threadStore'

test('chats that taps on the orb have left are put away, but for the latest of each name', async () => {
  const store = createThreadStore({ dataFolder: temporaryFolder(), ...createFileQueue() })
  const hoursAgo = (hours: number) => Date.now() - hours * 60 * 60_000
  for (const [id, title, hours] of [
    ['old', 'Weather', 49],
    ['first', 'What is next?', 3],
    ['second', 'what is NEXT', 2],
    ['nameless', '?', 1],
    ['nameless too', '!', 1],
  ] as const) {
    const thread = { id: `desk_p1_dovuvuru_bg_${id.replace(' ', '_')}`, projectId: 'p1', title, createdAt: 1 }
    await store.writeThread({ ...thread, updatedAt: hoursAgo(hours), messages: [] })
  }
  await store.writeThread({ id: 't1', projectId: 'p1', title: '', createdAt: 1, updatedAt: 1, messages: [] })

  const swept = await store.sweepDovuvuruBgEphemera('p1', await store.listThreadsAsync('p1'))
  expect([...swept].sort()).toEqual(['desk_p1_dovuvuru_bg_first', 'desk_p1_dovuvuru_bg_old'])
  const list = await store.listThreadsAsync('p1')
  expect(new Set(list.filter(({ archivedAt }) => archivedAt).map(({ id }) => id))).toEqual(swept)
  expect(await store.sweepDovuvuruBgEphemera('p1', list), 'not again so soon').toEqual(new Set())
})
