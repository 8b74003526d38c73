import { ChevronLeft, ChevronRight, X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { splitIntoSlides } from '../../../lib/docs/markdown/splitIntoSlides'
import { EmptyState, IconButton } from '../../ui'
import { ReadOnlyMarkdown } from '../ReadOnlyMarkdown'
import './slides.css'
import { type Direction, decideStep, pageStep } from './steps'

const STEP_KEYS: Record<string, Direction> = {
  ArrowRight: 'forward',
  ArrowDown: 'forward',
  PageDown: 'forward',
  ArrowLeft: 'back',
  ArrowUp: 'back',
  PageUp: 'back',
}

export interface MarkdownPresentViewProps {
  text: string
  documentPath: string
  startAt: number
  bridge: Pick<Bridge, 'readDocImage' | 'openExternal'>
  onClose: () => void
}

/** A document as a deck that fills the window. It stays on its first and its last slide until it is closed. */
export function MarkdownPresentView({
  text,
  documentPath,
  startAt,
  bridge,
  onClose,
}: MarkdownPresentViewProps) {
  const slides = useMemo(() => splitIntoSlides(text), [text])
  const [wanted, setWanted] = useState(startAt)
  const index = Math.max(0, Math.min(wanted, slides.length - 1))
  const stage = useRef<HTMLDivElement>(null)

  function goTo(slide: number) {
    if (slide === index || slides[slide] === undefined) return
    // The element with the focus is about to go, and the keys with it.
    if (stage.current!.contains(document.activeElement)) stage.current!.focus()
    stage.current!.scrollTop = 0
    setWanted(slide)
  }

  function step(direction: Direction) {
    const scroller = stage.current!
    const decided = decideStep(direction, scroller)
    const sign = direction === 'forward' ? 1 : -1
    if (decided === 'next' || decided === 'prev') goTo(index + sign)
    else scroller.scrollBy(0, sign * pageStep(scroller.clientHeight))
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, shiftKey } = event
    if (event.metaKey || event.ctrlKey || event.altKey) return
    if (STEP_KEYS[key]) step(STEP_KEYS[key])
    else if (key === ' ' && target === stage.current) step(shiftKey ? 'back' : 'forward')
    else if (key === 'Home') goTo(0)
    else if (key === 'End') goTo(slides.length - 1)
    else return
    event.preventDefault()
  }

  return (
    <Radix.Root open onOpenChange={onClose}>
      <Radix.Portal>
        <Radix.Content
          className="docs-present"
          aria-modal="true"
          aria-describedby={undefined}
          data-native-page-overlay=""
          onOpenAutoFocus={event => {
            event.preventDefault()
            stage.current?.focus()
          }}
          onKeyDown={onKeyDown}
        >
          <div ref={stage} className="docs-present-stage" tabIndex={-1}>
            {slides[index] ? (
              <ReadOnlyMarkdown
                className="docs-slide"
                content={slides[index]}
                documentPath={documentPath}
                bridge={bridge}
              />
            ) : (
              <EmptyState title="Nothing to present yet">
                Write something, and start each new slide with a divider.
              </EmptyState>
            )}
          </div>
          <footer>
            <Radix.Title>{fileNameOf(documentPath)}</Radix.Title>
            <IconButton
              label="Previous slide"
              shortcut="←"
              icon={<ChevronLeft />}
              onClick={() => step('back')}
            />
            <span role="status">
              {Math.min(index + 1, slides.length)} / {slides.length}
            </span>
            <IconButton
              label="Next slide"
              shortcut="→"
              icon={<ChevronRight />}
              onClick={() => step('forward')}
            />
            <IconButton label="End presentation" shortcut="Esc" icon={<X />} onClick={onClose} />
          </footer>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}
