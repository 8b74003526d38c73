import { expect, test } from 'vitest'
import { ownRemoteDir } from './remoteDirs'

const work = (remoteDir: string) => ({ root: '/work/app', remoteDir })
const play = (remoteDir: string) => ({ root: '/play/app', remoteDir })

test.each([
  ['nobody is there', [], undefined, 'projects/app'],
  ['another folder came first', [play('projects/app')], undefined, 'projects/app-2'],
  ['it was there before', [play('projects/app'), work('projects/app-2')], undefined, 'projects/app-2'],
  [
    'it came first to a place that both use',
    [work('projects/app'), play('projects/app')],
    'projects/app',
    'projects/app',
  ],
  [
    'it came second to a place that both use',
    [play('projects/app'), work('projects/app')],
    'projects/app',
    'projects/app-2',
  ],
  ['it was renamed since', [], 'projects/old name', 'projects/old name'],
])('a folder’s place in the cloud when %s', (_, claims, saved, expected) =>
  expect(ownRemoteDir('/work/app', claims, saved)).toBe(expected),
)
