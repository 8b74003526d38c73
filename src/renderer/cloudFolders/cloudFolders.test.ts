import { expect, test } from 'vitest'
import type { CloudFolderSyncResult, Project } from '../../types'
import { createCloudFolderView } from './cloudFolders'
import { mergedCloudFolderStatus } from './status'
import { lastSyncText, runningTime, sizeText, spaceText, stepLine } from './texts'

const cloudFolder = {
  computerId: 'team:acme',
  computerName: 'Acme',
  remoteDir: 'projects/a',
  syncedAt: 5,
  match: true,
  files: 3,
}
const project: Project = { id: 'p1', kind: 'local', name: 'a', path: '/a', addedAt: 1, cloudFolder }

function view(
  syncCloudFolder: () => Promise<CloudFolderSyncResult> = () => Promise.reject(new Error('gone')),
) {
  const folders = createCloudFolderView(
    {
      syncCloudFolder,
      detachCloudFolder: () => Promise.reject(new Error('gone')),
      listCloudComputers: async () => ({ ok: true, computers: [] }),
    },
    async () => {},
  )
  return { ...folders, status: () => mergedCloudFolderStatus(project, folders.state.getState().statuses.p1)! }
}

test('a sync that began elsewhere is followed step by step', () => {
  const { hear, status } = view()
  const lines = [
    { step: 'waking' },
    { step: 'awake' },
    { step: 'sending', total: 12 },
    { step: 'sent', files: 4 },
    { step: 'sent', files: 3 },
    { step: 'receiving' },
  ].map(progress => {
    hear({ projectId: 'p1', kind: 'progress', ...progress })
    return stepLine(status())
  })
  expect(lines).toEqual([
    'Starting your computer',
    'Reading your folder',
    'Sending 12 files',
    'Sending 4 of 12 files',
    'Sending 7 of 12 files',
    'Bringing back',
  ])
  hear({ projectId: 'p1', kind: 'result', result: { ok: false, files: 0 } })
  expect(status()).toMatchObject({
    phase: 'problem',
    error: 'The two sides do not match yet.',
    files: 0,
    computerName: 'Acme',
  })
})

test('a computer that is no longer offered leads to the choice, and the saved status shows again', async () => {
  const { sync, state, status } = view(async () => ({ ok: false, needsComputer: true, error: 'Not yours.' }))
  await sync(project)
  expect(state.getState().shown).toEqual({ projectId: 'p1', view: 'choice', reason: 'Not yours.' })
  expect(status().phase).toBe('match')
})

test('calls that fail outright are told', async () => {
  const { sync, detach, status } = view()
  await sync(project)
  expect(status()).toMatchObject({ phase: 'problem', error: 'The sync did not finish.' })
  await detach(project)
  expect(status()).toMatchObject({ error: 'Could not take it off the cloud.', files: 3 })
})

test('sizes and times', () => {
  expect([0, 999, 1.5e6, 2.34e9, 12.3e9].map(sizeText)).toEqual(['', '1 KB', '1.5 MB', '2.3 GB', '12 GB'])
  expect([spaceText(4000), spaceText(null, 2e9), spaceText(4000, 2e9)]).toEqual([
    '4 KB used',
    '2.0 GB',
    '4 KB of 2.0 GB',
  ])
  expect([59, 90, 3599, 86_399].map(seconds => lastSyncText(1, 1 + seconds * 1000))).toEqual([
    'just now',
    '2 min ago',
    '60 min ago',
    '24 hr ago',
  ])
  expect([runningTime(0, 75_000), runningTime(9, 0)]).toEqual(['1:15', '0:00'])
})
