/**
 * The cloud engine costs credits of whoever is signed in. That may be another person by now than the one who has let the
 * teammate keep working, or has left the team's loop on.
 */
import { createCredentialsFile } from '../../account/credentialsFile'
import { readSettings } from '../../application/settings'
import { accountOwner } from '../../backend/accountOwner'
import { createFileQueue } from '../../base/files/fileQueue'
import { readProjectMemberLoopsState } from '../../members/loops/loopsState'
import { normalizeMemberAlwaysOnState } from '../../members/roster/alwaysOnState'
import type { EngineChoice } from './engineChoice'
import type { Tick } from './tick'

/** The variable with which the team's loop hands on who has started it, as `accountOwner` names them. */
export const LOOP_ENABLED_BY = 'NUVRO_LOOP_ENABLED_BY'

export async function wouldCostOthers(tick: Tick, { brain }: EngineChoice): Promise<boolean> {
  if (brain.agent !== 'nuvro' || !tick.mayWrite) return false
  const enabledBy = tick.options.keepWorking ? await keptWorkingBy(tick) : tick.env[LOOP_ENABLED_BY]
  const payer = enabledBy && (await whoIsIn(tick))
  return Boolean(payer) && payer !== enabledBy
}

async function keptWorkingBy({ root, member }: Tick): Promise<string | null> {
  const { members } = await readProjectMemberLoopsState(root)
  return normalizeMemberAlwaysOnState(members[member]).enabledBy
}

/** Empty for a token from outside, which doesn't tell whose it is. */
export async function whoIsIn({ env, home }: Pick<Tick, 'env' | 'home'>): Promise<string> {
  const saved = await createCredentialsFile({ home, ...createFileQueue() }).read()
  if (saved.state !== 'read' || env.TARQUEN_AUTH_TOKEN) return ''
  const { token: authToken, userId } = saved.credentials
  return accountOwner({ backendUrl: readSettings(env).backendUrl, authToken, userId })
}
