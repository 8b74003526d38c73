import { type PropsWithChildren, type RefObject, useEffect, useRef, useState } from 'react'
import { FindBar, useStableCallback } from '../../ui'
import { elementAt } from '../editor/editing/caret'
import { chordOf } from '../editor/editing/keys'
import { findWords } from './findWords'
import './find.css'

/** Searches the document inside it, with the key by which a browser searches a page. */
export function FindInDocument({ children }: PropsWithChildren) {
  const scope = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [isOpen, setOpen] = useState(false)

  const onKeyDown = useStableCallback((event: KeyboardEvent) => {
    const { activeElement, body } = document
    // While the person only reads, `body` has the focus.
    const isMeant = [body, field.current].includes(activeElement as HTMLInputElement)
    if (chordOf(event) !== 'Mod+f' || event.defaultPrevented) return
    if (!isMeant && !scope.current!.contains(activeElement)) return
    event.preventDefault()
    setOpen(true)
    field.current?.select()
  })
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [onKeyDown])

  return (
    <>
      {isOpen && <Search field={field} scope={scope} onClose={() => setOpen(false)} />}
      <div ref={scope} className="docs-find">
        {children}
      </div>
    </>
  )
}

interface SearchProps {
  field: RefObject<HTMLInputElement | null>
  scope: RefObject<HTMLDivElement | null>
  onClose: () => void
}

function Search({ field, scope, onClose }: SearchProps) {
  const [{ text, found, at }, setSearch] = useState({ text: '', found: [] as StaticRange[], at: 0 })
  /** Changes when another document is shown. */
  const surface = () => scope.current!.querySelector<HTMLElement>('.docs-editor-surface')!

  function search(text: string, wanted: number): StaticRange | undefined {
    const found = findWords(surface(), text)
    const at = found.length && (wanted + found.length) % found.length
    setSearch({ text, found, at })
    return found[at]
  }
  const go = (text: string, wanted: number) =>
    elementAt(search(text, wanted)?.startContainer ?? surface()).scrollIntoView({ block: 'nearest' })

  useEffect(() => field.current?.focus(), [field])
  const searchAgain = useStableCallback(() => void search(text, at))
  useEffect(() => {
    const changes = new MutationObserver(searchAgain)
    changes.observe(scope.current!, { childList: true, characterData: true, subtree: true })
    return () => changes.disconnect()
  }, [scope, searchAgain])

  useEffect(() => {
    CSS.highlights.set('docs-found', new Highlight(...found))
    CSS.highlights.set('docs-found-here', new Highlight(...found.slice(at, at + 1)))
    return () => {
      CSS.highlights.delete('docs-found')
      CSS.highlights.delete('docs-found-here')
    }
  }, [found, at])

  /** Leaves the selection on what was found. */
  function close(): void {
    onClose()
    surface().focus({ preventScroll: true })
    const match = found[at]
    if (match)
      getSelection()?.setBaseAndExtent(
        match.startContainer,
        match.startOffset,
        match.endContainer,
        match.endOffset,
      )
  }

  return (
    <FindBar
      label="Find in document"
      field={field}
      text={text}
      result={{ matches: found.length, ordinal: at + 1 }}
      onText={typed => go(typed, 0)}
      onStep={forward => go(text, at + (forward ? 1 : -1))}
      onClose={close}
    />
  )
}
