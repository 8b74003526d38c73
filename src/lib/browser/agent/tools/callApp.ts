import { APP_PANE_TOOL } from '../../../apps/panes/appPaneTool'
import type { Fields } from '../../../base/json/fields'
import { PATIENT_TIMEOUT_MS } from '../../../security/engineQuestions'
import { type AppCall, postToApp, resolveToken } from '../../controlLine/postToApp'

/** Tools that may wait for the person. */
const PATIENT_TOOLS = ['browser_ask_login', 'team_handoff', APP_PANE_TOOL.name]

/** Calls the application that the script's environment names. Never fails. */
export const callApp = async (
  env: NodeJS.ProcessEnv,
  call: Pick<AppCall, 'name' | 'args' | 'signal'>,
): Promise<Fields> =>
  postToApp({
    baseUrl: env.NUVRO_BROWSER_URL,
    token: env.NUVRO_BROWSER_TOKEN || (await resolveToken(env.NUVRO_BROWSER_TOKEN_FILE)),
    timeoutMs: PATIENT_TOOLS.includes(call.name) ? PATIENT_TIMEOUT_MS : undefined,
    ...call,
  })
