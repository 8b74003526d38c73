import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { purgeCachesWhenDue } from './cachePurge'

const NOW = Date.UTC(2026, 0, 20)
const daysAgo = (days: number) => NOW - days * 24 * 60 * 60_000

test.each([
  ['never purged', '', { first: true, versionChanged: false }],
  ['the record is cut short', '{"lastVer', { first: true, versionChanged: false }],
  ['six days ago', { lastCachePurgeMs: daysAgo(6), lastVersion: '2.0.0' }, null],
  [
    'eight days ago',
    { lastCachePurgeMs: daysAgo(8), lastVersion: '2.0.0' },
    { first: false, versionChanged: false },
  ],
  [
    'an older version',
    { lastCachePurgeMs: daysAgo(3), lastVersion: '1.9.0' },
    { first: false, versionChanged: true },
  ],
])('caches are cleared weekly and after an update: %s', async (_, lastPurge, purge) => {
  const folder = temporaryFolder()
  const file = join(folder, 'cache-purge.json')
  writeFileSync(file, typeof lastPurge === 'string' ? lastPurge : JSON.stringify(lastPurge))
  const steps: unknown[] = []
  await purgeCachesWhenDue({
    app: { getVersion: () => '2.0.0', getPath: () => folder },
    session: {
      defaultSession: {
        clearCache: async () => steps.push('pages'),
        clearCodeCaches: async () => steps.push('compiled scripts'),
      },
    },
    logTelemetry: (kind, fields) => steps.push({ kind, ...fields }),
    now: () => NOW,
  })
  expect(steps).toEqual(purge ? ['pages', 'compiled scripts', { kind: 'cache_purge', ...purge }] : [])
  if (purge)
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ lastCachePurgeMs: NOW, lastVersion: '2.0.0' })
})
