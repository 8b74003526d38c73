import { setTimeout as pause } from 'node:timers/promises'
import { messageOf } from '../base/errors'
import { statusOfError } from './apiCallTelemetry'
import type { ApiJson, ApiJsonOptions } from './apiJson'
import { isRetryableSseTransportError } from './transportError'

const PAUSE_MS = 1500

export interface RetryOptions {
  attempts?: number
  isRetryable?: (error: unknown) => boolean
  /** Hears of each failed try that is followed by another. */
  onRetry?: (retry: { attempt: number; error: string }) => void
}

/** The gateway or the connection failed; the service itself has refused nothing. */
export const isPassingFailure = (error: unknown): boolean =>
  [502, 503, 504].includes(statusOfError(error)) || isRetryableSseTransportError(error)

export function createApiJsonWithRetry(apiJson: ApiJson) {
  return async function apiJsonWithRetry(
    baseUrl: string,
    pathname: string,
    options: ApiJsonOptions,
    { attempts = 2, isRetryable = isPassingFailure, onRetry }: RetryOptions = {},
  ): Promise<unknown> {
    for (let attempt = 1; ; attempt++) {
      try {
        return await apiJson(baseUrl, pathname, options)
      } catch (error) {
        if (attempt >= attempts || !isRetryable(error)) throw error
        onRetry?.({ attempt, error: messageOf(error) })
      }
      await pause(PAUSE_MS)
    }
  }
}
