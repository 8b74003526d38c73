/** Gathers what the rules of hiring and retiring judge. What can't be read only leaves them less to go by. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Project, TeamSuggestionsResult, Thread } from '../../../types'
import { createSingleFlights } from '../../base/async/singleFlight'
import { DAY_MS, isRecent } from '../../base/durations'
import { finiteNumber } from '../../base/json/fields'
import { readdir } from '../../projects/ownFiles'
import { projectForMemberRoot } from '../../projects/projectForMemberRoot'
import { readThreadFile } from '../../threads/threadFiles'
import { FRONT_DOOR_SLUG } from '../identity'
import { readLiveMissionOwners } from '../liveMissionOwners'
import { memberFolder, memberProfilePath } from '../memberFiles'
import { readLocalProjectTeam } from '../roster/localTeam'
import { type Ask, hireSuggestion, retireSuggestion } from './suggestionRules'

/** Windows ask again and again, and each answer reads a month of chats. */
const TEAM_SUGGESTIONS_CACHE_MS = 60_000
const CHATS_OF_LAST_MS = 30 * DAY_MS

export interface TeamSuggestionsNeeds {
  readProjectsAsync: () => Promise<Project[]>
  projectThreadsDir: (projectId: string) => string | null
  now?: () => number
}

export function createTeamSuggestions({
  readProjectsAsync,
  projectThreadsDir,
  now = Date.now,
}: TeamSuggestionsNeeds) {
  const cache = new Map<string, { at: number; result: TeamSuggestionsResult }>()
  const once = createSingleFlights<TeamSuggestionsResult>()

  async function suggest(root: string): Promise<TeamSuggestionsResult> {
    const project = await projectForMemberRoot(await readProjectsAsync(), root)
    const chats = recentChats(project && projectThreadsDir(project.id), now() - CHATS_OF_LAST_MS)
    const { asks, lastHumanAt } = await whatThePersonWrote(chats)
    const team = await readLocalProjectTeam(root)
    const members = await Promise.all(
      team.map(async member => ({ ...member, createdAt: await hiredAt(root, member.slug) })),
    )
    const busy = await readLiveMissionOwners(root).catch(() => [])
    const at = now()
    const hire = hireSuggestion(asks, members, at)
    const result = { ok: true, hire, retire: retireSuggestion(members, lastHumanAt, at, busy) }
    cache.set(root, { at, result })
    return result
  }

  return async function teamSuggestions(root: string): Promise<TeamSuggestionsResult> {
    const cached = cache.get(root)
    if (cached && isRecent(cached.at, TEAM_SUGGESTIONS_CACHE_MS, now())) return cached.result
    return once(root, () => suggest(root))
  }
}

/** One at a time: together they can be larger than memory. */
async function* recentChats(folder: string | null, since: number): AsyncIterable<Thread> {
  if (!folder) return
  for (const name of await readdir(folder).catch(() => [])) {
    if (!name.endsWith('.json')) continue
    const file = join(folder, name)
    const chat = await stat(file)
      .then(({ mtimeMs }) => (mtimeMs >= since ? readThreadFile(file) : null))
      .catch(() => null)
    if (chat) yield chat
  }
}

async function whatThePersonWrote(chats: AsyncIterable<Thread>) {
  const asks: Ask[] = []
  const lastHumanAt = new Map<string, number>()
  for await (const { messages, nuvroContext, updatedAt } of chats) {
    const slug = nuvroContext?.teamMember || FRONT_DOOR_SLUG
    for (const { role, text = '', createdAt } of messages) {
      if (role !== 'user') continue
      const at = finiteNumber(createdAt) || updatedAt
      if (slug === FRONT_DOOR_SLUG) asks.push({ text, at })
      else lastHumanAt.set(slug, Math.max(at, lastHumanAt.get(slug) ?? 0))
    }
  }
  return { asks, lastHumanAt }
}

/** The day of its first log. The age of a file says less: every checkout renews it. */
async function hiredAt(root: string, slug: string): Promise<number> {
  const logs = await readdir(join(memberFolder(root, slug), 'logs')).catch(() => [])
  const [first] = logs.filter(name => /^\d{4}-\d\d-\d\d\.md$/.test(name)).sort()
  if (first) return Date.parse(`${first.slice(0, 10)}T00:00:00`) || 0
  return (await stat(memberProfilePath(root, slug)).catch(() => null))?.birthtimeMs ?? 0
}
