import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { editorPage } from './editorPage'

const ODD = [
  '\ufeff---\ntitle: Odd --> <b>\n---',
  'Setext title\n===',
  '\n\nwrapped prose  \n   with a *break* and a [script](javascript:alert)',
  '***',
  '> a lazy\nquote',
  '> - quoted\n>   - and nested',
  '## Close\ntogether',
  '~~~~py\ncode\n\n~~~~',
  '    indented',
  '5. five\n    - [X] deep\n      and long\n    - [ ] [app](notes://open)\n\n6. six\n- other kind',
  '|a|b|\n|:-|-:|\n|1|2|3|',
  '<!-- note -->',
  '<details></div><textarea><img src=x onerror="window.ran=1"></details>',
  '<div class="md-cols">stray<div>a</div></div>',
  '<div class="md-cols">\n<div># Left\nwords</div>\n<div>- right</div>\n</div>',
  '\n  ```csv\n  a,b\n  ````',
  '![shot](../shot.gif) and ![again](../shot.gif)',
  ' \t\nThe end\n\n',
]
  .join('\n\n')
  .replaceAll('\n', '\r\n')
  .replace('title\r\n', 'title\n')

test('opening changes nothing and runs nothing, and a letter changes its line alone', async () => {
  const { page, open, call, type, draft, heard, surface } = await editorPage()
  await open(ODD)
  await surface.locator('img[src^="data:"]').nth(1).waitFor()
  expect(await call('readBack')).toBe(ODD)
  expect(await surface.locator('[onerror], textarea, a[href^="javascript"]').count()).toBe(0)
  expect(await page.evaluate('window.ran')).toBeUndefined()

  await call('select', null, 'The end')
  await type('{Alt+ArrowDown}')
  expect((await heard()).filter(([name]) => name === 'onChange')).toEqual([])
  await type('s')
  expect(await draft()).toBe(ODD.replace('The end', 'The ends'))
})

test('in real READMEs and changelogs, a letter changes one line, and undo gives back every byte', async () => {
  const { call, type, draft, surface } = await editorPage()
  const files = readdirSync('node_modules')
    .flatMap(name => ['README', 'readme', 'CHANGELOG'].map(file => `node_modules/${name}/${file}.md`))
    .filter(existsSync)
    .filter((_, index) => index % 5 === 0)
  expect(files.length).toBeGreaterThan(20)

  for (const file of files) {
    const text = readFileSync(file, 'utf8')
    await call('open', text)
    expect.soft(await call('readBack'), file).toBe(text)

    for (const kind of ['p', 'li']) {
      const line = surface
        .locator(`${kind}[data-md-raw]:not(:has(br, ul, ol))`)
        .filter({ hasText: /^.*\w.*$/ })
        .last()
      if ((await line.count()) === 0) continue
      await line.evaluate(element =>
        element.ownerDocument.getSelection().collapse(element, element.childNodes.length),
      )
      await type('ß')
      const lines = (await draft()).split('\n')
      const changed = lines.findIndex(each => each.includes('ß'))
      expect.soft(lines.toSpliced(changed, 1), file).toEqual(text.split('\n').toSpliced(changed, 1))
      await type('{Mod+z}')
      expect.soft(await draft(), file).toBe(text)
    }
  }
})

test('the page counts slides as the text does: front matter and empty stretches are none', async () => {
  const { open, call } = await editorPage()
  await open('---\na: 1\n---\n\n# A\n\n---\n\n***\n\n# B\n\n---')
  expect(await call('slideOfEachBlock')).toEqual([0, 0, 0, 1, 1, 1, 2])
})
