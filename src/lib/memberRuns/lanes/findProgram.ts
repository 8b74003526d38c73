/**
 * Where a tick finds the engines' programs. `explicit` is what its command line names. None of these fails: a program
 * that is missing shows when it is started.
 */
import { createAgentPathEnv } from '../../base/process/agentPathEnv'
import { createExecutableSearch, firstExistingFileAsync } from '../../base/process/findExecutable'
import {
  ANTIGRAVITY_BIN_NAME,
  antigravityBinaryCandidates,
} from '../../engines/acp/antigravity/antigravityProgram'
import { createEngineSearch } from '../../engines/findEngine'
import { GROK_BIN_NAME, grokBinaryCandidates } from '../../engines/grok/grokProgram'
import type { LaneContext } from './lane'

export type ProgramPlaces = Pick<LaneContext, 'env' | 'home' | 'appPath'>
type Explicit = string | null | undefined

export async function findAntigravityBinary({ env, home }: ProgramPlaces, explicit?: Explicit) {
  const named = explicit || env.TARQUEN_ANTIGRAVITY_BIN
  const candidates = antigravityBinaryCandidates({ ...env, TARQUEN_ANTIGRAVITY_BIN: named }, home)
  return (await firstOf(explicit, candidates)) || named || env.TARQUEN_AGY_BIN || ANTIGRAVITY_BIN_NAME
}

export async function findGrokBinary({ env, home }: ProgramPlaces, explicit?: Explicit) {
  const named = explicit || env.TARQUEN_GROK_BIN
  const candidates = grokBinaryCandidates({ TARQUEN_GROK_BIN: named }, home)
  return (await firstOf(explicit, candidates)) || named || GROK_BIN_NAME
}

export const findDevinBinary = async (places: ProgramPlaces, explicit?: Explicit) =>
  (await firstOf(explicit, searchIn(places).devinCandidates())) || 'devin'

export const findCodexBinary = async (places: ProgramPlaces, explicit?: Explicit) =>
  explicit || places.env.TARQUEN_CODEX_BIN || searchIn(places).findCodexBinaryAsync()

export const usualEngine = (places: ProgramPlaces) => searchIn(places).usualEngine()

const firstOf = (explicit: Explicit, candidates: string[]) =>
  firstExistingFileAsync(explicit ? [explicit, ...candidates] : candidates)

const searchIn = ({ env, home, appPath }: ProgramPlaces) =>
  createEngineSearch({
    env,
    home,
    appFolder: appPath,
    findExecutableOnPathAsync: createExecutableSearch(createAgentPathEnv({ home, env })),
  })
