/**
 * What this window knows of background listening. Until it has heard of a session, the rest of the area isn't loaded.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { NightModeStatus } from '../../types'
import { perWindow, useWorkbench } from '../frame'
import { windowStorage } from '../windowStorage'

const USED_KEY = 'tarquen:ambient-used:v1'

interface Known {
  status?: NightModeStatus
  /** Why the person's last change failed, whichever control they used. */
  failure?: string
}

export const ambientStatusOf = perWindow(() => createStore<Known>(() => ({})))

export const useAmbientStatus = <Piece>(select: (status?: NightModeStatus) => Piece): Piece =>
  useStore(ambientStatusOf(useWorkbench()), ({ status }) => select(status))

/** Asking for the status builds the service, so a new window asks only if somebody has listened before. */
export const hasListened = (): boolean => windowStorage.read(USED_KEY) === '1'

export const noteListening = (): void => windowStorage.write(USED_KEY, '1')
