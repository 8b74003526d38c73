/** What an engine is told of the project's files before a turn. What can't be read is left out. */
import type { Bridge } from '../../../../bridge/page'
import { markedData } from '../../../lib/base/text/markedData'
import { truncate } from '../../../lib/base/text/plainText'
import type { NuvroContext } from '../../../types'
import { type Block, labelled, lines, paragraphs } from './promptText'

const LONGEST_DOCUMENT = 12_000
const LONGEST_LISTING = 140
const DEEPEST_LEVEL = 2
const GENERATED = new Set(['.git', 'node_modules', 'dist', 'build', '.next', '.turbo', 'coverage', 'vendor'])

/** The member, the feature and the documents that a chat is about. */
export async function contextBlocks(
  bridge: Bridge,
  { teamMember, feature, attachedDocs = [] }: NuvroContext = {},
  projectPath?: string,
): Promise<Block[]> {
  async function documentOf(type: 'team' | 'feature', slug: string): Promise<string> {
    const own = projectPath ? await bridge.readProjectNuvroDoc(projectPath, type, slug) : undefined
    return own?.content || (await bridge.readNuvroDoc(type, slug)).content || ''
  }

  async function member(slug: string): Promise<Block[]> {
    const desk = projectPath ? await bridge.readProjectMemberDesk(projectPath, slug) : undefined
    const files = desk?.files.filter(({ isDir }) => !isDir).slice(0, 12) ?? []
    const logs = desk?.logs.slice(0, 6) ?? []
    const content = paragraphs(
      cut(desk?.content ?? ''),
      labelled('Files:\n', lines(...files.map(({ name, path }) => `- ${name}: ${path}`))),
    )
    const recent = lines(...logs.map(({ date, preview }) => `- ${date}: ${preview}`))
    const known = content || (recent ? '' : cut(await documentOf('team', slug)))
    return [
      about(`## Nuvro Team Member: ${slug}`, known),
      // Each turn adds to them.
      { ...about(`## Recent logs of ${slug}`, labelled('Recent logs:\n', recent)), about: LOGS },
    ]
  }

  async function attached(path: string): Promise<Block> {
    const { content, error, binary } = await bridge.readFile(path)
    return about(`## Attached Doc: ${path.split(/[\\/]/).at(-1)}`, error || binary ? '' : cut(content))
  }

  const blocks = await Promise.all([
    teamMember ? member(teamMember) : [],
    feature ? documentOf('feature', feature).then(text => about(`## Nuvro Feature: ${feature}`, text)) : [],
    ...attachedDocs.map(attached),
  ])
  return blocks.flat()
}

/** The block that a session does without: it has heard what was said. */
export const LOGS = 'member logs'

const about = (heading: string, text = ''): Block => ({
  about: heading,
  text: text && paragraphs(heading, markedData('document', text)),
})

/** For an engine that can't look into the project itself. */
export async function buildWorkspaceSnapshot(bridge: Bridge, root: string | undefined): Promise<string> {
  const listing: string[] = []

  async function walk(folder: string, level: number): Promise<void> {
    const { files = [], error } = await bridge.listDir(folder)
    for (const { name, isDir } of error ? [] : files) {
      if (GENERATED.has(name) || listing.length === LONGEST_LISTING) continue
      listing.push(`${'  '.repeat(level)}${isDir ? '/' : ''}${name}`)
      if (isDir && level < DEEPEST_LEVEL) await walk(`${folder}/${name}`, level + 1)
    }
  }

  if (root) await walk(root, 0)
  if (listing.length === 0) return ''
  const head = lines(
    '# Workspace Snapshot',
    `Root: ${root}`,
    'These are local files visible in the active project. You may reason from them, but cannot edit them unless the user switches to a local engine or a file tool is explicitly provided.',
  )
  return paragraphs(head, lines(...listing))
}

const cut = (text?: string) => text && truncate(text, LONGEST_DOCUMENT)
