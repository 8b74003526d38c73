/**
 * Ties every Google action to the sign-in that began it. When the sign-in changes, its requests are aborted, no new one
 * leaves, and its results are dropped. The session stays with the work through all its waits.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import type { Result } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import { accountOwner } from '../../backend/accountOwner'
import type { ApiJsonOptions } from '../../backend/apiJson'
import { type Refusal, refuse } from '../../base/answers'
import { sha256 } from '../../base/sha256'

export const ACCOUNT_CHANGED = 'The signed-in account changed. Start this Google action again.'

export interface GoogleSessionCapture {
  /** Made of the backend and the token. Empty without a sign-in. */
  fingerprint: string
  userId: string
  /** The owner of copies on the disk (`accountOwner`). */
  owner: string
  revision: number
}

/** The person and business for which a Google action works. An empty `businessId` means personal use. */
export type GoogleContext = Result<{
  projectId?: string
  businessId?: string
  session?: GoogleSessionCapture
}>

export interface GuardOptions {
  /** Runs the work even without a sign-in. Its Google requests still fail. */
  allowAnonymous?: boolean
  /**
   * The work changes something at Google. Its result is returned even if the token was renewed meanwhile, or it would
   * be repeated.
   */
  isWrite?: boolean
}

type SignIn = Pick<MainConfig, 'backendUrl' | 'authToken' | 'userId'>

export type GoogleSessionGuard = ReturnType<typeof createGoogleSessionGuard>

export function createGoogleSessionGuard(loadGoogleSessionConfig: () => Promise<SignIn>) {
  const ambient = new AsyncLocalStorage<GoogleSessionCapture>()
  const pending = new Set<AbortController>()
  let generation = 0
  let changes = 0

  async function capture(): Promise<GoogleSessionCapture> {
    const revision = generation
    const signIn = await loadGoogleSessionConfig()
    return {
      fingerprint: fingerprintOf(signIn),
      userId: signIn.userId,
      owner: accountOwner(signIn),
      revision,
    }
  }

  /** Whether the session is still the active sign-in, and a given token belongs to it. */
  async function verify(
    session: GoogleSessionCapture | undefined,
    { token = '', backendUrl = '', allowAnonymous = false } = {},
  ): Promise<boolean> {
    const isUntouched = () => changes === 0 && session?.revision === generation
    if (!session || !isUntouched() || !(session.fingerprint || allowAnonymous)) return false
    const signIn = await loadGoogleSessionConfig()
    return (
      isUntouched() &&
      session.userId === signIn.userId &&
      session.fingerprint === fingerprintOf(signIn) &&
      (!token || session.fingerprint === fingerprintOf({ backendUrl, authToken: token }))
    )
  }

  async function isSamePerson({ owner }: GoogleSessionCapture): Promise<boolean> {
    return owner !== '' && owner === accountOwner(await loadGoogleSessionConfig()) && changes === 0
  }

  function invalidate(): void {
    generation++
    for (const request of pending) request.abort()
    pending.clear()
  }

  return {
    capture,
    verify,
    invalidate,

    /** Refuses if another sign-in than the context's is active, before or after the work. */
    async run<Answer extends Result>(
      { ok, session }: GoogleContext,
      work: () => Promise<Answer>,
      { allowAnonymous, isWrite }: GuardOptions = {},
    ): Promise<Answer | Refusal> {
      if (!ok || !session || !(await verify(session, { allowAnonymous }))) return refuse(ACCOUNT_CHANGED)
      const answer = await ambient.run(session, work)
      if (await verify(session, { allowAnonymous })) return answer
      return isWrite && (await isSamePerson(session)) ? answer : refuse(ACCOUNT_CHANGED)
    },

    async request(
      backendUrl: string,
      _pathname: string,
      options: ApiJsonOptions,
      send: (options: ApiJsonOptions) => Promise<unknown>,
    ): Promise<unknown> {
      const session = ambient.getStore() ?? (await capture())
      const isCurrent = await verify(session, { token: options.token, backendUrl })
      if (!isCurrent || session.revision !== generation) throw new Error(ACCOUNT_CHANGED)
      const request = new AbortController()
      pending.add(request)
      const signal = options.signal ? AbortSignal.any([options.signal, request.signal]) : request.signal
      try {
        return await send({ ...options, signal })
      } finally {
        pending.delete(request)
      }
    },

    /** Until the returned function is called, no session is valid. */
    beginChange(): () => void {
      let isFinished = false
      changes++
      invalidate()
      return () => {
        if (!isFinished) changes--
        isFinished = true
      }
    },

    /** The owner whose copies the current work may use. Empty outside the guard, and after the sign-in has changed. */
    async cacheOwner(): Promise<string> {
      const session = ambient.getStore()
      return session?.owner && (await verify(session)) ? session.owner : ''
    },

    /** Identifies the session of the current work. */
    contextKey(): string {
      const session = ambient.getStore()
      return session ? JSON.stringify([session.fingerprint, session.userId, session.revision]) : ''
    },
  }
}

const fingerprintOf = ({ backendUrl, authToken }: Omit<SignIn, 'userId'>) =>
  authToken ? sha256(`${backendUrl}\0${authToken}`) : ''
