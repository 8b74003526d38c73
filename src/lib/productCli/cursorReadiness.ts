/** The Cursor engine comes with the application and needs nothing but a signed-in person. */
import type { CursorReadiness } from '../../types'

/** What a message to the Cursor engine asks for. */
export interface CursorIntent {
  skills?: boolean
  calendar?: boolean
  integrations?: boolean
  tasks?: boolean
  slash?: boolean
}

export const cursorIntentNeedsNuvroCli = (intent: CursorIntent): boolean =>
  Boolean(intent.skills || intent.calendar || intent.integrations || intent.tasks || intent.slash)

/** Whether the engine may work on this computer; else it works in the cloud alone. */
export const shouldUseDesktopCursorLocalSdk = (env: NodeJS.ProcessEnv): boolean =>
  !/^(?:0|false|no|off)$/i.test(env.TARQUEN_CURSOR_LOCAL_SDK ?? '')

export interface CursorReadinessFacts {
  env: NodeJS.ProcessEnv
  cursorApiKey?: string
  nuvroSignedIn?: boolean
}

export function buildCursorEngineReadiness(facts: CursorReadinessFacts): CursorReadiness {
  const { env, cursorApiKey = '', nuvroSignedIn = false } = facts
  const usesBackendKey = nuvroSignedIn && !cursorApiKey
  const auth = `auth=${cursorApiKey ? 'dev CURSOR_API_KEY' : 'cloud credential'}`
  const wording = nuvroSignedIn ? signedIn : signedOut
  return {
    ok: nuvroSignedIn,
    usesBackendKey,
    ...wording(shouldUseDesktopCursorLocalSdk(env), auth, usesBackendKey),
  }
}

type Wording = Omit<CursorReadiness, 'ok' | 'usesBackendKey'>

const signedIn = (local: boolean, auth: string, usesBackendKey: boolean): Wording =>
  local
    ? {
        sdkRuntime: 'local',
        command: 'This Mac + Nuvro cloud',
        detail:
          'Included with Nuvro Desktop. Uses this Mac for local projects; your Nuvro account when needed.',
        operatorDetail: `runtime=local; ${auth}; uses_backend_key=${usesBackendKey}; bundled=true`,
      }
    : {
        sdkRuntime: 'backend',
        command: 'Nuvro cloud',
        detail: 'Included with Nuvro Desktop. Runs through your Nuvro account.',
        operatorDetail: `runtime=backend; ${auth}; bundled=true`,
      }

const signedOut = (local: boolean, auth: string): Wording => ({
  sdkRuntime: 'signed_out',
  command: 'Sign in required',
  ...(local
    ? {
        detail: 'Sign in to Nuvro to turn on Nuvro Code Fast.',
        operatorDetail: `runtime=blocked; signed_in=false; local_sdk=true; ${auth}`,
      }
    : {
        detail: 'Sign in to use Nuvro Code Fast on your projects.',
        operatorDetail: `runtime=signed_out; signed_in=false; ${auth}; bundled=true`,
      }),
})
