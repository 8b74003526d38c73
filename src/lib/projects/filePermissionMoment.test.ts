import { expect, test } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import type { ChatEventEnvelope } from '../../types'
import { createFilePermissionMoment } from './filePermissionMoment'

function mac({ platform = 'darwin' as NodeJS.Platform, state = null as object | null } = {}) {
  const page = fakeWindow().webContents
  const sent: ChatEventEnvelope[] = []
  const line = { isUp: true }
  const { maybeEmitFilePermissionMoment } = createFilePermissionMoment({
    home: '/Users/ada',
    platform,
    permissionMoment: { readFilePermissionMomentState: async () => state },
    sendChatEvent: (_page, event) => line.isUp && sent.push(event) > 0,
    logTelemetry: () => {},
    now: () => 17,
  })
  const open = (path: string) => maybeEmitFilePermissionMoment(page, path, 'add_project')
  return { open, sent, line }
}

test('the first project in a protected folder brings the card, once, to a window that is there', async () => {
  const { open, sent, line } = mac()
  expect(await open('/Users/ada/code/site')).toBe(false)
  line.isUp = false
  expect(await open('/Users/ada/Documents/site')).toBe(false)
  line.isUp = true
  const answers = await Promise.all([open('/Users/ada/Documents/site'), open('/Users/ada/Desktop/shop')])
  expect(answers).toEqual([true, false])
  expect(sent).toEqual([
    {
      requestId: 'permission-moment-17',
      type: 'permission-moment',
      data: {
        event: 'tarquen:permission-moment',
        folder: 'Documents',
        deepLink: expect.stringContaining('Privacy_AllFiles'),
      },
    },
  ])
})

test.each([
  ['the person has dealt with it', { state: { fullDiskAccess: { seen: true } } }],
  ['the system guards no folders', { platform: 'linux' as const }],
])('no card comes when %s', async (_, situation) => {
  const { open, sent } = mac(situation)
  expect(await open('/Users/ada/Documents/site')).toBe(false)
  expect(sent).toEqual([])
})
