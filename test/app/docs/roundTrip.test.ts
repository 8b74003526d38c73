import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { isListBlock } from '../../../src/lib/docs/markdown/blocks'
import { parseMarkdownBlocks } from '../../../src/lib/docs/markdown/parseMarkdownBlocks'
import { blockSource } from '../../../src/lib/docs/markdown/serializeMarkdownBlocks'
import { editorPage } from './editorPage'

const ODD = [
  '---\ntitle: Odd --> <b>\n---',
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
  'The end\n',
]
  .join('\n\n')
  .replaceAll('\n', '\r\n')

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

test('in real READMEs, a letter changes one block, and undo gives back every byte', async () => {
  const { call, type, draft, surface } = await editorPage()
  const readmes = readdirSync('node_modules')
    .flatMap(
      name => ['README.md', 'readme.md'].map(file => `node_modules/${name}/${file}`).find(existsSync) ?? [],
    )
    .filter((_, index) => index % 4 === 0)
  expect(readmes.length).toBeGreaterThan(20)

  /** A list's markers and spaces are tidied by every save, so of a list it is the words that must stay. */
  const blocksOf = (text: string) =>
    parseMarkdownBlocks(text).map(block =>
      isListBlock(block) || block.type === 'quote'
        ? `${block.indent} ${blockSource({ ...block, marker: '-' }, 1)
            .replace(/^\s*[*+]/, '-')
            .replace(/\s+/g, ' ')
            .trim()}`
        : `${block.blanksBefore} ${blockSource(block)}`,
    )

  for (const file of readmes) {
    const text = readFileSync(file, 'utf8')
    await call('open', text)
    const before = blocksOf(text)
    expect.soft(blocksOf(await call('readBack')), file).toEqual(before)

    const paragraph = surface.locator(':scope > p[data-md-raw]').filter({ hasText: /\w/ }).last()
    if ((await paragraph.count()) === 0) continue
    await paragraph.evaluate(element =>
      element.ownerDocument.getSelection().collapse(element, element.childNodes.length),
    )
    await type('ß')
    const changed = blocksOf(await draft()).filter((block, index) => block !== before[index])
    expect.soft(changed, file).toEqual([expect.stringContaining('ß')])
    await type('{Mod+z}')
    expect.soft(await draft(), file).toBe(text)
  }
}, 120_000)

test('the page counts slides as the text does: front matter and empty stretches are none', async () => {
  const { open, call } = await editorPage()
  await open('---\na: 1\n---\n\n# A\n\n---\n\n***\n\n# B\n\n---')
  expect(await call('slideOfEachBlock')).toEqual([0, 0, 0, 1, 1, 1, 2])
})
