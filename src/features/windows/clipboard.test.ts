import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { clipboardFeature } from './clipboard'

test.each([
  { what: 'a text', text: 'npm start', copied: ['npm start'] },
  { what: 'a number', text: 42, copied: ['42'] },
  { what: 'nothing', text: undefined, copied: [] },
  { what: 'a text from a page that lost its trust', text: 'npm start', copied: [], isTrusted: false },
  { what: 'a text that the system refuses', text: 'npm start', copied: [], isRefused: true },
])('copying $what', async ({ text, copied, isTrusted = true, isRefused = false }) => {
  const { bridge, tarquen } = fakeBridge()
  const onClipboard: string[] = []
  clipboardFeature({
    bridge,
    clipboard: {
      async writeText(text) {
        if (isRefused) throw new Error('no clipboard')
        onClipboard.push(text)
      },
    },
    isTrustedSender: () => isTrusted,
  })
  expect(await tarquen.copyText(text as string)).toBe(copied.length === 1)
  expect(onClipboard).toEqual(copied)
})
