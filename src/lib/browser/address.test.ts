import { expect, test } from 'vitest'
import { normalizeUrl, restorableTabUrl } from './address'
import { resolveBrowserShortcut, withheldKeys } from './shortcuts'
import { sanitizeDownloadName } from './surface/downloadPaths'
import { plainChromeUserAgent } from './userAgent'

test.each([
  ['localhost:3000', 'http://localhost:3000/'],
  ['[::1]:3000', 'http://[::1]:3000/'],
  ['App.LOCALHOST./a', 'http://app.localhost./a'],
  ['http://me@App.localhost:80/index.html', null],
  ['127.0.0.1:8080/x', 'http://127.0.0.1:8080/x'],
  ['127.garden.example', 'https://127.garden.example/'],
  ['192.168.1.5:8080', 'https://192.168.1.5:8080/'],
  [' HTTP://Garden.example ', 'http://garden.example/'],
  ['//garden.example', 'https://garden.example/'],
  ['garden:3000', null],
  ['mailto:ann@garden.example', null],
  ['javascript:alert(1)', null],
  ['~/notes.md', null],
  ['C:\\Users', null],
  ['/etc/a.conf', null],
  ['half \ud83d', null],
  [undefined, null],
])('%j opens %j', (text, address) => expect(normalizeUrl(text)).toBe(address))

test('words are searched', () => {
  expect(normalizeUrl('what is 2+2?')).toMatch(/^https:.*\/search\?q=what%20is%202%2B2%3F$/)
})

test('of loopback pages only a project board is not opened again', () => {
  const pages = [
    '127.0.0.1:81/?projectBoard=1',
    '127.0.0.1:81/a?projectBoard=1',
    'localhost:81/?projectBoard=1',
  ]
  expect(pages.map(page => restorableTabUrl(page) !== null)).toEqual([false, true, true])
})

test('a download cannot name a place, and a site does not learn of the application', () => {
  expect(['..', '../a\\b\t.txt', undefined].map(sanitizeDownloadName)).toEqual([
    'download',
    '.._a_b.txt',
    'download',
  ])
  expect(plainChromeUserAgent('Mozilla/5.0 Nuvro-Desktop/1.2 Safari/537')).toBe('Mozilla/5.0 Safari/537')
})

test.each([
  [{ key: 'T', meta: true, shift: true }, 'reopen-tab'],
  [{ key: 'Tab', control: true, shift: true }, 'prev-tab'],
  [{ key: 'Tab', meta: true }, null],
  [{ key: '+', meta: true, shift: true }, 'zoom-in'],
  [{ key: '#', code: 'Backslash', control: true }, 'toggle-chat'],
  [{ key: 'а', code: 'KeyF', control: true }, 'find'],
  [{ key: '9', control: true }, 'switch-tab:9'],
  [{ key: '9', control: true, shift: true }, null],
  [{ key: 'w', meta: true, isAutoRepeat: true }, null],
  [{ key: 'Escape', shift: true }, null],
])('the key %j means %j', (key, action) =>
  expect(resolveBrowserShortcut({ type: 'keyDown', ...key })).toBe(action),
)

test('on a Mac, Option and an arrow stay with the text', () => {
  const key = { type: 'keyDown', key: 'ArrowLeft', alt: true }
  const on = (platform: string) => [
    resolveBrowserShortcut(key, platform),
    withheldKeys(platform).includes('alt+arrowleft'),
  ]
  expect([on('linux'), on('darwin')]).toEqual([
    ['back', true],
    [null, false],
  ])
})
