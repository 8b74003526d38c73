/**
 * The cloud engine costs credits of whoever is signed in. That may be another person by now than the one who has let the
 * teammate keep working.
 */
import { createCredentialsFile } from '../../account/credentialsFile'
import { readSettings } from '../../application/settings'
import { accountOwner } from '../../backend/accountOwner'
import { createFileQueue } from '../../base/files/fileQueue'
import { readProjectMemberLoopsState } from '../../members/loops/loopsState'
import { normalizeMemberAlwaysOnState } from '../../members/roster/alwaysOnState'
import type { EngineChoice } from './engineChoice'
import type { Tick } from './tick'

export async function wouldCostOthers(tick: Tick, { brain }: EngineChoice): Promise<boolean> {
  const { root, member, options, mayWrite } = tick
  if (brain.agent !== 'nuvro' || !options.keepWorking || !mayWrite) return false
  const { members } = await readProjectMemberLoopsState(root)
  const { enabledBy } = normalizeMemberAlwaysOnState(members[member])
  const payer = enabledBy && (await whoIsIn(tick))
  return Boolean(payer) && payer !== enabledBy
}

/** Empty for a token from outside, which doesn't tell whose it is. */
async function whoIsIn({ env, home }: Tick): Promise<string> {
  const saved = await createCredentialsFile({ home, ...createFileQueue() }).read()
  if (saved.state !== 'read' || env.TARQUEN_AUTH_TOKEN) return ''
  const { token: authToken, userId } = saved.credentials
  return accountOwner({ backendUrl: readSettings(env).backendUrl, authToken, userId })
}
