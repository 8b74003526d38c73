import { followUpMission } from '../../../../../lib/docs/blocks/missionRun'
import { configFence } from '../../../../../lib/docs/markdown/embeds'
import { element } from '../../editing/caret'
import { drawMarkdown } from '../../roundTrip/drawMarkdown'
import { withoutEdits } from '../../roundTrip/editWatch'
import type { Surface } from '../../surface'
import { blockConfig } from '../blockConfig'
import { keepEventsInside, partOf } from '../blockDisplay'

/** Asks for a note, and adds a mission below that carries on from this one. */
export function openSteerForm(block: HTMLElement, surface: Surface): void {
  if (!block.querySelector('[data-md-steer-form]'))
    withoutEdits(surface.root, () => block.append(steerForm(block, surface)))
  block.querySelector<HTMLElement>('[data-md-steer-note]')!.focus()
}

function steerForm(block: HTMLElement, surface: Surface): HTMLFormElement {
  const note = Object.assign(element('textarea'), { rows: 3, placeholder: 'Add a note for the follow-up' })
  const confirm = Object.assign(element('button', 'Add follow-up'), { disabled: true })
  const cancel = Object.assign(element('button', 'Cancel'), { type: 'button' })
  const form = element(
    'form',
    element('label', 'What should the next run change or answer?', note),
    confirm,
    cancel,
  )
  for (const [name, part] of Object.entries({ form, note, confirm, cancel }))
    part.setAttribute(`data-md-steer-${name}`, '')

  function close() {
    withoutEdits(surface.root, () => form.remove())
    partOf(block, 'steer')?.focus()
  }

  keepEventsInside(form)
  note.addEventListener('input', () => confirm.toggleAttribute('disabled', !note.value.trim()))
  cancel.addEventListener('click', close)
  form.addEventListener('keydown', event => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    close()
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    close()
    const fence = configFence('mission', followUpMission(note.value, blockConfig(block)))
    surface.edit(() => block.after(drawMarkdown(fence)))
  })
  return form
}
