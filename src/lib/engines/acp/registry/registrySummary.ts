/** The summary file of the registry read back as engine rows, with the commands that an operator has put over it. */
import { type Fields, listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { type AcpCommand, type AcpEngine, type Distribution, UNPROVED } from './engineTable'
import { launchOf, textsOf } from './registryAgents'

const OVERRIDE_NOTE =
  'Operator-provided ACP command override; still requires auth readiness, fake runtime proof, and guarded live proof before product exposure.'

export interface SummaryEngine extends AcpEngine {
  connectionStatus: string | null
  runnableThroughDesktop: boolean
  exposedInDesktop: boolean
  needsProof: string[]
}

export function acpEnginesFromRegistryCache(cache: unknown): SummaryEngine[] {
  return rowsOf(cache)
    .filter(row => textOf(row.id))
    .map(row => {
      const id = textOf(row.id)
      const label = textOf(row.label) || id
      return {
        id,
        registryId: textOf(row.registryId) || null,
        label,
        provider: textOf(row.provider) || label,
        supportLevel: textOf(row.supportLevel) || UNPROVED.supportLevel,
        command: commandOf(row),
        distribution: distributionOf(row, 'unknown'),
        currentBackend: textOf(row.currentBackend) || null,
        currentPath: textOf(row.currentPath) || null,
        acpPath: textOf(row.acpPath) || null,
        proof: textOf(row.proof) || UNPROVED.proof,
        readiness: textsOf(row.readiness ?? UNPROVED.readiness),
        standardAction: textOf(row.standardAction) || UNPROVED.standardAction,
        notes: textsOf(row.notes),
        connectionStatus: textOf(row.connectionStatus) || null,
        runnableThroughDesktop: Boolean(row.runnableThroughDesktop),
        exposedInDesktop: Boolean(row.exposedInDesktop),
        needsProof: textsOf(row.needsProof),
      }
    })
}

/** An override changes how an agent is started, not whether it may be. */
export function applyAcpRegistryCommandOverrides(cache: unknown, overrideFile: unknown) {
  const overrides = acpRegistryCommandOverrideRows(overrideFile)
  if (overrides.length === 0) return { cache, summary: { total: 0, applied: 0, unmatched: [], invalid: 0 } }

  const byName = new Map<unknown, (typeof overrides)[number]>()
  for (const override of overrides) {
    const { id, registryId } = override
    const otherForm = id.startsWith('registry:') ? id.slice('registry:'.length) : `registry:${id}`
    for (const name of [id, registryId, otherForm]) if (name) byName.set(name, override)
  }

  const matched = new Set<string>()
  let applied = 0
  const engines = rowsOf(cache).map(row => {
    const override = byName.get(row.id) ?? byName.get(row.registryId)
    if (!override) return row
    const { id, registryId, command, distribution, readiness, notes } = structuredClone(override)
    applied++
    matched.add(id).add(registryId || id)
    return {
      ...row,
      command,
      distribution,
      readiness: readiness.length > 0 ? readiness : textsOf(row.readiness),
      notes: [...textsOf(row.notes), OVERRIDE_NOTE, ...notes],
      commandOverride: { applied: true, source: 'acp-registry-command-overrides', id },
    }
  })

  const unmatched = overrides
    .filter(({ id, registryId }) => !matched.has(id) && !matched.has(registryId))
    .map(({ id }) => id)
  const commandOverrides = { total: overrides.length, applied, unmatched }
  return {
    cache: { ...recordOf(cache), engines, commandOverrides },
    summary: { ...commandOverrides, invalid: 0 },
  }
}

export function acpRegistryCommandOverrideRows(file: unknown) {
  const { agents, overrides } = recordOf(file)
  return listOf([file, agents, overrides].find(Array.isArray))
    .map(recordOf)
    .flatMap(row => {
      const registryId = trimmedTextOf(row.registryId)
      const id = trimmedTextOf(row.id) || registryId
      const command = commandOf(row)
      if (!id || !command) return []
      const distribution = distributionOf(row, command.cmd === 'npx' ? 'npx' : 'operator-provided')
      return {
        id,
        registryId,
        command,
        distribution,
        readiness: textsOf(row.readiness),
        notes: textsOf(row.notes),
      }
    })
}

const rowsOf = (cache: unknown) => listOf(recordOf(cache).engines).map(recordOf)

function commandOf(row: Fields): AcpCommand | null {
  const command = recordOf(row.command)
  const cmd = trimmedTextOf(command.cmd)
  return cmd ? { cmd, ...launchOf(command) } : null
}

const distributionOf = ({ distribution }: Fields, type: string): Distribution => ({
  type,
  ...(isRecord(distribution) && structuredClone(distribution)),
})
