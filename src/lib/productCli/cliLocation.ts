/**
 * Where the product's command-line tool is. The packaged application brings a copy of its own, so that nobody depends
 * on an old or missing installation.
 */
import { existsSync } from 'node:fs'
import { join, sep } from 'node:path'

/** The tool when the PATH has to find it. */
const ON_PATH = 'nuvro'
export const ENTRY_SCRIPT = 'nuvro.js'

/** Anything else is a program that starts by itself. */
export const isEntryScript = (path: string): boolean => path.endsWith('.js')

export type NuvroCliSource = 'env' | 'bundled' | 'dedir-dev' | 'path'

export interface CliLocationNeeds {
  env: NodeJS.ProcessEnv
  /** The folder that holds the application's code. */
  appFolder: string
  /** Where a developer works on the tool itself; empty for everybody else. */
  nuvroCliCheckout: string
}

export type CliLocation = ReturnType<typeof createCliLocation>

export function createCliLocation({ env, appFolder, nuvroCliCheckout }: CliLocationNeeds) {
  const ownPrograms = join(appFolder, 'resources', 'bin')
  const ownCopy = (...folders: string[]) => join(ownPrograms, ...folders, ENTRY_SCRIPT)

  const nuvroCliBinCandidates = (): string[] =>
    [
      env.NUVRO_CLI_BIN ?? '',
      ownCopy('nuvro-cli', 'bin'),
      ownCopy('nuvro'),
      ownCopy(),
      join(appFolder, 'resources', 'nuvro', ENTRY_SCRIPT),
      nuvroCliCheckout && join(nuvroCliCheckout, 'bin', ENTRY_SCRIPT),
      ON_PATH,
    ].filter(Boolean)

  const nuvroCliBin = (): string =>
    nuvroCliBinCandidates().find(path => path === ON_PATH || existsSync(path)) ?? ON_PATH

  /** A newer release for the orb alone: other work relies on the release of the main copy. */
  const orbNuvroCliBin = (): string =>
    [ownCopy('nuvro-orb-cli', 'bin'), join(appFolder, 'packages', 'nuvro-orb', 'bin', ENTRY_SCRIPT)].find(
      existsSync,
    ) ?? ''

  const isBundledNuvroCli = (path = nuvroCliBin()): boolean => isUnder(path, ownPrograms)

  return {
    nuvroCliBinCandidates,
    /** The tool to run. */
    nuvroCliBin,
    orbNuvroCliBin,
    orbNuvroCliCandidates: (): string[] => [
      ...new Set([ON_PATH, orbNuvroCliBin(), nuvroCliBin()].filter(Boolean)),
    ],
    isBundledNuvroCli,

    nuvroCliSource(path = nuvroCliBin()): NuvroCliSource {
      if (env.NUVRO_CLI_BIN) return 'env'
      if (isBundledNuvroCli(path)) return 'bundled'
      if (isUnder(path, nuvroCliCheckout)) return 'dedir-dev'
      return path.endsWith(ENTRY_SCRIPT) ? 'bundled' : 'path'
    },
  }
}

const isUnder = (path: string, folder: string) => folder !== '' && path.startsWith(folder + sep)
