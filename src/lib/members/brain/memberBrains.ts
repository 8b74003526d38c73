/** The engine and model that the person chose for each member. They are this computer's, so they lie outside the project. */
import { join } from 'node:path'
import type { MemberBrain, MemberBrainConfig } from '../../../types'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { type Fields, recordOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { MODEL_ID_PATTERN } from '../../engines/catalog/modelIds'
import { currentClaudeModelId } from '../../engines/claude/claudeModels'
import { memberBrainKey } from '../identity'
import { autonomousBrainForEngine, normalizeMemberBrain, normalizeMemberEngine } from './memberEngines'

export interface MemberBrainsNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
  resolveDesktopCodexModel: (wanted: string) => Promise<string>
  /** Where nobody has chosen. */
  usualEngine: () => Promise<MemberBrain>
}

export type MemberBrains = ReturnType<typeof createMemberBrains>

export function createMemberBrains({
  dataFolder,
  queueFileOperation,
  resolveDesktopCodexModel,
  usualEngine,
}: MemberBrainsNeeds) {
  const file = createJsonFile<Fields>({
    file: join(dataFolder, 'member-brains.json'),
    empty: {},
    valueIn: json => (isRecord(json) ? json : undefined),
    queueFileOperation,
  })

  /** Members go on with the default engine while the file can't be read. A save never takes it for empty. */
  const readMemberBrainsStore = () => file.read().catch((): Fields => ({}))

  /** A model that is retired, or that the account can't use, becomes one that works. */
  async function normalizeMemberModel(value: unknown, engine?: string): Promise<string | null> {
    const id = trimmedTextOf(value)
    if (!MODEL_ID_PATTERN.test(id)) return null
    return engine === 'codex' || /^(?:gpt-|codex)/.test(id)
      ? resolveDesktopCodexModel(id)
      : currentClaudeModelId(id)
  }

  async function normalizeMemberBrainConfig(value: unknown): Promise<MemberBrainConfig | null> {
    const choice = choiceIn(value)
    const engine = normalizeMemberEngine(choice.engine)
    const model = engine && (await normalizeMemberModel(choice.model, engine))
    return engine && { engine, ...(model && { model }) }
  }

  /** Not normalized. */
  const storedChoice = async (root: string, slug: string) =>
    choiceIn((await readMemberBrainsStore())[memberBrainKey(root, slug)])

  const savedChoice = async (root: string, slug: string) =>
    normalizeMemberBrainConfig(await storedChoice(root, slug))

  return {
    storedChoice,
    savedChoice,

    async resolveMemberBrain(explicit: unknown, root: string, slug: string): Promise<MemberBrain> {
      const engine =
        normalizeMemberBrain(explicit) ?? normalizeMemberEngine((await storedChoice(root, slug)).engine)
      return autonomousBrainForEngine(engine ?? (await usualEngine()))
    },

    resolveMemberModel: async (explicit: unknown, root: string, slug: string): Promise<string | null> =>
      (await normalizeMemberModel(explicit)) ?? (await savedChoice(root, slug))?.model ?? null,

    async memberBrainsForProject(root: string, slugs: readonly string[]) {
      const store = await readMemberBrainsStore()
      const defaultBrain = await usualEngine()
      const brains: Record<string, MemberBrainConfig> = {}
      for (const slug of slugs) {
        const saved = await normalizeMemberBrainConfig(store[memberBrainKey(root, slug)])
        brains[slug] = saved ?? { engine: defaultBrain }
      }
      return { brains, defaultBrain }
    },

    /** Null when the value names no engine of a member. Rejects when it can't be saved. */
    async writeMemberBrain(root: string, slug: string, value: unknown): Promise<MemberBrainConfig | null> {
      const brain = await normalizeMemberBrainConfig(value)
      if (brain) await file.change(store => ({ ...store, [memberBrainKey(root, slug)]: brain }))
      return brain
    },
  }
}

/** Older releases saved only the engine's name. */
const choiceIn = (value: unknown): Fields => (typeof value === 'string' ? { engine: value } : recordOf(value))
