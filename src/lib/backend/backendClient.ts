import type { LogTelemetry } from '../telemetry/logTelemetry'
import { createApiCallTelemetry } from './apiCallTelemetry'
import { type ApiJsonNeeds, createApiJson } from './apiJson'
import { createConnectionPools } from './connectionPools'
import { createPrewarmConnection } from './prewarmConnection'
import { createReadCache } from './readCache'
import { readPrefixesChangedBy } from './staleReads'
import { createStreamFrames, createStreamSseGet } from './streamFrames'
import { createStreamSsePost, createStreamSsePostWithRetry } from './streamSsePost'

export interface BackendClientNeeds
  extends Pick<ApiJsonNeeds, 'nuvroSession' | 'googleSessionGuard' | 'now'> {
  logTelemetry: LogTelemetry
}

export type BackendClient = ReturnType<typeof createBackendClient>

/** Everything the main process uses to talk to the backend, on shared connections. One of it lives as long as the process. */
export function createBackendClient({ logTelemetry, now = Date.now, ...session }: BackendClientNeeds) {
  const pools = createConnectionPools()
  const telemetry = createApiCallTelemetry({
    logTelemetry,
    now,
    // Runs before the caller resumes: who writes and then reads never gets the answer from before.
    onSettled({ method, pathname, status }) {
      const staleReads = status >= 200 && status <= 399 ? readPrefixesChangedBy(method, pathname) : []
      if (staleReads.length > 0) reads.forgetApiJsonCache(staleReads)
    },
  })
  const calls = createApiJson({ pools, telemetry, now, ...session })
  const reads = createReadCache({ ...calls, telemetry, now })
  const streamSsePost = createStreamSsePost(pools)
  const streamFrames = createStreamFrames(pools)
  return {
    ...pools,
    ...calls,
    ...reads,
    streamFrames,
    streamSseGet: createStreamSseGet(streamFrames),
    streamSsePost,
    streamSsePostWithRetry: createStreamSsePostWithRetry(streamSsePost),
    prewarmNuvro2CloudConnection: createPrewarmConnection(pools, now),
  }
}
