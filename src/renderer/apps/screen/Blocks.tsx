import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { validateExternalUrl } from '../../../lib/base/text/webAddress'
import type { AppBlock } from '../../../types'
import { sanitizeRenderedHtml } from '../../docs/editor/roundTrip/sanitize'
import { ActionButtons, Teammates } from './actions'
import { DataCard } from './cards/DataCard'
import { FormBlock } from './FormBlock'
import { Board, ItemList } from './items'
import { useScreenHost } from './screenHost'
import { TableBlock } from './table/TableBlock'
import './documentBlocks.css'

export const Blocks = ({ blocks }: { blocks: AppBlock[] }) =>
  blocks.map((block, index) => <Block key={index} block={block} index={index} />)

function Block({ block, index }: { block: AppBlock; index: number }) {
  const { onAction, onMutate } = useScreenHost()
  const titled = (content: ReactNode, className = '') => (
    <section className={`apps-group ${className}`}>
      {'title' in block && <h2 className="apps-group-title">{block.title}</h2>}
      {content}
    </section>
  )

  switch (block.type) {
    case 'note':
      return (
        <p className="apps-note" data-tone={block.tone}>
          {block.text}
        </p>
      )
    case 'text':
      return <p className="apps-text">{block.text}</p>
    case 'heading': {
      const Heading = block.level <= 1 ? 'h1' : block.level === 2 ? 'h2' : 'h3'
      return <Heading className="apps-heading">{block.text}</Heading>
    }
    case 'html':
      return titled(<Markup html={block.html} />, 'app-html')
    case 'section':
      return titled(<Blocks blocks={block.blocks} />, 'apps-section')
    case 'list':
      return titled(<ItemList items={block.items} />)
    case 'board':
      return titled(<Board columns={block.columns} />)
    case 'table': {
      const memoKey = `${index}:${block.title ?? ''}`
      return titled(<TableBlock key={memoKey} table={block} memoKey={memoKey} />)
    }
    case 'actions':
      return onAction && titled(<ActionButtons actions={block.actions} />)
    case 'agents':
      return onAction && titled(<Teammates members={block.members} onAction={onAction} />)
    case 'form':
      // The key keeps text typed for one record from being sent for another.
      return (onAction || onMutate) && <FormBlock key={`${block.op}:${block.identifier}`} form={block} />
    case 'detail':
      return (
        <section className="apps-card apps-detail">
          <header>
            {block.title && <h3>{block.title}</h3>}
            {block.subtitle && <div className="apps-caption">{block.subtitle}</div>}
          </header>
          <dl>
            {block.fields.map(({ label, value }, row) => (
              <div key={row}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
          {block.note && <p>{block.note}</p>}
          {onAction && block.actions.length > 0 && <ActionButtons actions={block.actions} />}
        </section>
      )
    case 'unsupported':
      return (
        <div className="apps-card apps-unsupported">
          {block.title && <div className="apps-card-title">{block.title}</div>}
          This block can't be shown yet.
        </div>
      )
    default:
      return <DataCard block={block} />
  }
}

function Markup({ html }: { html: string }) {
  const holder = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const nodes = sanitizeRenderedHtml(html)
    // Relative links don't work, as a screen has no folder.
    for (const link of nodes.querySelectorAll('a[href]'))
      if (!validateExternalUrl(link.getAttribute('href'))) link.replaceWith(...link.childNodes)
    holder.current!.replaceChildren(nodes)
  }, [html])
  return <div ref={holder} />
}
