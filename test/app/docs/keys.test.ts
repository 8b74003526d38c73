import { expect, test } from 'vitest'
import { editorPage } from './editorPage'

/** Each has a mark that no key may touch. */
const CLOSED = [
  '---\ntitle: mark0\n---',
  '```metric\n{"label":"mark1","value":"1"}\n```',
  '```chart\n{"title":"mark2","data":[{"label":"A","value":1}]}\n```',
  '```csv\nmark3,b\n1,2\n```',
  '<!-- mark4 -->',
  '<details><summary>mark5</summary>more</details>',
  '<div>mark6<script>1</script></div>',
  '```app\n{"slug":"mark7"}\n```',
]
const WORDS = [
  'word1 and',
  '- word2 and\n- [ ] word3 and',
  '> word4 and',
  '## word5 and',
  'word6 and',
  'word7 and',
  'word8 and',
]

const KEYS =
  'Backspace Delete Control+Backspace Control+Delete Tab Shift+Tab Enter ArrowUp ArrowDown ArrowLeft ArrowRight Home End w Space'.split(
    ' ',
  )

test('no key deletes, presses or enters what can’t be written in', async () => {
  const { page, call, draft } = await editorPage()
  const text = CLOSED.flatMap((block, index) => [block, WORDS[index] ?? 'the end']).join('\n\n')
  const marks = (from: string) => from.match(/mark\d|\[x\]/g)
  // The same keys at every run: a failure can be repeated.
  let seed = 7
  const next = (count: number) => {
    seed = (seed * 1103515245 + 12345) % 2 ** 31
    return Math.floor((seed / 2 ** 31) * count)
  }

  for (let round = 0; round < 12; round++) {
    await call('open', text)
    await call('select', null, `word${1 + next(8)}`)
    const pressed: string[] = []
    for (let count = 0; count < 12; count++) {
      pressed.push(KEYS[next(KEYS.length)]!)
      await page.keyboard.press(pressed.at(-1)!)
    }
    expect(marks(await draft()), pressed.join(' ')).toEqual(marks(text))
    expect(await page.evaluate('document.activeElement.isContentEditable'), pressed.join(' ')).toBe(true)
  }
})

test('Tab stays in the text, and Escape leaves it', async () => {
  const { page, surface, open, type, draft } = await editorPage()
  const text = 'last words\n\n- [ ] task\n\n```ask\n{"prompt":"Why"}\n```'
  await open(text.replace('words', 'words‹›'))
  await type('{Tab} and more')
  expect(await draft()).toBe(text.replace('words', 'words and more'))
  await page.getByText('Escape leaves it').waitFor()

  await type('{Escape}')
  expect(await surface.evaluate(text => text.contains(text.ownerDocument.activeElement))).toBe(false)
  await type('{Enter}!')
  expect(await draft()).toBe(text.replace('words', 'words and more!'))
})
