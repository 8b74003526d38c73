import type { Bridge } from '../../../../../bridge/page'

/** The absolute path of a document that a chat links to. What it rejects with is told to the person. */
export async function resolveMarkdownLink(
  bridge: Pick<Bridge, 'listMarkdownFiles'>,
  projectRoot: string,
  linkPath: string,
): Promise<string> {
  if (linkPath.startsWith('/')) return linkPath
  if (!projectRoot.startsWith('/')) throw new Error('Open a local project to read this file.')
  const root = projectRoot.replace(/\/$/, '')
  const path = `${root}/${insideProject(linkPath)}`
  if (linkPath.includes('/')) return path

  // A bare name may mean a file anywhere in the project. Where nobody can look, it means the one at the root.
  const listing = await bridge.listMarkdownFiles(projectRoot).catch(() => undefined)
  if (!listing) return path
  const { files, truncated } = listing
  const copies = files.filter(file => file.name === linkPath && file.path.startsWith(`${root}/`))
  if (copies.length === 0 || copies.some(copy => copy.path === path)) return path
  if (copies.length > 1 || truncated)
    throw new Error('Use the project-relative path to choose the right copy of this file.')
  return copies[0]!.path
}

function insideProject(linkPath: string): string {
  const kept: string[] = []
  for (const segment of linkPath.split('/')) {
    if (segment === '' || segment === '.') continue
    if (segment !== '..') kept.push(segment)
    else if (kept.pop() === undefined) throw new Error('That link points outside this project.')
  }
  return kept.join('/')
}
