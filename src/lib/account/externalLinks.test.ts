import { expect, test } from 'vitest'
import { createExternalLinks } from './externalLinks'

test.each([
  ['a web link opens in Chrome', 'https://nuvro.example/', true, ['com.google.Chrome']],
  [
    'without Chrome it opens where every other link does',
    'https://nuvro.example/',
    false,
    ['com.google.Chrome', undefined],
  ],
  ['mail has a program of its own', 'mailto:ann@nuvro.example', true, [undefined]],
])('%s', async (_, link, hasChrome, expected) => {
  const asked: (string | undefined)[] = []
  const { openLink } = createExternalLinks({
    async openExternal(_url, options) {
      asked.push(options?.macApplication)
      if (options && !hasChrome) throw new Error('open could not open it (1).')
    },
  })
  expect(await openLink(link, 'chrome')).toBe(true)
  expect(asked).toEqual(expected)
})
