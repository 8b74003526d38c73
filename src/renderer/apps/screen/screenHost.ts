import { createContext, useContext } from 'react'
import type { AppForm, Result } from '../../../types'
import type { TableChoices } from './table/tableRows'

/** A screen changes nothing by itself. Actions without a callback aren't offered. */
export interface ScreenCallbacks {
  /** Sends a prompt to the local engine, with its subject in `about`. */
  onAction?: (prompt: string, about?: string) => void
  onConnect?: (integrationId: string) => void
  /** The address may carry `?subject=`. */
  onEmail?: (address: string) => void
  onMutate?: (
    change: Pick<AppForm, 'op' | 'identifier'> & { values: Record<string, string> },
  ) => Promise<Result>
  /** Makes a saved list from plain words. */
  onMakeView?: (words: string) => Promise<Result<{ slug?: string; name?: string; count?: number }>>
  onRefresh?: () => void
  /** The storage key for half-typed forms. Without it they are lost with the screen. */
  formsKeptAs?: string
}

/** Shared by the blocks of a view. */
export interface ScreenHost extends ScreenCallbacks {
  /** Undefined for an item without its own screen. */
  opener: (id: string, title: string) => (() => void) | undefined
  /** Keeps a table's choices while another screen covers it. */
  tableMemo: Map<string, TableChoices>
}

export const ScreenHostContext = createContext<ScreenHost | null>(null)

export const useScreenHost = (): ScreenHost => useContext(ScreenHostContext)!
