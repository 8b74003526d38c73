/** Runs in a page: names are typed into quick open, which has 50,000 files to choose from. */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { MarkdownQuickOpen } from '../../../src/renderer/docs/quickOpen/MarkdownQuickOpen'
import { rankQuickOpenDocs } from '../../../src/renderer/docs/quickOpen/rankQuickOpenDocs'
import '../../../src/renderer/look/theme.css'
import { untilPainted } from './untilPainted'

const WORDS = ['plan', 'meeting', 'research', 'notes', 'design', 'review', 'launch']

const files = Array.from({ length: 50_000 }, (_, number) => {
  const name = `${WORDS[number % 7]}-${WORDS[number % 5]}-${number}.md`
  const rel = `teams/${WORDS[number % 3]}/project-${number % 211}/${name}`
  return { path: `/Users/ann/work/${rel}`, rel, name }
})

async function measureQuickOpen(): Promise<number[]> {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const callbacks = { onQueryChange() {}, onPick() {}, onClose() {} }
  const show = (query: string) =>
    flushSync(() =>
      root.render(
        <MarkdownQuickOpen
          results={rankQuickOpenDocs(query, files, [])}
          query={query}
          loading={false}
          {...callbacks}
        />,
      ),
    )
  const keys: number[] = []
  for (const typed of ['meeting notes 4', 'teams/research/pr', 'review-plan-40'])
    for (let length = 0; length <= typed.length; length++)
      keys.push(await untilPainted(() => show(typed.slice(0, length))))
  if (!document.querySelector('[role="option"]')?.textContent?.startsWith('review-plan-40'))
    throw new Error('Nothing was found.')
  return keys
}

Object.assign(window, { measureQuickOpen })
