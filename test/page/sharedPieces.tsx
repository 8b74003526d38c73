/** Pieces of src/renderer/ui, shown over a window's page for test/app/frame/slots.test.ts. */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { ViewErrorBoundary } from '../../src/renderer/frame/failures/ViewErrorBoundary'
import { lazyView, Slot, WindowedList } from '../../src/renderer/ui'

const stage = document.body.appendChild(document.createElement('div'))
stage.style.cssText = 'position: fixed; inset: 0; display: flex; flex-direction: column'
const root = createRoot(stage)
const show = (content: ReactNode) => root.render(content)

function Broken(): never {
  throw new Error('broken')
}

let loads = 0
const Unsteady = lazyView<object>(async () => {
  if (++loads === 1) throw new Error('unreadable')
  return () => <p>Loaded after all</p>
})

Object.assign(window, {
  showRows: (length: number) =>
    show(
      <WindowedList
        label="Vines"
        items={Array.from({ length }, (_, at) => `Vine ${at + 1}`)}
        idOf={name => name}
        guessHeight={() => 30}
        renderRow={name => <div style={{ height: 30 }}>{name}</div>}
      />,
    ),
  showFailures: () =>
    show(
      <>
        <Slot items={[Broken, () => <p>Still here</p>]} />
        <ViewErrorBoundary view="feed">
          <Unsteady />
        </ViewErrorBoundary>
      </>,
    ),
})
