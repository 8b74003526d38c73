import { useLayoutEffect, useRef, useState } from 'react'
import type { AppBlock, AppExperience } from '../../../types'
import { Button } from '../../ui'
import { Blocks } from './Blocks'
import { StatCard } from './cards/StatCard'
import { type ScreenCallbacks, type ScreenHost, ScreenHostContext } from './screenHost'
import './screen.css'

export interface AppExperienceViewProps extends ScreenCallbacks {
  /** Another record, even an equal one, leads back to the first screen. */
  experience: AppExperience
}

interface Opened {
  title: string
  blocks: AppBlock[]
}

/** Any screen that is made of blocks. It fills the width that it is given; without callbacks it only shows. */
export function AppExperienceView({ experience, ...callbacks }: AppExperienceViewProps) {
  const [tableMemo] = useState<ScreenHost['tableMemo']>(() => new Map())
  const [path, setPath] = useState<{ experience: AppExperience; stack: Opened[] }>()
  const stack = path?.experience === experience ? path.stack : []
  const top = stack.at(-1)
  const blocks = top?.blocks ?? experience.entry
  const stats = blocks.filter(block => block.type === 'stat')
  // What is said before the first figure, such as that they are a sample, has to be read before them.
  const opening = stats.length > 0 && blocks[0]?.type === 'note' ? blocks.slice(0, 1) : []

  // What was pressed has gone with its screen, and a long list may have been scrolled far down.
  const view = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!path) return
    view.current?.focus({ preventScroll: true })
    view.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })
  }, [path])

  const opener: ScreenHost['opener'] = (id, title) => {
    const opened = Object.hasOwn(experience.details, id) ? experience.details[id]! : []
    if (opened.length > 0) return () => setPath({ experience, stack: [...stack, { title, blocks: opened }] })
  }

  return (
    <ScreenHostContext value={{ ...callbacks, opener, tableMemo }}>
      <div ref={view} key={stack.length} className="apps-screen" tabIndex={-1} data-app-screen="">
        {top && (
          <header className="apps-screen-header">
            <Button
              look="quiet"
              size="small"
              onClick={() => setPath({ experience, stack: stack.slice(0, -1) })}
            >
              ← {stack.at(-2)?.title ?? 'Back'}
            </Button>
            <h2>{top.title}</h2>
          </header>
        )}
        <Blocks blocks={opening} />
        {stats.length > 0 && (
          <div className="apps-stats">
            {stats.map((stat, place) => (
              <StatCard key={place} {...stat} />
            ))}
          </div>
        )}
        <Blocks blocks={blocks.slice(opening.length).filter(block => block.type !== 'stat')} />
      </div>
    </ScreenHostContext>
  )
}
