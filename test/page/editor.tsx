/** Runs in a page: the markdown editor under a host that writes down what it is told. */
import { createRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { Bridge } from '../../bridge/page'
import { likeBefore } from '../../src/lib/docs/markdown/likeBefore'
import { slideIndexAtNode } from '../../src/renderer/docs/editor/editing/slides'
import { MarkdownBlockEditor } from '../../src/renderer/docs/editor/MarkdownBlockEditor'
import { elementToMarkdown } from '../../src/renderer/docs/editor/roundTrip/elementToMarkdown'
import '../../src/renderer/look/theme.css'
import { TooltipProvider } from '../../src/renderer/ui'

const holder = document.body.appendChild(document.createElement('main'))
holder.style.cssText = 'position: fixed; inset: 0; background: var(--background)'
const page = createRoot(holder)
const readDraftRef = createRef<() => string>()
let setFile: (file: { text: string; path: string }) => void

/** What the host has heard, in order. */
const heard: string[][] = []

/** A test may add members. */
const bridge: Bridge = {
  ...window.tarquen!,
  async readDocImage(path: string) {
    heard.push(['readDocImage', path])
    return 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='
  },
  openExternal: async (url: string) => heard.push(['openExternal', url]) > 0,
}

function Host({ text }: { text: string }) {
  const [file, set] = useState({ text, path: '/notes/plans/doc.md' })
  setFile = set
  return (
    <MarkdownBlockEditor
      value={file.text}
      documentPath={file.path}
      projectPath="/notes"
      onChange={changed => {
        heard.push(['onChange', changed])
        set(now => ({ ...now, text: changed }))
      }}
      readDraftRef={readDraftRef}
      bridge={bridge}
      onSelectAllInSource={() => heard.push(['onSelectAllInSource'])}
      versionHistory={restore => (
        <button type="button" onClick={() => restore('An earlier version')}>
          Restore
        </button>
      )}
      autoFocus
    />
  )
}

const surface = () => holder.querySelector<HTMLElement>('[role="textbox"]')!

/** Where some words begin or end in the surface's text. */
function placeOf(words: string, edge: 'start' | 'end'): [Node, number] {
  const walker = document.createTreeWalker(surface(), NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const at = walker.currentNode.textContent!.indexOf(words)
    if (at >= 0) return [walker.currentNode, edge === 'start' ? at : at + words.length]
  }
  throw new Error(`"${words}" is not in the document.`)
}

export const editor = {
  heard,
  bridge,
  open(text: string) {
    flushSync(() => page.render(null))
    heard.length = 0
    flushSync(() =>
      page.render(
        <TooltipProvider>
          <Host text={text} />
        </TooltipProvider>,
      ),
    )
  },
  close: () => flushSync(() => page.render(null)),
  /** Another text, or another file, from outside. */
  load: (text: string, path = '/notes/plans/doc.md') => flushSync(() => setFile({ text, path })),
  draft: () => readDraftRef.current!(),
  /** What the surface would be saved as, whether it was edited or not. */
  readBack: () => likeBefore(readDraftRef.current!(), elementToMarkdown(surface())),
  slideOfEachBlock: () => Array.from(surface().children, block => slideIndexAtNode(surface(), block)),
  /** From the start of some words to the end of others; without the first, a caret. */
  select(from: string | undefined, to: string) {
    const end = placeOf(to, 'end')
    end[0].parentElement!.closest<HTMLElement>('[contenteditable="true"]')!.focus()
    getSelection()!.setBaseAndExtent(...(from ? placeOf(from, 'start') : end), ...end)
  },
  /** Fills the computer's clipboard as another program would. */
  copy(data: Record<string, string>) {
    const fill = (event: ClipboardEvent) => {
      event.preventDefault()
      event.stopPropagation()
      for (const [type, text] of Object.entries(data)) event.clipboardData!.setData(type, text)
    }
    document.addEventListener('copy', fill, { once: true, capture: true })
    document.execCommand('copy')
  },
  /** With the text that other programs put beside a picture of it. */
  pastePicture(text = '') {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    clipboardData.setData('text/html', text && `<table><tr><td>${text}</table>`)
    clipboardData.items.add(new File(['GIF89a'], 'shot.gif', { type: 'image/gif' }))
    surface().dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  },
}

Object.assign(window, { editor })
