import { refuse } from '../../../lib/base/answers'
import type { Outcome, ProjectTeamMember } from '../../../types'

export type WorldTeammate = Pick<ProjectTeamMember, 'slug' | 'name' | 'role'>

export interface WorldChecks {
  isCurrent(): boolean
  readWorldRoster(): Promise<{ ok: boolean; members?: WorldTeammate[] } | undefined>
  currentTeam(): readonly (WorldTeammate & Pick<ProjectTeamMember, 'source'>)[]
  /** Answers the thread's id once it is loaded. */
  openMember(slug: string): Promise<string | undefined>
}

/** The world may show an outdated team: a teammate opens only if both rosters have the very same one. */
export async function openWorldTeammate(member: WorldTeammate, checks: WorldChecks): Promise<Outcome> {
  const isOpened = await open(member, checks).catch(() => false)
  return isOpened ? { ok: true } : refuse('Could not open this teammate. Refresh the team and try again.')
}

async function open({ slug, name, role }: WorldTeammate, checks: WorldChecks): Promise<boolean> {
  const onlyMatch = <Member extends WorldTeammate>(roster: readonly Member[] = []) => {
    const [found, second] = roster.filter(member => member.slug === slug)
    return !second && found?.name === name && found.role === role ? found : undefined
  }
  if (!checks.isCurrent()) return false
  const world = await checks.readWorldRoster()
  if (!checks.isCurrent() || !world?.ok || !onlyMatch(world.members)) return false
  if (onlyMatch(checks.currentTeam())?.source !== 'local') return false
  return Boolean(await checks.openMember(slug)) && checks.isCurrent()
}
