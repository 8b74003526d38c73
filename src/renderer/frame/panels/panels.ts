import type { ViewName } from '../../../lib/windows/viewNames'
import type { Navigation } from '../navigation/navigation'

export type Panels = ReturnType<typeof createPanels>

/** Which panels are open is part of the person's place: Back and a reload bring them again. */
export function createPanels(navigation: Navigation) {
  const openNow = () => navigation.state.getState().place.panels
  const withPanel = (id: ViewName) => (openNow().includes(id) ? openNow() : [...openNow(), id])
  const open = (id: ViewName) => navigation.go({ panels: withPanel(id) })
  const close = (id: ViewName) => navigation.go({ panels: openNow().filter(other => other !== id) })
  return {
    open,
    close,
    toggle: (id: ViewName) => (openNow().includes(id) ? close(id) : open(id)),
    showChatBeside: (projectId: string, threadId: string) =>
      navigation.go({ panels: withPanel('split-chat'), splitChat: { projectId, threadId } }),
  }
}
