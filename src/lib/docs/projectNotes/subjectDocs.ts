/** What a project has written down in its folder `nuvro`: of a member or a feature, and of itself. */
import { basename, join } from 'node:path'
import { localDayKey } from '../../base/text/localDay'
import { truncate } from '../../base/text/plainText'
import { safeNuvroSlug } from '../../members/identity'
import { readText } from '../../projects/ownFiles'

const SUBJECTS = new Map([
  ['team', { folder: 'team', docs: ['MEMBER.md', 'MISSION.md', 'now.md'] }],
  ['feature', { folder: 'features', docs: ['idea.md', 'build.md'] }],
])

interface Section {
  label: string
  file: string
  characters: number
  lines?: number
}

/** Null for a type that has no folder, and for a slug that would lead out of it. */
export function nuvroSubjectRoot(root: string, type: string, slug: unknown): string | null {
  const subject = SUBJECTS.get(type)
  return subject && safeNuvroSlug(slug) ? join(root, 'nuvro', subject.folder, slug) : null
}

export async function readProjectNuvroDocContent(root: string, type: string, slug: unknown) {
  const folder = nuvroSubjectRoot(root, type, slug)
  return readDocParts(folder ? SUBJECTS.get(type)!.docs.map(name => join(folder, name)) : [])
}

export async function readDocParts(files: string[]): Promise<{ content: string | null }> {
  const sections = files.map(file => ({ label: basename(file), file, characters: 12_000 }))
  return { content: (await joinSections(sections)) || null }
}

/** What every engine reads when it starts work in a folder. */
export async function readWorkingFolderBrief(cwd: string, now: Date): Promise<{ content: string | null }> {
  const section = (name: string, what: string, characters: number, lines?: number): Section => ({
    label: `nuvro/${name} (${what})`,
    file: join(cwd, 'nuvro', name),
    characters,
    lines,
  })
  const brief = await joinSections([
    section('nuvro.md', 'protocol', 3000),
    section('MAP.md', 'navigation, top 40 lines', 2500, 40),
    section('TODO.md', 'active work', 2000),
    section(`logs/${now.getFullYear()}/${localDayKey(now)}.md`, 'today', 2000),
  ])
  return { content: cut(brief, 8000) || null }
}

/** A file that can't be read has no section. */
async function joinSections(sections: Section[]): Promise<string> {
  const texts = await Promise.all(
    sections.map(({ label, file, characters, lines }) =>
      readText(file).then(
        text => `--- ${label} ---\n\n${cut(text.split('\n', lines).join('\n'), characters)}`,
        () => '',
      ),
    ),
  )
  return texts.filter(Boolean).join('\n\n')
}

const cut = (text: string, most: number) => truncate(text, most, '\n…[truncated]')
