import { expect, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createPane } from './pane'

test('what is typed while a new tab is on its way stands in its address field, and is opened there', async () => {
  const visits: [id: number, text: string][] = []
  let open = (_answer: { ok: true; id: number }) => {}
  const state = createStore(() => ({ surface: { tabs: [{ id: 1 }], activeTabId: 1 }, pdfs: { tabs: [] } }))
  const pane = createPane(
    {
      browserOpenTab: () => new Promise(resolve => (open = resolve)),
      browserNavigate: async (id: number, text: string) => ({ ok: visits.push([id, text]) > 0 }),
    } as unknown as Bridge,
    { state, focusField() {}, selectPdf() {} } as never,
  )
  pane.type('old')
  void pane.newTab()
  expect(pane.state.getState().typed).toBeUndefined()
  pane.type('beans')
  const going = pane.go('beans')
  pane.type('beans and')
  open({ ok: true, id: 2 })
  expect(await going).toBe(true)
  expect(visits).toEqual([[2, 'beans']])
  expect(pane.state.getState().typed).toMatchObject({ text: 'beans and' })
})
