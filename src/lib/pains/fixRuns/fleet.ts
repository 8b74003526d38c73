/** What we use of the fleet, the part of the command-line tool that runs engines in sealed checkouts. */
import { createRequire } from 'node:module'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Fields } from '../../base/json/fields'
import type { Captured } from './commands'

export interface Fleet {
  /** Returns a dispatch receipt. */
  runDispatchFlight(options: Fields): Promise<Fields>
  seedTrustedReviewDependencies(places: { worktreePath: string; sourceRoot: string }): unknown
  /** The next flight copies the patch into the builder's checkout. */
  registerTrustedNativeRetryPatch(patch: string | null): void
  /** Copies the file at once. */
  registerTrustedNativeCodexAdapter(file: string): void
  defaultTrustedVerifyRunner?(command: string, folder: string): Captured
  reviewOnlyEngineEnvironment(folder: string, rights: { writable: false; network: false }): NodeJS.ProcessEnv
  runInReapedProcessGroup(
    command: string,
    args: string[],
    options: { cwd: string; env: NodeJS.ProcessEnv; encoding: 'utf8'; timeout: number; maxBuffer: number },
    controlFolder: string,
    statusFile: string | undefined,
  ): FinishedRun
}

export interface FinishedRun {
  status: number | null
  stdout?: string
  stderr?: string
  error?: { message: string }
}

export interface CertifiedVerifiers {
  parseVerifyCommand(command: string): { ok: boolean; cwd?: string }
}

export async function loadFleet(cliRoot: string): Promise<Fleet> {
  const fleet = await loadModule<Fleet>(cliRoot, 'fleet')
  // Searches the source text, as the fleet doesn't report its abilities.
  const flight = String(fleet.runDispatchFlight)
  if (!flight.includes('validatorModels') || !flight.includes('requiresIndependentValidator'))
    throw new Error(
      'The bundled Nuvro CLI cannot pin and independently review this fix. Update its supported fleet runtime.',
    )
  return fleet
}

export const loadCertifiedVerifiers = (cliRoot: string) =>
  loadModule<CertifiedVerifiers>(cliRoot, 'auto-accept-certified')

/** Loads a module of either kind, with any extension. */
async function loadModule<Module>(cliRoot: string, name: string): Promise<Module> {
  let file: string
  try {
    file = createRequire(import.meta.url).resolve(join(resolve(cliRoot), 'lib', name))
  } catch (cause) {
    throw new Error(`The Nuvro CLI in ${cliRoot} has no lib/${name}. Install or update it.`, { cause })
  }
  const loaded = await import(/* @vite-ignore */ pathToFileURL(file).href)
  return loaded.default ?? loaded
}
