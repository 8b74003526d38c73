/**
 * An app inside a document. Its panel lives in a shadow root, where the editor neither sees it change nor styles it as
 * prose. One panel is open at a time.
 */
import { createRoot } from 'react-dom/client'
import { textOf } from '../../../../../lib/base/json/fields'
import { parseConfig } from '../../../../../lib/docs/markdown/embeds'
import { escapeHtml, tag } from '../../../../../lib/docs/markdown/markup'
import { element } from '../../editing/caret'
import type { Surface } from '../../surface'
import { blockConfig, writeBlockFence } from '../blockConfig'
import { keepEventsInside, partOf, showInBlock } from '../blockDisplay'
import { AppBlockPicker } from './AppBlockPicker'

const SHOW = 'Show app'

let open: { block: HTMLElement; close: () => void } | undefined

export function renderAppCard(body: string): string {
  const slug = textOf(parseConfig(body)?.slug)
  const card =
    tag('span', { 'data-md-block-kind': true }, 'app') +
    tag('span', { 'data-md-block-config': true }, escapeHtml(slug || 'No app chosen')) +
    tag('button', { type: 'button', 'data-md-block-open-app': true, 'aria-expanded': 'false' }, SHOW)
  return tag('div', { 'data-md-block-card': true }, card) + tag('div', { 'data-md-app-host': true }, '')
}

/** An app that a person has made has a name, but its slug is a mere number. */
export async function showAppName(block: HTMLElement, surface: Surface): Promise<void> {
  const { bridge, projectPath } = surface.host
  const slug = textOf(blockConfig(block).slug)
  if (!slug || !projectPath) return
  const listed = await bridge.listApps(projectPath).catch(() => undefined)
  const name = listed?.ok && listed.apps.find(app => app.slug === slug)?.name
  if (blockConfig(block).slug === slug) showInBlock(block, surface, 'config', name || slug)
}

export function toggleAppPanel(block: HTMLElement, surface: Surface): void {
  const wasOpen = open?.block === block
  open?.close()
  const host = block.querySelector<HTMLElement>('[data-md-app-host]')
  if (wasOpen || !host) return

  const control = partOf(block, 'open-app')!
  const shadow = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
  const container = element('div')
  const sheets = document.querySelectorAll('style, link[rel="stylesheet"]')
  shadow.replaceChildren(...Array.from(sheets, sheet => sheet.cloneNode(true)), container)
  const panel = createRoot(container)
  keepEventsInside(container)
  // A block that leaves the page, alone or with its document, shrinks to nothing.
  const leaving = new ResizeObserver(() => host.isConnected || close())
  leaving.observe(host)

  function close() {
    open = undefined
    leaving.disconnect()
    panel.unmount()
    shadow.replaceChildren()
    control.ariaExpanded = 'false'
    control.textContent = SHOW
  }

  function pick(slug: string) {
    surface.edit(() => writeBlockFence(block, { ...blockConfig(block), slug }))
    void showAppName(block, surface)
    draw()
  }

  function leave() {
    close()
    control.focus()
  }

  function draw() {
    const { bridge, projectPath } = surface.host
    const slug = textOf(blockConfig(block).slug)
    panel.render(
      <AppBlockPicker bridge={bridge} projectPath={projectPath} slug={slug} onPick={pick} onClose={leave} />,
    )
  }

  open = { block, close }
  control.ariaExpanded = 'true'
  control.textContent = 'Hide app'
  draw()
}
