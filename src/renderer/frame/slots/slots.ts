import type { ComponentType } from 'react'
import type { MainView } from '../mainView'
import type { Contribution } from './contribution'
import { keysOf } from './shortcuts'

export type Slots = ReturnType<typeof gatherSlots>

/** What all areas have contributed, slot by slot. Throws where two claim what only one can have. */
export function gatherSlots(contributions: readonly Contribution[]) {
  const all = <Item>(of: (area: Contribution) => Item | readonly Item[] | undefined): readonly Item[] =>
    contributions.flatMap(area => of(area) ?? [])
  const views = all(area => Object.entries(area.views ?? {})) as readonly [MainView, ComponentType][]
  const panels = all(area => area.panels)
  const shortcuts = all(area => area.shortcuts)
  refuseRepeats([
    ...views.map(([view]) => `the view ${view}`),
    ...panels.map(({ id }) => `the panel ${id}`),
    ...shortcuts.map(shortcut => `the shortcut ${keysOf(shortcut)}`),
  ])
  return {
    views: new Map(views),
    panels,
    shortcuts,
    settings: all(area => area.settings),
    overlays: all(area => area.overlays),
    commands: all(area => area.commands),
    sidebarNav: all(area => area.sidebarNav),
    topBarItems: all(area => area.topBarItems),
    sidebarItems: all(area => area.sidebarItems),
    sidebarRoster: all(area => area.sidebarRoster),
    aboveChat: all(area => area.aboveChat),
    besideChat: all(area => area.besideChat),
    aboveComposer: all(area => area.aboveComposer),
    composerButtons: all(area => area.composerButtons),
    messageCards: all(area => area.messageCards),
    chatHooks: all(area => area.chatHooks),
    start: all(area => area.start),
  }
}

function refuseRepeats(claims: readonly string[]): void {
  const repeated = claims.find((claim, at) => claims.indexOf(claim) < at)
  if (repeated) throw new Error(`Two areas contribute ${repeated}.`)
}
