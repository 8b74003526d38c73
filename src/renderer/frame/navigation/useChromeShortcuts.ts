import { useEffect } from 'react'
import { useStableCallback } from '../../ui'
import { findShortcut } from '../slots/shortcuts'
import { tabKey } from '../tabs/chatTab'
import { useWorkbench } from '../workbench/useWorkbench'
import { chromeShortcut } from './chromeShortcuts'

/** Once for the window: its own keys, and those of the areas. */
export function useChromeShortcuts(toggleSidebar: () => void): void {
  const workbench = useWorkbench()
  const { navigation, chats, slots, tabs } = workbench

  const onKeyDown = useStableCallback((event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || selectsText(event)) return
    const { place, back, forward } = navigation.state.getState()
    const { list, activeKey } = tabs.state.getState()

    const own =
      !belongsToBrowserView() &&
      chromeShortcut(event, {
        newChat: () => void chats.newChat(place.projectId),
        closeActiveTab: tabs.closeActiveTab,
        goBack: back.length > 0 ? navigation.goBack : undefined,
        goForward: forward.length > 0 ? navigation.goForward : undefined,
        toggleSidebar,
        tabs: list,
        activeTab: list.find(tab => tabKey(tab) === activeKey),
        activateTab: tab => tabs.activate(tab, { leavesTrace: false }),
      })
    const ofArea = findShortcut(event, slots.shortcuts)
    if (!own && !ofArea) return
    event.preventDefault()
    if (isAnswerAwaited()) return
    if (own) own()
    else if (!event.repeat) ofArea?.run(workbench)
  })

  useEffect(() => {
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [onKeyDown])
}

/** In a text, Shift and the arrows select words. */
const selectsText = ({ key, shiftKey, target }: KeyboardEvent): boolean =>
  shiftKey &&
  key.startsWith('Arrow') &&
  target instanceof HTMLElement &&
  target.matches(':read-write') &&
  Boolean('value' in target ? target.value : target.textContent)

/** A page inside the window has the keys of a browser for itself. */
const belongsToBrowserView = (): boolean =>
  document.querySelector('[data-browser-panel="expanded"]') !== null ||
  document.activeElement?.closest('[data-browser-view="true"]') != null

/** Behind a dialog nothing moves, and the browser doesn't get the key either: it would close the window. */
const isAnswerAwaited = (): boolean => document.querySelector('[aria-modal="true"]') !== null
