import { expect, test, vi } from 'vitest'
import { leadsSomewhere, localFilePathFromHref, markdownLinkPath } from './linkTargets'
import { resolveMarkdownLink } from './resolveMarkdownLink'

test.each([
  ['file:///Users/a/clip.mp4', '/Users/a/clip.mp4'],
  ['FILE://localhost/Users/a/clip.mp4', '/Users/a/clip.mp4'],
  ['file://elsewhere/Users/a/clip.mp4', null],
  ['/Users/a/My%20Deck.key?x=1', '/Users/a/My Deck.key'],
  ['//host/a.key', null],
  ['/Users/a/folder', null],
  ['/Users/a/%zz.key', null],
  ['/Users/a%00/b.key', null],
  ['https://nuvro.example/a.pdf', null],
])('the file behind %s is %s', (href, path) => {
  expect(localFilePathFromHref(href)).toBe(path)
})

test.each([
  ['notes/plan.md#top', 'notes/plan.md'],
  ['../x.MD', '../x.MD'],
  ['/Users/a/x.md', '/Users/a/x.md'],
  ['https://nuvro.example/x.md', null],
  ['#x.md', null],
  ['C:\\x.md', null],
  ['%2Fetc/x.md', null],
  ['notes/plan.txt', null],
])('the document behind %s is %s', (href, path) => {
  expect(markdownLinkPath(href)).toBe(path)
})

test('only what can be opened is a link', () => {
  const links = ['/a/plan.md', 'plan.md', '/a/b.pdf', '/a/index.ts', '/a/run.sh#L4', 'index.ts']
  expect(links.filter(leadsSomewhere)).toEqual(['/a/plan.md', 'plan.md', '/a/b.pdf'])
})

const file = (path: string) => ({ path, rel: path, name: path.split('/').at(-1)! })
const outside = 'That link points outside this project.'
const ambiguous = 'Use the project-relative path to choose the right copy of this file.'

test.each<[link: string, files: string[], truncated: boolean, answer: string]>([
  ['a/./b/../c.md', [], false, '/p/a/c.md'],
  ['../../x.md', [], false, outside],
  ['README.md', ['/p/a/README.md', '/p/b/README.md'], false, ambiguous],
  ['README.md', ['/p/a/README.md', '/p/README.md'], true, '/p/README.md'],
  ['README.md', ['/p/a/README.md', '/other/README.md'], false, '/p/a/README.md'],
  ['README.md', ['/p/a/README.md'], true, ambiguous],
  ['README.md', [], false, '/p/README.md'],
])('%s among %j', async (link, paths, truncated, answer) => {
  const listMarkdownFiles = vi.fn(async (root: string) => ({ root, files: paths.map(file), truncated }))
  const resolved = resolveMarkdownLink({ listMarkdownFiles }, '/p/', link)
  await expect(resolved.catch((error: Error) => error.message)).resolves.toBe(answer)
})

test('a project in the cloud has no documents on this computer', async () => {
  await expect(resolveMarkdownLink({ listMarkdownFiles: vi.fn() }, '', 'a.md')).rejects.toThrow(
    'Open a local project to read this file.',
  )
})
