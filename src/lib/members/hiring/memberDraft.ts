/** A first contract from a few words on what a teammate should do, with the skills and apps that those words suggest. */
import type { MemberDraft } from '../../../types'
import { listOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { ellipsize } from '../../base/text/plainText'
import { slugPart } from '../identity'
import { cleanText } from '../roster/cleanFields'

export interface LocalSkill {
  name: string
  description: string
}

export interface CatalogApp {
  slug: string
  name?: string
  description?: string | null
  capabilities?: string[]
}

const STOP_WORDS = new Set(
  `the for and but with our your their that this are can does help helps manage manages managing handle handles team
   member agent who what which use using uses you they want need should would like into across over about just keep
   make made makes get gets`.split(/\s+/),
)

export function draftMemberContract(
  described: string,
  allSkills: LocalSkill[],
  allApps: CatalogApp[],
): MemberDraft {
  const mission = shortened(described, 600)
  const { skills, apps } = inferMemberCapabilities(mission, allSkills, allApps)
  const name = memberNameFromDescription(mission)
  const field = tokenizeMemberDescription(mission).slice(0, 3).join(' ')
  const role = shortened(mission.length <= 60 ? mission : `${field} specialist`, 140) || 'specialist'
  const means = skills.length > 0 ? `uses ${skills.join(', ')}` : 'works within the project context'
  return {
    name,
    role,
    mission,
    scope: shortened(`Owns ${role}'s work toward the mission; ${means}.`, 600),
    proof: 'Reports the changed files, the command/verification run, and residual risk for each action.',
    stopRule:
      'Asks the human before expanding authority, touching production, or acting outside the mission.',
    slug: slugPart(name, 48),
    skills,
    apps,
    suggested_skills: skills,
    suggested_apps: apps,
  }
}

/** Keeps the skills or apps that exist, each once, and safe to write into the profile unquoted. */
export function sanitizeMemberCapabilityList(
  chosen: unknown,
  valid: ReadonlySet<string>,
  most = 12,
): string[] {
  const names = listOf(chosen).map(item =>
    cleanText(item)
      .toLowerCase()
      .replace(/[^a-z\d-]/g, ''),
  )
  return [...new Set(names)].filter(name => name && valid.has(name)).slice(0, most)
}

const tokenizeMemberDescription = (description: string): string[] =>
  description
    .toLowerCase()
    .split(/[^a-z\d-]+/)
    .filter(word => word.length > 2 && !STOP_WORDS.has(word))

function inferMemberCapabilities(description: string, skills: LocalSkill[], apps: CatalogApp[]) {
  const tokens = [...new Set(tokenizeMemberDescription(description))]
  const bestFirst = (entries: { id: string; words: unknown[] }[]) =>
    entries
      .map(({ id, words }) => ({ id, text: words.flat().join(' ').toLowerCase() }))
      .map(({ id, text }) => ({ id, score: tokens.filter(token => text.includes(token)).length }))
      .filter(({ score }) => score > 0)
      .sort((one, other) => other.score - one.score)
      .map(({ id }) => id)
  return {
    skills: bestFirst(
      skills.map(skill => ({ id: skill.name, words: [skill.name, skill.description] })),
    ).slice(0, 5),
    apps: bestFirst(
      apps.map(app => ({ id: app.slug, words: [app.slug, app.name, app.capabilities, app.description] })),
    ).slice(0, 3),
  }
}

function memberNameFromDescription(description: string): string {
  const words = tokenizeMemberDescription(description).slice(0, 2)
  return `${words.map(capitalizeLabel).join(' ') || 'New'} Teammate`
}

const shortened = (text: string, longest: number): string => ellipsize(cleanText(text), longest)
