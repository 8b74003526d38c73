/** What an engine is told of the project's files before a turn. What can't be read is left out. */
import type { Bridge } from '../../../../bridge/page'
import { truncate } from '../../../lib/base/text/plainText'
import type { NuvroContext } from '../../../types'
import { labelled, lines, paragraphs, SEPARATOR } from './promptText'

const LONGEST_DOCUMENT = 12_000
const LONGEST_LISTING = 140
const DEEPEST_LEVEL = 2
const GENERATED = new Set(['.git', 'node_modules', 'dist', 'build', '.next', '.turbo', 'coverage', 'vendor'])

type Reader = Partial<Bridge>

/** The member, the feature and the documents that a chat is about, ready to stand before the person's words. */
export async function buildNuvroContextPrefix(
  bridge: Reader,
  { teamMember, feature, attachedDocs = [] }: NuvroContext = {},
  projectPath?: string,
): Promise<string> {
  async function documentOf(type: 'team' | 'feature', slug: string): Promise<string> {
    const own = projectPath ? await bridge.readProjectNuvroDoc?.(projectPath, type, slug) : undefined
    return own?.content || (await bridge.readNuvroDoc?.(type, slug))?.content || ''
  }

  async function deskOf(slug: string): Promise<string> {
    const desk = projectPath && (await bridge.readProjectMemberDesk?.(projectPath, slug))
    if (!desk) return ''
    const files = desk.files.filter(({ isDir }) => !isDir).slice(0, 12)
    return paragraphs(
      cut(desk.content ?? ''),
      labelled('Files:\n', lines(...files.map(({ name, path }) => `- ${name}: ${path}`))),
      labelled(
        'Recent logs:\n',
        lines(...desk.logs.slice(0, 6).map(({ date, preview }) => `- ${date}: ${preview}`)),
      ),
    )
  }

  const member = async (slug: string) =>
    labelled(`## Nuvro Team Member: ${slug}\n\n`, (await deskOf(slug)) || cut(await documentOf('team', slug)))

  async function attached(path: string): Promise<string> {
    const { content, error, binary } = (await bridge.readFile?.(path)) ?? {}
    return error || binary ? '' : labelled(`## Attached Doc: ${path.split(/[\\/]/).at(-1)}\n\n`, cut(content))
  }

  const sections = await Promise.all([
    teamMember && member(teamMember),
    feature &&
      documentOf('feature', feature).then(text => labelled(`## Nuvro Feature: ${feature}\n\n`, text)),
    ...attachedDocs.map(attached),
  ])
  return sections.map(section => (section ? section + SEPARATOR : '')).join('')
}

/** For an engine that can't look into the project itself. */
export async function buildWorkspaceSnapshot(bridge: Reader, root: string | undefined): Promise<string> {
  const listing: string[] = []

  async function walk(folder: string, level: number): Promise<void> {
    const { files = [], error } = (await bridge.listDir?.(folder)) ?? {}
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
  return paragraphs(head, lines(...listing), '---\n')
}

const cut = (text?: string) => text && truncate(text, LONGEST_DOCUMENT)
