import { expect, test } from 'vitest'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { createExternalLinks } from './externalLinks'

test.each([
  [
    'a web link opens in Chrome',
    'https://nuvro.example/',
    0,
    ['-b com.google.Chrome https://nuvro.example/'],
  ],
  [
    'without Chrome it opens where every other link does',
    'https://nuvro.example/',
    1,
    ['-b com.google.Chrome https://nuvro.example/', 'https://nuvro.example/'],
  ],
  ['mail has a program of its own', 'mailto:ann@nuvro.example', 0, ['mailto:ann@nuvro.example']],
])('on a Mac, %s', async (_, link, status, expected) => {
  const opened: string[] = []
  const { openLink } = createExternalLinks({
    machine: fakeMac().machine,
    openExternal: async url => void opened.push(url),
    async runProcessCapture(_program, args) {
      opened.push(args.join(' '))
      return { ok: status === 0, status, stdout: '', stderr: '', error: '', timedOut: false, durationMs: 1 }
    },
  })
  expect(await openLink(link, 'chrome')).toBe(true)
  expect(opened).toEqual(expected)
})
