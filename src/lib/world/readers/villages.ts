/** The map: every local project as a village, and the storefronts of the public town. */
import { lstat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Outcome, Project, WorldTownShop, WorldVillage } from '../../../types'
import { refuse } from '../../base/answers'
import { listOf, recordOf } from '../../base/json/fields'
import { canonicalFolder, readWorldDirectory } from '../safeRead'
import { onlyLocalProject, type WorldGuardNeeds } from '../scope'
import { cutLabel, isSlug } from '../text'
import type { ReadWorldLive } from './activity'

export const TOWN_UNREACHABLE = 'The town could not be reached.'

export interface VillagesNeeds
  extends Pick<WorldGuardNeeds, 'readFreshProjects' | 'resolveProjectDirectory'> {
  readLive: ReadWorldLive
}

export interface TownNeeds {
  getToken(): Promise<string>
  request(path: string, token: string): Promise<unknown>
}

export function createWorldVillagesReader({
  readFreshProjects,
  resolveProjectDirectory,
  readLive,
}: VillagesNeeds) {
  async function villageOf({ id, name: given, path = '' }: Project): Promise<WorldVillage> {
    const name = cutLabel(given, 60) || cutLabel(basename(path), 60) || 'Project'
    const root = await resolveProjectDirectory(path).catch(() => null)
    if (!root) return { id, name, members: 0, working: [], reachable: false }
    const [members, live] = await Promise.all([
      countMembers(root).catch(() => 0),
      readLive(root).catch(() => null),
    ])
    return {
      id,
      name,
      members,
      working: listOf(live?.working)
        .slice(0, 50)
        .map(({ slug }) => slug),
      reachable: true,
    }
  }

  return async function readWorldVillages(): Promise<Outcome<{ villages: WorldVillage[] }>> {
    const projects = await readFreshProjects()
    const local = projects.filter(({ id }) => id.length <= 256 && onlyLocalProject(projects, id))
    return { ok: true, villages: await Promise.all(local.slice(0, 60).map(villageOf)) }
  }
}

export async function readWorldTown({
  getToken,
  request,
}: TownNeeds): Promise<Outcome<{ shops: WorldTownShop[] }>> {
  const token = await getToken()
  if (!token) return refuse('Sign in to see the town.')
  const shops = townShops(await request('/api/world/places', token))
  return shops ? { ok: true, shops } : refuse(TOWN_UNREACHABLE)
}

function townShops(answer: unknown): WorldTownShop[] | null {
  const { storefronts } = recordOf(answer)
  if (!Array.isArray(storefronts)) return null
  const shops = storefronts.map(recordOf).map(row => {
    const slug = String(row.slug ?? '')
    return {
      slug,
      name: cutLabel(row.name, 60, 8) || slug,
      about: cutLabel(row.description, 120, 8) || cutLabel(row.note, 120, 8) || null,
      team: Math.min(listOf(row.team).length, 999),
      mine: row.is_mine === true,
    }
  })
  return shops.filter(({ slug }) => isSlug(slug)).slice(0, 30)
}

async function countMembers(folder: string): Promise<number> {
  const root = await canonicalFolder(folder)
  const team = join(root, 'nuvro/team')
  const homes = (await readWorldDirectory(root, team)).filter(
    entry => entry.isDirectory() && isSlug(entry.name),
  )
  const files = await Promise.all(
    homes.slice(0, 200).map(({ name }) => lstat(join(team, name, 'MEMBER.md')).catch(() => null)),
  )
  return files.filter(file => file?.isFile()).length
}
