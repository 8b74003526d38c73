/** What a call answers to the backend. */
import type { ComputerUseRefusal } from '../../../types'
import { type Fields, finiteNumber, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { normalizeApp } from '../apps/app'
import {
  type Display,
  displayReport,
  type Point,
  pointOf,
  pointOnDisplay,
  pointsToShot,
  type ScreenView,
  type Size,
} from './screenView'

export type ComputerResult = {
  ok: boolean
  action: string | null
  refused?: ComputerUseRefusal
  error?: string
  frontmost_app?: string | null
  /** In pixels of the screenshot. */
  cursor?: (Point & { on_display: boolean }) | null
  display?: Display
  screenshot?: Size & { media_type: 'image/png' | 'image/jpeg'; data: string }
}

/** Ends an action that must not be done. The model reads the message. */
export class Refusal extends Error {
  readonly code: ComputerUseRefusal

  constructor(code: ComputerUseRefusal, message: string) {
    super(message)
    this.code = code
  }
}

export const stoppedByPerson = () => new Refusal('user_stopped', 'Stopped by the person.')

const MAX_ERROR_CHARS = 300

export const refusal = (action: string | null, { code, message }: Refusal): ComputerResult => ({
  ok: false,
  action,
  refused: code,
  error: message,
})

export const failure = (action: string | null, error: string): ComputerResult => ({
  ok: false,
  action,
  error: error.slice(0, MAX_ERROR_CHARS),
})

/** How the screen looks in a reply of the helper. */
export function report(reply: Fields, view: ScreenView): Omit<ComputerResult, 'ok' | 'action'> {
  const { data, media_type, width, height } = recordOf(reply.screenshot)
  const { x, y } = pointOf(recordOf(reply.cursor))
  return {
    frontmost_app: normalizeApp(reply.frontmost)?.name ?? null,
    cursor: isRecord(reply.cursor)
      ? { ...pointsToShot(view, x, y), on_display: pointOnDisplay(view, x, y) }
      : null,
    display: displayReport(view),
    ...(typeof data === 'string' && {
      screenshot: {
        media_type: media_type === 'image/png' ? media_type : 'image/jpeg',
        data,
        width: finiteNumber(width) || view.shot.width,
        height: finiteNumber(height) || view.shot.height,
      },
    }),
  }
}
