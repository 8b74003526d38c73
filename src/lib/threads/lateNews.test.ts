import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createThreadStore } from './threadStore'

/** As on a Mac, which tells of changed files some time after they have changed. */
vi.mock('node:fs', async original => ({
  ...(await original<typeof import('node:fs')>()),
  watch: () => Object.assign(new EventEmitter(), { close() {} }),
}))

test('a list follows our own changes before the system tells of them', async () => {
  const deleted = vi.fn()
  const store = createThreadStore({ dataFolder: temporaryFolder(), ...createFileQueue(), deleted })
  const save = (id: string) =>
    store.writeThread({ id, projectId: 'p1', title: id, createdAt: 1, updatedAt: 1, messages: [] })
  const ids = async () => (await store.listThreadsAsync('p1')).map(({ id }) => id).sort()
  await save('t1')
  expect(await ids()).toEqual(['t1'])
  await save('t2')
  expect(await ids()).toEqual(['t1', 't2'])
  expect(await store.deleteThreadFile('p1', 't1')).toBe(true)
  expect(await ids()).toEqual(['t2'])
  expect(deleted.mock.calls).toEqual([[{ projectId: 'p1', id: 't1' }]])
})
