/** The campaigns started on this computer, newest first, and the town lab setting. */
import type { TownLabSetting } from '../../../types'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { LAB_SLUG } from './townLab/labPublisher'
import { CAMPAIGN_ID } from './words'

export interface IndexEntry {
  id: string
  folder: string
  createdAt: string
  /** The keys of the cards that the person has dismissed. */
  seen: string[]
  /** The last run's process with its start time, as another process may have the same id by now. */
  pid?: number
  pidStartedAt?: string | null
  engine?: string
  shifts?: boolean
}

interface StoredLab extends TownLabSetting {
  /** The person whose work the town shows, in the form of `accountOwner`. */
  owner?: string
}

interface IndexFile {
  version: 2
  worldLab?: StoredLab
  campaigns: IndexEntry[]
}

export type CampaignIndex = ReturnType<typeof createCampaignIndex>

const MOST_SEEN = 200

export function createCampaignIndex(
  file: string,
  queueFileOperation: QueueFileOperation,
  whoIsIn: () => Promise<string>,
) {
  const empty = indexOf([], {})
  const stored = createJsonFile({ file, empty, valueIn, queueFileOperation, mode: 0o600 })
  /** A broken file reads as empty. Nothing is lost, as the next change sets it aside. */
  const read = () => stored.read().catch(() => empty)

  async function writeIndex(change: (entries: IndexEntry[]) => IndexEntry[], lab?: StoredLab) {
    await stored.change(({ campaigns, worldLab }) => indexOf(change(campaigns), lab ?? worldLab))
  }

  const update = (id: string, change: (entry: IndexEntry) => Partial<IndexEntry>) =>
    writeIndex(entries => entries.map(entry => (entry.id === id ? { ...entry, ...change(entry) } : entry)))

  return {
    entries: async () => (await read()).campaigns,
    update,

    async find(id: string): Promise<IndexEntry> {
      const entry = (await read()).campaigns.find(entry => entry.id === id)
      if (!entry) throw new Error('That campaign is not on this computer anymore.')
      return entry
    },

    add: (entry: IndexEntry) =>
      writeIndex(entries => [entry, ...entries.filter(({ id }) => id !== entry.id)]),

    seen: (id: string, key: string) =>
      update(id, ({ seen }) => ({ seen: [...new Set([...seen, key])].slice(-MOST_SEEN) })),

    /** Only the signed-in person's own setting: nobody else's name and work are published with their sign-in. */
    async worldLab(): Promise<TownLabSetting> {
      const [{ worldLab }, person] = await Promise.all([read(), whoIsIn()])
      const { slug, public: isPublic, owner = person } = labOf(worldLab)
      return owner === person ? { slug, public: isPublic } : { slug: '', public: false }
    },

    async setWorldLab(asked: TownLabSetting): Promise<TownLabSetting> {
      const lab = { slug: asked.slug.trim().toLowerCase(), public: asked.public }
      if (lab.slug && !LAB_SLUG.test(lab.slug))
        throw new Error('Use a business name with letters, numbers and dashes.')
      await writeIndex(entries => entries, { ...lab, owner: await whoIsIn() })
      return lab
    },
  }
}

function valueIn(json: unknown): IndexFile | undefined {
  if (!isRecord(json) || !Array.isArray(json.campaigns ?? [])) return undefined
  const entries = listOf<IndexEntry | null>(json.campaigns).flatMap(entry =>
    entry && CAMPAIGN_ID.test(textOf(entry.id)) && hasText(entry.folder)
      ? { ...entry, seen: listOf(entry.seen) }
      : [],
  )
  return indexOf(entries, json.worldLab)
}

function indexOf(campaigns: IndexEntry[], setting: unknown): IndexFile {
  const worldLab = labOf(setting)
  return { version: 2, ...((worldLab.slug || worldLab.public) && { worldLab }), campaigns }
}

function labOf(setting: unknown): StoredLab {
  const { slug, public: isPublic, owner } = recordOf(setting)
  return {
    slug: LAB_SLUG.test(textOf(slug)) ? textOf(slug) : '',
    public: isPublic === true,
    ...(hasText(owner) && { owner }),
  }
}
