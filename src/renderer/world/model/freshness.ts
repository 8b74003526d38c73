/**
 * A late answer must not change a view that shows something else: each read gets a test of whether it is still wanted.
 */
import type { Outcome } from '../../../types'

export type Reading<Found> = { status: 'loading' } | { status: 'unavailable' } | ({ status: 'ready' } & Found)

export const LOADING = { status: 'loading' } as const
export const UNAVAILABLE = { status: 'unavailable' } as const

export type IsCurrent = () => boolean

/**
 * For one kind of read. Each call starts an attempt and returns its test, which fails once a newer attempt has started.
 */
export function createAttempts(): (alsoHolds: IsCurrent) => IsCurrent {
  let newest = 0
  return alsoHolds => {
    const attempt = ++newest
    return () => attempt === newest && alsoHolds()
  }
}

/** Asks only if `isCurrent` holds, and applies the answer only if it still does. */
export async function readWhile<Found extends object>(
  isCurrent: IsCurrent,
  ask: () => Promise<Outcome<Found>>,
  apply: (reading: Reading<Found>) => void,
): Promise<void> {
  if (!isCurrent()) return
  const answer = await ask().catch(() => undefined)
  if (isCurrent()) apply(answer?.ok ? { ...answer, status: 'ready' } : UNAVAILABLE)
}

export const ready = <Found>(reading: Reading<Found> | undefined): Found | undefined =>
  reading?.status === 'ready' ? reading : undefined
