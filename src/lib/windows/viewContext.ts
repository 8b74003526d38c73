import { oneOf } from '../base/json/fields'
import { VIEW_NAMES, type ViewName } from './viewNames'

/** What a window shows and has shown before, for the logs. */
export interface ViewContext {
  view: ViewName | 'unknown'
  /** The pane docked beside the view. */
  dock: ViewName | null
  previousView: ViewName | 'unknown'
  previousDock: ViewName | null
}

export const viewName = (value: unknown): ViewName | 'unknown' => knownView(value) ?? 'unknown'

/** Returns `previous` itself if nothing has changed. */
export function nextViewContext(
  previous: ViewContext | undefined,
  view: unknown,
  dock: unknown,
): ViewContext {
  const shown = { view: viewName(view), dock: knownView(dock) }
  if (previous?.view === shown.view && previous.dock === shown.dock) return previous
  return { ...shown, previousView: previous?.view ?? 'unknown', previousDock: previous?.dock ?? null }
}

const knownView = (value: unknown) => oneOf(VIEW_NAMES, value) ?? null
