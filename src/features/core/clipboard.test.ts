import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { clipboardFeature } from './clipboard'

test.each([
  ['a text', 'npm start', true, ['npm start']],
  ['a number', 42, true, ['42']],
  ['nothing', undefined, false, []],
  ['a text from a page that lost its trust', 'npm start', false, [], false],
])('copying %s', async (_what, text, answer, expected, isTrusted = true) => {
  const { bridge, tarquen } = fakeBridge()
  const copied: string[] = []
  clipboardFeature({
    bridge,
    clipboard: { writeText: text => copied.push(text) },
    isTrustedSender: () => isTrusted,
  })
  expect(await tarquen.copyText(text as string)).toBe(answer)
  expect(copied).toEqual(expected)
})
