import type { Fields } from '../base/json/fields'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import type { FeedAnswer } from './answers'
import type { FeedRoute } from './business/backendCall'
import type { CloudFeed } from './business/cloudFeed'
import type { KeyedSource } from './source'
import type { FeedTool } from './tool/feedTool'

/** A request of a window. It checks what it was asked before anything runs. */
export type Operation = (source: KeyedSource, asked: Fields) => Promise<FeedAnswer<object>>

/** What the operations work with: the three ways to a feed, the clock and the log. */
export interface OperationNeeds {
  tool: FeedTool
  remote: FeedRoute
  element: CloudFeed
  whoIsIn: () => Promise<string>
  now: () => number
  /** Gets counts, flags and durations; never words, names or paths. */
  logTelemetry: LogTelemetry
}

/** A read that both sources name alike. */
export const plainRead =
  ({ tool, remote }: OperationNeeds, name: string) =>
  (source: KeyedSource): Promise<FeedAnswer> =>
    source.kind === 'local' ? tool.read(source, name) : remote(source, `/${name}`)
