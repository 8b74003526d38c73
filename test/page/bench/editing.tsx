/** Runs in a page: a document of 1 MB is opened, and typed into in its middle. */
import { editor } from '../editor'
import { untilPainted } from './untilPainted'

const KEYS = 60

const section = (number: number) => `## Section ${number}

${'A sentence of the usual length, with **a word in bold** and nothing else to it. '.repeat(4)}See [the notes](https://example.com/${number}).

${'Prose that was wrapped by hand, as it is in many a file that people keep in git.\n'.repeat(4)}
- The first point, which names \`some.code\`
- The second point
  - and one below it

\`\`\`ts
const section = sections.find(each => each.number === ${number})
\`\`\`

${number % 5 ? '> A line that somebody said.' : '| Name | Count |\n| --- | --: |\n| One | 1 |\n| Two | 2 |\n\n- [ ] A task'}

`

async function measureEditing() {
  let text = ''
  let sections = 0
  while (text.length < 1024 * 1024) text += section(++sections)

  const opened = await untilPainted(() => editor.open(text))

  editor.select(undefined, `Section ${Math.round(sections / 2)}`)
  getSelection()!.anchorNode!.parentElement!.scrollIntoView({ block: 'center' })
  await new Promise(resolve => setTimeout(resolve, 1000))
  const keys: number[] = []
  for (let key = 0; key < KEYS; key++) keys.push(await untilPainted(() => type(key % 6 ? 'a' : ' ')))
  if (editor.draft().length !== text.trimEnd().length + 1 + KEYS) throw new Error('Not every key arrived.')
  return { opened, keys }
}

Object.assign(window, { measureEditing })

/** What the browser does for a key. */
function type(data: string): void {
  const field = document.activeElement!
  field.dispatchEvent(new KeyboardEvent('keydown', { key: data, bubbles: true }))
  field.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertText', data, bubbles: true }))
  document.execCommand('insertText', false, data)
}
