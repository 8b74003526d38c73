import type {
  AmbientOutcomeItem,
  AmbientTap,
  NightDeepSettings,
  NightModeMic,
  NightModeStatus,
  Result,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/** Listening in the background, and the person's judgement of its results. */
export const ambient = {
  nightModeStart: request<
    {
      mic?: string
      wakeWords?: string[] | string
      preset?: string
      quietMinutes?: number
      sleepPlaylist?: string
      projectPath?: string
      maxDelegatedJobs?: number
      fastEngine?: string
      privateMode?: boolean
      deep?: NightDeepSettings
    },
    NightModeStatus & { already?: boolean }
  >().orEmpty(),
  nightModeStop: bareRequest<NightModeStatus & { ideas?: Result<{ path?: string }> }>(),
  nightModeStatus: bareRequest<NightModeStatus>(),
  onNightModeEvent: event<NightModeStatus>(),
  nightModeInterruption: request<{ action?: 'ready' | 'unavailable'; speechId?: number }, NightModeStatus>(),
  nightModeListMics: bareRequest<Result<{ mics: NightModeMic[] }>>(),
  nightModeUndo: request<string, Result<{ id?: string }>>().from((id?: string) => String(id ?? '')),
  nightModeApproveJob: request<string, NightModeStatus>().from((id?: string) => String(id ?? '')),

  ambientOutcomeItems: request<string, Result<{ items?: AmbientOutcomeItem[] }>>(),
  ambientOutcomeTap: request<
    { date: string; id: string; tap: AmbientTap },
    Result<{ item?: AmbientOutcomeItem }>
  >(),
  ambientOutcomeMissed: request<
    { date: string; sessionAt: string; text?: string; previousLines?: string[] },
    Result<{ id?: string }>
  >(),
}
