/** What a window knows of its browser, even while the pane is closed, and how other areas open it. */
import { createStore } from 'zustand/vanilla'
import type { BrowserLoginAsk, BrowserPermissionAsk, BrowserSurfaceState } from '../../../types'
import { hiddenChatBeside } from '../../files/hiddenChat'
import { perWindow } from '../../frame'
import { type PdfDocument, type PdfTabs, withPdfClosed, withPdfOpen } from './pdfTabs'

export interface BrowserState {
  /** The main process's latest state. */
  surface?: BrowserSurfaceState
  pdfs: PdfTabs
  permissionAsks: readonly BrowserPermissionAsk[]
  loginAsks: readonly BrowserLoginAsk[]
  /** The field to focus as soon as it is drawn. */
  wantedField?: 'address' | 'find'
}

const hiddenChatOf = hiddenChatBeside('browser')

export type Browser = ReturnType<typeof browserOf>

export const browserOf = perWindow(workbench => {
  const { bridge, navigation, panels } = workbench
  const state = createStore<BrowserState>(() => ({
    pdfs: { tabs: [], activeId: null },
    permissionAsks: [],
    loginAsks: [],
  }))
  const hiddenChat = hiddenChatOf(workbench)
  const changePdfs = (change: (pdfs: PdfTabs) => PdfTabs) =>
    state.setState(({ pdfs }) => ({ pdfs: change(pdfs) }))
  const selectPdf = (activeId: string | null) => changePdfs(pdfs => ({ ...pdfs, activeId }))
  const focusField = (wantedField: BrowserState['wantedField']) => state.setState({ wantedField })

  function showWebTab(): void {
    selectPdf(null)
    panels.open('browser')
  }

  function goToAddress(): void {
    focusField('address')
    panels.open('browser')
  }

  bridge.onBrowserState(surface => {
    const before = state.getState().surface ?? surface
    state.setState({ surface })
    if (surface.urlFocusSeq !== before.urlFocusSeq) focusField('address')
    if (surface.findSeq !== before.findSeq) focusField('find')
    if (surface.chatToggleSeq !== before.chatToggleSeq) hiddenChat.toggle()
  })
  bridge.onBrowserPanelOpen(showWebTab)
  bridge.onPdfLinkOpened(showWebTab)
  bridge.onBrowserPermissionAsk(ask =>
    state.setState(now => ({ permissionAsks: [...without(now.permissionAsks, ask), ask] })),
  )
  bridge.onBrowserPermissionClear(ask =>
    state.setState(now => ({ permissionAsks: without(now.permissionAsks, ask) })),
  )
  bridge.onBrowserLoginAsk(ask =>
    state.setState(now => ({ loginAsks: [...without(now.loginAsks, ask), ask] })),
  )
  bridge.onBrowserLoginClear(ask => state.setState(now => ({ loginAsks: without(now.loginAsks, ask) })))
  // Questions that were open before a reload arrive again, and may open the pane.
  bridge.browserGetState().catch(() => {})

  return {
    state,
    hiddenChat,
    showWebTab,
    goToAddress,
    focusField,
    toggle: () =>
      navigation.state.getState().place.panels.includes('browser') ? panels.close('browser') : goToAddress(),
    selectPdf,
    closePdf: (id: string) => changePdfs(pdfs => withPdfClosed(pdfs, id)),
    openPdf(document: PdfDocument): void {
      changePdfs(pdfs => withPdfOpen(pdfs, document))
      panels.open('browser')
    },
  }
})

const without = <Ask extends { requestId: number }>(asks: readonly Ask[], { requestId }: Ask) =>
  asks.filter(ask => ask.requestId !== requestId)
