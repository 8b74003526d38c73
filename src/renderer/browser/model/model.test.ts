import { expect, test } from 'vitest'
import { suggestionsFor } from './addresses'
import { type PdfTabs, withPdfClosed, withPdfOpen } from './pdfTabs'
import { MAX_SITES, withImport, withVisit } from './savedSites'

const site = (name: unknown, title = '') => ({
  url: `https://${name}.example/`,
  title,
  host: `${name}.example`,
  visitedAt: 1,
})
const sites = (count: number) => Array.from({ length: count }, (_, at) => site(`s${at}`))

test.each([
  [0, 'Imported 5'],
  [2, 'Imported 3'],
  [5, 'Already imported'],
])('of five bookmarks, with %i saved before: "%s"', (saved, note) => {
  expect(withImport(sites(saved), { ok: true, bookmarks: sites(5) }, 2).note).toBe(note)
})

test('an import counts only what a full list kept', () => {
  const answer = { ok: true, bookmarks: [site('a'), site('b')] }
  const notes = [MAX_SITES - 1, MAX_SITES].map(count => withImport(sites(count), answer, 2).note)
  expect(notes).toEqual(['Imported 1', 'No room for more sites'])
})

test('a visit brings its site to the front, under the name of its front page', () => {
  const visited = withVisit(
    [site('a'), site('b', 'Beans')],
    { url: 'https://b.example/deep?q', title: 'Deep' },
    1,
  )
  expect(visited).toEqual([site('b', 'Beans'), site('a')])
})

test('suggestions hold every word, each page once, and a typed beginning comes first', () => {
  const pages = [site('seeds', 'Kale and beans'), site('kale'), site('kale'), site('beans')]
  expect(suggestionsFor('KA', pages)).toEqual([site('kale'), pages[0]])
  expect(suggestionsFor('beans kale', pages)).toEqual([pages[0]])
})

test('a PDF has one tab, and closing it shows the next, the one before, then the web', () => {
  let pdfs: PdfTabs = { tabs: [], activeId: null }
  for (const name of 'abcb') pdfs = withPdfOpen(pdfs, { rootPath: '/', filePath: name, fileName: name })
  const shown = []
  while (pdfs.activeId) {
    shown.push(pdfs.tabs.find(({ id }) => id === pdfs.activeId)?.fileName)
    pdfs = withPdfClosed(pdfs, pdfs.activeId)
  }
  expect([shown, pdfs.tabs]).toEqual([['b', 'c', 'a'], []])
})
