import { useCallback, useEffect, useState } from 'react'
import { hasText, listOf } from '../../lib/base/json/fields'
import { isRecord } from '../../lib/base/json/json'
import type { ComputerUseStatus } from '../../types'
import { useWorkbench } from '../frame'

/** The view's own live copy of the status; null until it is known. */
export function useComputerUseStatus() {
  const api = useWorkbench().bridge.computerUse
  const [status, setStatus] = useState<ComputerUseStatus | null>(null)
  const merge = useCallback(
    (update: unknown) => setStatus(held => normalizeComputerUseStatus(update, held)),
    [],
  )
  // A failure leaves what is known.
  const refresh = useCallback(() => api.getStatus().then(merge, () => {}), [api, merge])

  useEffect(() => {
    void refresh()
    const unsubscribe = api.onStateChange(update => (isRecord(update) ? merge(update) : refresh()))
    // Permissions are granted in another application, and nobody tells us.
    window.addEventListener('focus', refresh)
    return () => {
      window.removeEventListener('focus', refresh)
      unsubscribe()
    }
  }, [api, merge, refresh])

  return { api, status, setStatus, refresh }
}

/** An update changes only the fields that it carries. */
export function normalizeComputerUseStatus(
  update: unknown,
  held: ComputerUseStatus | null,
): ComputerUseStatus | null {
  if (!isRecord(update)) return held
  const { enabled, screenRecording, accessibility, allowedApps, active } = { ...held, ...update }
  return {
    enabled: Boolean(enabled),
    screenRecording:
      screenRecording === 'granted' || screenRecording === 'denied' ? screenRecording : 'not-determined',
    accessibility: Boolean(accessibility),
    allowedApps: listOf(allowedApps).filter(hasText),
    active: Boolean(active),
  }
}
