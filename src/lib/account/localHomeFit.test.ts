import { expect, test } from 'vitest'
import { createLocalHomeFit } from './localHomeFit'

test('the on-device model fits when it fits in both of its places', async () => {
  const space: Record<string, number> = { '/home/ann/.tarquen/home-player': 9, '/disk/hub': 9 }
  const localHomeFit = createLocalHomeFit({
    home: '/home/ann',
    agentPathEnv: () => ({ HF_HOME: '/disk' }),
    inspectLocalHardware: async ({ storagePath }) => ({
      storagePath,
      chip: '',
      totalMemoryBytes: 8,
      freeDiskBytes: space[storagePath] ?? null,
    }),
    localModelCompatibility: ({ freeDiskBytes }) => ({
      compatible: Number(freeDiskBytes) > 5,
      reasons: Number(freeDiskBytes) > 5 ? [] : [{ code: 'disk', message: 'Free some space.' }],
      warnings: ['More memory is better.'],
    }),
  })
  expect(await localHomeFit()).toMatchObject({
    compatible: true,
    reasons: [],
    warnings: ['More memory is better.'],
  })
  space['/disk/hub'] = 1
  expect(await localHomeFit()).toMatchObject({ compatible: false, reasons: [{ code: 'disk' }] })
})
