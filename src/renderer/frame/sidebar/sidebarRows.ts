/** The tree of projects as one flat list, of which only the rows in sight are drawn. */
import type { Project, ProjectFeatureSummary, ProjectTeamMember, ThreadSummary } from '../../../types'

const CHATS_AT_FIRST = 12

export type Section = 'Team' | 'Features' | 'Chats'

/** How the person has one project in the sidebar, and what has been read of it. */
export interface Branch {
  isExpanded: boolean
  openSections: readonly Section[]
  showsArchived: boolean
  chatLimit: number
  features?: readonly ProjectFeatureSummary[]
  /** Why its chats can't be listed. */
  failure?: string
}

export const closedBranch: Branch = {
  isExpanded: false,
  openSections: ['Chats'],
  showsArchived: false,
  chatLimit: CHATS_AT_FIRST,
}

export type SidebarRow = { id: string; projectId: string } & (
  | { kind: 'project'; project: Project; isExpanded: boolean }
  | { kind: 'section'; section: Section; isExpanded: boolean; count?: number }
  | { kind: 'chat'; chat: ThreadSummary }
  | { kind: 'member' | 'feature'; slug: string; label: string; tooltip: string }
  | { kind: 'note'; text: string }
  | { kind: 'more' | 'retry' }
)

export interface SidebarFacts {
  projects: readonly Project[]
  branches: Readonly<Record<string, Branch>>
  threadsByProject: Readonly<Record<string, readonly ThreadSummary[]>>
  teamByProject: Readonly<Record<string, readonly Pick<ProjectTeamMember, 'slug' | 'name' | 'role'>[]>>
  rosterFailedByProject: Readonly<Record<string, boolean>>
  activeThreadId: string
  /** The window has a team view, so the section is there before its members are known. */
  expectsTeam: boolean
}

export function sidebarRows({
  projects,
  branches,
  threadsByProject,
  teamByProject,
  rosterFailedByProject,
  activeThreadId,
  expectsTeam,
}: SidebarFacts): SidebarRow[] {
  return projects.flatMap((project): SidebarRow[] => {
    const projectId = project.id
    const branch = branches[projectId] ?? closedBranch
    const { isExpanded, features = [] } = branch
    const isRosterAwaited = project.path && !rosterFailedByProject[projectId]
    const members = teamByProject[projectId] ?? (isRosterAwaited ? undefined : [])
    const head: SidebarRow = { kind: 'project', id: projectId, projectId, project, isExpanded }
    if (!isExpanded) return [head]

    const at = (name: string) => ({ id: `${projectId}/${name}`, projectId })
    const section = (name: Section, count: number | undefined, rows: SidebarRow[]): SidebarRow[] => {
      const isExpanded = branch.openSections.includes(name)
      return [{ kind: 'section', ...at(name), section: name, isExpanded, count }, ...(isExpanded ? rows : [])]
    }
    const memberRows: SidebarRow[] = members?.map(({ slug, name, role }) => ({
      kind: 'member',
      ...at(`member/${slug}`),
      slug,
      label: name,
      tooltip: role ? `${name} · ${role}` : name,
    })) ?? [{ kind: 'note', ...at('members'), text: 'Loading…' }]
    const featureRows = features.map(
      ({ slug, title }): SidebarRow => ({
        kind: 'feature',
        ...at(`feature/${slug}`),
        slug,
        label: title,
        tooltip: title,
      }),
    )
    const others = [
      ...(expectsTeam || members?.length ? section('Team', members?.length, memberRows) : []),
      ...(features.length > 0 ? section('Features', features.length, featureRows) : []),
    ]

    // The open chat is always listed.
    const isOpen = ({ id }: ThreadSummary) => id === activeThreadId
    const offered = threadsByProject[projectId]?.filter(
      chat => branch.showsArchived || !chat.archivedAt || isOpen(chat),
    )
    const chatRows = (offered ?? [])
      .filter((chat, index) => index < branch.chatLimit || isOpen(chat))
      .map((chat): SidebarRow => ({ kind: 'chat', ...at(`chat/${chat.id}`), chat }))
    if (!offered && branch.failure) chatRows.push({ kind: 'retry', ...at('end') })
    else if (!offered?.length)
      chatRows.push({ kind: 'note', ...at('end'), text: offered ? 'No chats yet' : 'Loading…' })
    else if (offered.length > chatRows.length) chatRows.push({ kind: 'more', ...at('end') })

    // Chats that are all there is need no heading.
    return [head, ...others, ...(others.length > 0 ? section('Chats', offered?.length, chatRows) : chatRows)]
  })
}
