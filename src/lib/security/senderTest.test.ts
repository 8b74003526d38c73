import { expect, test } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { createSenderTest } from './senderTest'

type Window = ReturnType<typeof fakeWindow>

const frameIn = (parent: Window['mainFrame']) => ({ url: parent.url, parent, isDestroyed: () => false })

test.each<[string, (own: Window, other: Window) => Partial<Window['message']>, boolean]>([
  ['the main frame', () => ({}), true],
  ['a frame inside it that shows the same page', own => ({ senderFrame: frameIn(own.mainFrame) }), false],
  ['a page that no window has as its own', () => fakeWindow().message, false],
  ['a tab of the browser inside the application', (_, browser) => browser.message, false],
  ['a frame that has gone', () => ({ senderFrame: null }), false],
  [
    'a page that has moved on',
    own => Object.assign(own.mainFrame, { url: 'https://example.com' }) && {},
    false,
  ],
  [
    'a page that throws when it is looked at',
    own =>
      Object.assign(own.webContents, {
        isDestroyed() {
          throw new Error('Object has been destroyed')
        },
      }) && {},
    false,
  ],
])('a message is trusted by where it comes from: %s', (_, from, trusted) => {
  const [own, browser] = [fakeWindow(), fakeWindow()]
  const isTrustedSender = createSenderTest({
    windows: () => [own, browser],
    isTrustedRendererFrameUrl: address => address === 'file:///app/dist/index.html',
    isInAppBrowserWebContents: page => page === browser.webContents,
  })
  expect(isTrustedSender({ ...own.message, ...from(own, browser) })).toBe(trusted)
})
