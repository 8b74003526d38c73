import { ArrowRight } from 'lucide-react'
import { type ReactNode, useEffect, useId, useMemo, useRef, useState } from 'react'
import type { FeedVisual } from '../../../lib/feed/view/records'
import type { AppExperience } from '../../../types'
import { lazyView } from '../../ui'
import { TextButton } from '../parts'
import { useFeed } from '../sessionContext'
import './visual.css'

type VisualOf<Kind> = Extract<FeedVisual, { kind: Kind }>

const AppExperienceView = lazyView(
  async () => (await import('../../apps/screen/AppExperienceView')).AppExperienceView,
)

const CODE_LINES = 14
const CHART_HEIGHT = 260

/** A card's one small picture. */
export function CardVisual({ visual }: { visual: FeedVisual }) {
  if (visual.kind === 'image') return <ImageVisual key={visual.src} {...visual} />
  return (
    <figure
      className="feed-visual"
      data-visual={visual.kind}
      aria-label={(visual.kind === 'chart' && visual.title) || undefined}
    >
      {contentOf(visual)}
      {'caption' in visual && visual.kind !== 'chart' && visual.caption && (
        <figcaption>{visual.caption}</figcaption>
      )}
    </figure>
  )
}

function contentOf(visual: Exclude<FeedVisual, { kind: 'image' }>): ReactNode {
  switch (visual.kind) {
    case 'metric':
      return (
        <>
          <strong>{visual.value}</strong>
          <small>{visual.label}</small>
          {visual.change && <span className="feed-tag">{visual.change}</span>}
        </>
      )
    case 'chart':
      return <ChartVisual visual={visual} />
    case 'before_after':
      return (
        <>
          <p>
            <small>Before</small>
            {visual.before}
          </p>
          <ArrowRight />
          <p>
            <small>After</small>
            {visual.after}
          </p>
        </>
      )
    case 'steps':
      return (
        <ol>
          {visual.steps.map((step, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            <li key={at}>{step}</li>
          ))}
        </ol>
      )
    case 'code':
      return <CodeVisual {...visual} />
    case 'drawing':
      return (
        <img src={pictureOf(visual.svg)} alt={visual.alt} decoding="async" referrerPolicy="no-referrer" />
      )
  }
}

/** A lone surrogate can't be encoded. */
const pictureOf = (svg: string) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg.replace(/\p{Surrogate}/gu, ''))}`

function ChartVisual({ visual }: { visual: VisualOf<'chart'> }) {
  const experience = useMemo((): AppExperience => {
    const { chart, title, unit, caption, data } = visual
    const series = [{ color: null, points: data }]
    return {
      entry: [
        {
          type: 'chart',
          kind: chart,
          title: title || undefined,
          unit: unit ?? undefined,
          caption: caption ?? undefined,
          series,
        },
      ],
      details: {},
    }
  }, [visual])
  return (
    <NearViewportMount minHeight={CHART_HEIGHT}>
      <AppExperienceView experience={experience} />
    </NearViewportMount>
  )
}

/** Its room is taken before it has loaded, so that nothing jumps. */
function ImageVisual({ src, alt }: VisualOf<'image'>) {
  const { client } = useFeed()
  const [url, setUrl] = useState<string | null>()
  useEffect(() => void client.image(src).then(setUrl), [client, src])
  if (url === null) return null
  return (
    <figure className="feed-visual" data-visual="image" aria-busy={!url}>
      {url && <img src={url} alt={alt} decoding="async" />}
    </figure>
  )
}

function CodeVisual({ code, language }: VisualOf<'code'>) {
  const [isWhole, setIsWhole] = useState(false)
  const id = useId()
  const lines = code.split('\n')
  return (
    <>
      {language && <span className="feed-tag">{language}</span>}
      <pre id={id}>{isWhole ? code : lines.slice(0, CODE_LINES).join('\n')}</pre>
      {lines.length > CODE_LINES && (
        <TextButton aria-expanded={isWhole} aria-controls={id} onClick={() => setIsWhole(!isWhole)}>
          {isWhole ? 'Show less' : 'Details'}
        </TextButton>
      )}
    </>
  )
}

/** Draws `children` only near the screen, and otherwise keeps their last height. */
function NearViewportMount({ minHeight, children }: { minHeight: number; children: ReactNode }) {
  const holder = useRef<HTMLDivElement>(null)
  const [{ isNear, height }, setSight] = useState({ isNear: false, height: minHeight })
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        const { isIntersecting, boundingClientRect } = entries.at(-1)!
        setSight({ isNear: isIntersecting, height: boundingClientRect.height })
      },
      { root: holder.current!.closest('.feed-scroller'), rootMargin: '240px 0px' },
    )
    observer.observe(holder.current!)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={holder} style={{ minHeight: isNear ? minHeight : height }}>
      {isNear && children}
    </div>
  )
}
