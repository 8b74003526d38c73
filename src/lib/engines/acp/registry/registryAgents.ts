/** Entries of the public registry of agents as engine rows. The application fetches neither the registry nor an archive. */
import { type Fields, listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import type { Machine } from '../../../base/machine'
import {
  type AcpCommand,
  type AcpEngine,
  type Distribution,
  TARQUEN_ACP_ENGINES,
  UNPROVED,
} from './engineTable'

export type Platform = Pick<Machine, 'platform' | 'arch'>

/** A range or a tag would run whatever is published tomorrow. */
const EXACT_PACKAGE = /^[^-\s]\S*(?:@|==)\d+\.\d+\.\d+(?:[-+][\w.+-]+)?$/

/** The built-in rows and every agent that they don't cover, the most important first. */
export function buildAcpSupportMatrix(entries: readonly unknown[], machine: Platform): AcpEngine[] {
  const others = entries.map(recordOf).filter(entry => textOf(entry.id) && !builtInRowOf(entry))
  const rank = ({ priority }: AcpEngine) => priority || 99
  return structuredClone([
    ...TARQUEN_ACP_ENGINES,
    ...others.map(entry => classifyRegistryAgent(entry, machine)),
  ]).sort((a, b) => rank(a) - rank(b) || a.id.localeCompare(b.id))
}

export function classifyRegistryAgent(entry: Fields, machine: Platform): AcpEngine {
  const builtIn = builtInRowOf(entry)
  if (builtIn) return structuredClone(builtIn)
  const registryId = textOf(entry.id)
  const label = textOf(entry.name) || registryId
  const distribution = normalizeRegistryDistribution(entry, machine)
  return {
    ...UNPROVED,
    id: `registry:${registryId}`,
    registryId,
    label,
    provider: Array.isArray(entry.authors) ? textOf(entry.authors[0]) : label,
    priority: 50,
    command: commandFromDistribution(distribution),
    distribution,
    readiness: ['registry install/readiness check', 'provider auth check'],
    notes: [
      'Generic registry agent imported through ACP standard discovery.',
      'Installation and permissions require explicit approval.',
    ],
  }
}

function normalizeRegistryDistribution(entry: Fields, machine: Platform): Distribution {
  const ways = recordOf(entry.distribution)
  for (const type of ['npx', 'uvx']) {
    const way = ways[type]
    if (isRecord(way)) return { type, package: textOf(way.package), ...launchOf(way) }
  }
  if (!isRecord(ways.binary)) return { type: Object.keys(ways).sort().join('+') || 'unknown' }

  const currentPlatform = currentRegistryPlatform(machine)
  const here = recordOf(ways.binary[currentPlatform])
  const cmd = trimmedTextOf(here.cmd).split(/[/\\]/).findLast(Boolean)
  return {
    type: 'binary',
    platforms: Object.keys(ways.binary).sort(),
    currentPlatform,
    ...(textOf(here.archive) && { archive: textOf(here.archive) }),
    ...(cmd && { command: { cmd, ...launchOf(here), registryCmd: textOf(here.cmd) } }),
  }
}

function currentRegistryPlatform({ platform, arch }: Platform): string {
  const names: Record<string, string> = { win32: 'windows', arm64: 'aarch64', x64: 'x86_64' }
  return [platform, arch].map(name => names[name] ?? name).join('-')
}

/** The arguments and, where there is one, the environment of a command that somebody else wrote. */
export function launchOf({ args, env }: { args?: unknown; env?: unknown }): Omit<AcpCommand, 'cmd'> {
  const variables = Object.entries(recordOf(env)).filter(([name]) => name)
  return {
    args: textsOf(args),
    ...(variables.length > 0 && {
      env: Object.fromEntries(variables.map(([name, value]) => [name, String(value)])),
    }),
  }
}

export const textsOf = (list: unknown): string[] => listOf(list).map(String).filter(Boolean)

function commandFromDistribution(distribution: Distribution): AcpCommand | null {
  const { type, package: name = '', command } = distribution
  if (command) return { cmd: command.cmd, ...launchOf(command) }
  if (!EXACT_PACKAGE.test(name)) return null
  const launch = launchOf(distribution)
  return { cmd: type, ...launch, args: [...(type === 'npx' ? ['-y'] : []), name, ...launch.args] }
}

const builtInRowOf = ({ id }: Fields) => TARQUEN_ACP_ENGINES.find(({ registryId }) => id && registryId === id)
