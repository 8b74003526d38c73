import { useEffect } from 'react'
import { useStableCallback } from '../../ui'
import { findShortcut } from '../slots/shortcuts'
import { useWorkbench } from '../workbench/useWorkbench'
import { chromeShortcut } from './chromeShortcuts'

/** Once for the window: its own keys, and those of the areas. */
export function useChromeShortcuts(toggleSidebar: () => void): void {
  const workbench = useWorkbench()
  const { navigation, chats, slots } = workbench

  const onKeyDown = useStableCallback((event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || selectsText(event) || belongsToBrowserView()) return
    const { place, back, forward } = navigation.state.getState()
    const { projectId, threadId } = place
    const newChat = () => void chats.newChat(projectId)
    const tabs = (chats.state.getState().threadsByProject[projectId] ?? [])
      .filter(({ archivedAt }) => !archivedAt)
      .map(({ id }) => id)

    const own = chromeShortcut(event, {
      newChat,
      // Until there are tabs, what can be closed is the chat in view.
      closeActiveTab: newChat,
      goBack: back.length > 0 ? navigation.goBack : undefined,
      goForward: forward.length > 0 ? navigation.goForward : undefined,
      toggleSidebar,
      tabs,
      activeTab: threadId,
      activateTab: id => navigation.go({ mainView: 'chat', threadId: id }, { leavesTrace: false }),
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
const selectsText = ({ shiftKey, target }: KeyboardEvent): boolean =>
  shiftKey &&
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
  target.value !== ''

/** A page inside the window has the keys of a browser for itself. */
const belongsToBrowserView = (): boolean =>
  document.querySelector('[data-browser-panel="expanded"]') !== null ||
  document.activeElement?.closest('[data-browser-view="true"]') != null

/** Behind a dialog nothing moves, and the browser doesn't get the key either: it would close the window. */
const isAnswerAwaited = (): boolean => document.querySelector('[aria-modal="true"]') !== null
