import { singleFlight } from '../base/async/singleFlight'
import { isRecent } from '../base/durations'
import { type NuvroCredentials, normalizeNuvroCredsPayload } from './credentials'
import type { CredentialsFile } from './credentialsFile'

const NUVRO_CREDS_CACHE_MS = 5000

export interface CredentialsStoreNeeds {
  file: CredentialsFile
  /** Holds back whatever is tied to the signed-in person until the function that it answers is called. */
  beginAccountChange: () => () => void
  now?: () => number
}

export type CredentialsStore = ReturnType<typeof createCredentialsStore>

/**
 * The saved sign-in, for everybody in the main process who needs it. The file is read at most every five seconds,
 * since nearly every request of a window asks.
 */
export function createCredentialsStore({ file, beginAccountChange, now = Date.now }: CredentialsStoreNeeds) {
  let known: { credentials: NuvroCredentials; at: number; outlivedFile: boolean } | undefined
  const readOnce = singleFlight(readAgain)

  function rememberNuvroCreds(credentials: NuvroCredentials, outlivedFile = false): NuvroCredentials {
    known = { credentials: { ...credentials }, at: now(), outlivedFile }
    return known.credentials
  }

  async function loadNuvroCredsAsync(): Promise<NuvroCredentials> {
    if (known && isRecent(known.at, NUVRO_CREDS_CACHE_MS, now())) return { ...known.credentials }
    return { ...(await readOnce()) }
  }

  async function readAgain(): Promise<NuvroCredentials> {
    const before = known
    const saved = await file.read()
    // A sign-in, sign-out or renewal that came in meanwhile is newer than what was read.
    if (known && known !== before) return known.credentials
    // Half a file doesn't sign anybody out, unless it stays so.
    if (saved.state === 'unreadable' && known && !known.outlivedFile) {
      return rememberNuvroCreds(known.credentials, true)
    }
    return rememberNuvroCreds(saved.state === 'read' ? saved.credentials : {})
  }

  /** Saves the answer of a sign-in as the person's sign-in. */
  async function saveNuvroCreds(answer: unknown) {
    const { token, refreshToken, email, userId, provider } = normalizeNuvroCredsPayload(answer)
    if (!token) throw new Error('Nuvro did not return an access token')
    const record = {
      token,
      refresh_token: refreshToken ?? null,
      email: email ?? null,
      user_id: userId ?? null,
      provider: provider ?? 'nuvro',
      saved_at: new Date(now()).toISOString(),
    }
    const finishChange = beginAccountChange()
    try {
      await file.change(async ({ write }) => {
        await write(record)
        rememberNuvroCreds(normalizeNuvroCredsPayload(record))
      })
    } catch (cause) {
      const advice = 'Check that the folder .nuvro in your home folder can be written, then sign in again.'
      throw new Error(`Your sign-in could not be saved. ${advice}`, { cause })
    } finally {
      finishChange()
    }
    return record
  }

  return {
    loadNuvroCredsAsync,
    /** Answers the function that ends it. */
    watchNuvroCreds: (changed: () => void) => file.watch(() => readOnce().then(changed)),
    /** For callers that can't wait: what is known now. The next call knows what the file says. */
    loadNuvroCreds(): NuvroCredentials {
      loadNuvroCredsAsync()
      return { ...known?.credentials }
    },
    rememberNuvroCreds,
    saveNuvroCreds,
    /** Signs the person out, here and in the command-line tool. Fails when the sign-in is still there. */
    deleteNuvroCreds: () =>
      file.change(async ({ remove }) => {
        await remove()
        rememberNuvroCreds({})
      }),
  }
}
