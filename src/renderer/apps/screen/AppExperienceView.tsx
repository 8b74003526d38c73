import { useLayoutEffect, useRef, useState } from 'react'
import type { AppExperience } from '../../../types'
import { Button } from '../../ui'
import { Blocks } from './Blocks'
import { StatCard } from './cards/StatCard'
import { type ScreenCallbacks, type ScreenHost, ScreenHostContext } from './screenHost'
import './screen.css'

export interface AppExperienceViewProps extends ScreenCallbacks {
  /** A new object, even an equal one, returns to the first screen, unless it follows from the person's own change. */
  experience: AppExperience
}

interface Opened {
  id: string
  title: string
}

/** Shows any screen made of blocks, in the given width. Without callbacks it is read-only. */
export function AppExperienceView({ experience, ...callbacks }: AppExperienceViewProps) {
  const [tableMemo] = useState<ScreenHost['tableMemo']>(() => new Map())
  const [{ record, stack }, setPath] = useState({ record: experience, stack: [] as Opened[] })
  const [steps, setSteps] = useState(0)
  const [writes, setWrites] = useState(0)
  const blocksOf = (id: string) => (Object.hasOwn(experience.details, id) ? experience.details[id]! : [])
  if (record !== experience)
    setPath({
      record: experience,
      stack: writes > 0 ? stack.filter(({ id }) => blocksOf(id).length > 0) : [],
    })
  const top = stack.at(-1)
  const blocks = top ? blocksOf(top.id) : experience.entry
  const stats = blocks.filter(block => block.type === 'stat')
  // An opening note, such as that the figures are a sample, must come before them.
  const opening = stats.length > 0 && blocks[0]?.type === 'note' ? blocks.slice(0, 1) : []

  // The pressed control is gone with its screen, and a long list may have been scrolled far down.
  const view = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (steps === 0) return
    view.current?.focus({ preventScroll: true })
    view.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })
  }, [steps])

  function go(stack: Opened[]): void {
    setPath({ record: experience, stack })
    setSteps(steps + 1)
  }
  const opener: ScreenHost['opener'] = (id, title) => {
    if (blocksOf(id).length > 0) return () => go([...stack, { id, title }])
  }
  /** After saving, the screen stays open with its confirmation. */
  const staying = <Args extends unknown[], Answer>(write: ((...args: Args) => Promise<Answer>) | undefined) =>
    write &&
    (async (...args: Args) => {
      setWrites(count => count + 1)
      return write(...args).finally(() => setWrites(count => count - 1))
    })
  const host: ScreenHost = {
    ...callbacks,
    onMutate: staying(callbacks.onMutate),
    onMakeView: staying(callbacks.onMakeView),
    opener,
    tableMemo,
  }

  return (
    <ScreenHostContext value={host}>
      <div ref={view} key={stack.length} className="apps-screen" tabIndex={-1} data-app-screen="">
        {top && (
          <header className="apps-screen-header">
            <Button look="quiet" size="small" onClick={() => go(stack.slice(0, -1))}>
              ← {stack.at(-2)?.title ?? 'Back'}
            </Button>
            <h2>{top.title}</h2>
          </header>
        )}
        <Blocks blocks={opening} />
        {stats.length > 0 && (
          <div className="apps-stats">
            {stats.map((stat, index) => (
              <StatCard key={index} {...stat} />
            ))}
          </div>
        )}
        <Blocks blocks={blocks.slice(opening.length).filter(block => block.type !== 'stat')} />
      </div>
    </ScreenHostContext>
  )
}
