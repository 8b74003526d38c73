import { createContext, useContext } from 'react'
import type { AppForm, Result } from '../../../types'
import type { TableChoices } from './table/tableRows'

/** A screen changes nothing by itself. What its host doesn't answer isn't offered. */
export interface ScreenCallbacks {
  /** Hands a prompt to the local engine, with what it is about. */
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
  /** Under which half-typed forms wait for the person to come back. Without it they go with the screen. */
  formsKeptAs?: string
}

/** What the blocks of a view share. */
export interface ScreenHost extends ScreenCallbacks {
  /** Nothing for an item that has no screen of its own. */
  opener: (id: string, title: string) => (() => void) | undefined
  /** Outlives a table that another screen covers. */
  tableMemo: Map<string, TableChoices>
}

export const ScreenHostContext = createContext<ScreenHost | null>(null)

export const useScreenHost = (): ScreenHost => useContext(ScreenHostContext)!
