/** Drafts a teammate's contract, and makes a folder of files of it. Hiring starts no work. */
import { join } from 'node:path'
import type { CreateProjectMemberResult, MemberDraftResult, ProjectMemberContract } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { sha256 } from '../../base/sha256'
import { dailyLogFile } from '../../docs/projectNotes/dailyLog'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { inFileQueue, writeFileAtomic } from '../../projects/ownFiles'
import { normalizeMemberSlug } from '../identity'
import { isArchived } from '../lifecycle/archiveEntries'
import { isNameTaken } from '../lifecycle/isNameTaken'
import { memberFolder, memberProfilePath } from '../memberFiles'
import { annotateLocalProjectMember } from '../roster/memberRecord'
import { loadLocalSkills } from './localSkills'
import { type CatalogApp, draftMemberContract, sanitizeMemberCapabilityList } from './memberDraft'
import {
  compactContract,
  compactMemberField,
  memberContractMarkdown,
  memberGoalsJson,
  memberInitialLogMarkdown,
  memberLessonsMarkdown,
  memberMissionMarkdown,
} from './memberScaffold'

const REQUIRED = [
  ['name', 'name is required'],
  ['role', 'role is required'],
  ['mission', 'mission is required'],
  ['scope', 'scope is required'],
  ['proof', 'proof standard is required'],
  ['stopRule', 'stop rule is required'],
] as const

export interface HiringNeeds {
  changeMarkdown: MarkdownStore['changeMarkdown']
  queueFileOperation: QueueFileOperation
  /** The apps that a member can be given. */
  loadMemberAppCatalog: () => Promise<CatalogApp[]>
  now?: () => number
}

export type Hiring = ReturnType<typeof createHiring>

export function createHiring({
  changeMarkdown,
  queueFileOperation,
  loadMemberAppCatalog,
  now = Date.now,
}: HiringNeeds) {
  /** By folder: of two who hire under one name at once, the second finds the first. */
  const inTurn = createKeyedQueue()

  /** Hiring works without apps. */
  const loadCatalogs = (root: string) =>
    Promise.all([loadLocalSkills(root), loadMemberAppCatalog().catch(() => [])])

  async function knownCapabilities(root: string, wanted: Partial<ProjectMemberContract>) {
    const [skills, apps] = await loadCatalogs(root)
    return {
      skills: sanitizeMemberCapabilityList(
        wanted.skills,
        new Set(skills.map(({ name }) => name.toLowerCase())),
      ),
      apps: sanitizeMemberCapabilityList(wanted.apps, new Set(apps.map(({ slug }) => slug.toLowerCase()))),
    }
  }

  /** Keeps the notes that a folder without a profile has. */
  async function fillIn(file: string, text: string) {
    if (!(await pathExistsAsync(file)))
      await inFileQueue(queueFileOperation, file, () => writeFileAtomic(file, text))
  }

  async function writeMemberFiles(root: string, slug: string, contract: ProjectMemberContract) {
    const folder = memberFolder(root, slug)
    const time = new Date(now())
    const path = memberProfilePath(root, slug)
    const missionPath = join(folder, 'MISSION.md')
    const logPath = dailyLogFile(folder, time)
    await changeMarkdown(missionPath, () => memberMissionMarkdown(contract, slug))
    await fillIn(logPath, memberInitialLogMarkdown(contract, slug, time))
    await fillIn(join(folder, 'goals.json'), memberGoalsJson(slug, time))
    await fillIn(join(folder, 'lessons.md'), memberLessonsMarkdown(contract, slug))
    // The profile makes it a member. After a failure before it there is none, and the person can try again.
    await changeMarkdown(path, () => memberContractMarkdown(contract, slug))
    return { path, missionPath, logPath }
  }

  return {
    async draft(root: string, described: unknown): Promise<MemberDraftResult> {
      const description = compactMemberField(described)
      if (!description) return refuse('Describe what this teammate should do.')
      const [skills, apps] = await loadCatalogs(root)
      const catalog = {
        skills: skills.map(({ name }) => name),
        apps: apps.map(({ slug, name }) => ({ slug, name: name || slug })),
      }
      return { ok: true, draft: draftMemberContract(description, skills, apps), catalog }
    },

    /** Rejects only when the team's folder is not to be trusted. */
    async create(root: string, wanted: Partial<ProjectMemberContract>): Promise<CreateProjectMemberResult> {
      const texts = compactContract(wanted)
      const slug = newSlug(wanted.slug || texts.name)
      if (!slug) return refuse('invalid member slug')
      const missing = REQUIRED.find(([field]) => !texts[field])
      if (missing) return refuse(missing[1])

      return inTurn(memberFolder(root, slug), async () => {
        if (await isArchived(root, slug))
          return refuse('Restore the archived teammate first, or choose a different identity')
        if (await pathExistsAsync(memberProfilePath(root, slug)))
          return refuse(`member ${slug} already exists`, 'already_exists')
        if (await isNameTaken(root, [slug, texts.name]))
          return refuse(`member ${texts.name} already exists`, 'already_exists')
        const capabilities = await knownCapabilities(root, wanted)
        const contract = { ...texts, ...capabilities, setup: wanted.setup === true }
        const { name, role, mission } = texts
        return answerOrRefuse(async () => ({
          ok: true,
          slug,
          ...(await writeMemberFiles(root, slug, contract)),
          ...capabilities,
          member: annotateLocalProjectMember({ slug, name, role, description: mission }),
        }))
      })
    },
  }
}

/** Slugs know only the letters a to z: "Jörgen" becomes "jorgen", and "Анна 2" gets one that no other name has. */
function newSlug(name: string): string | null {
  const slug = normalizeMemberSlug(name.normalize('NFD').replace(/\p{M}/gu, ''))
  const isInOtherScript = /\p{L}/u.test(name) && !/[a-z]/.test(slug ?? '')
  return isInOtherScript ? `teammate-${sha256(name.toLowerCase()).slice(0, 8)}` : slug
}
