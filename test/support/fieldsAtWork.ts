/** Spoken actions on a page with one field of interest: the element marked `data-it`. */
import type { Fields } from '../../src/lib/base/json/fields'
import { pageActionsAtWork } from './pageActionsAtWork'

/** `data-it="2,7"` focuses the field and selects that stretch; `data-it="focus"` only focuses it. */
const PREPARE = `<script>
  const it = document.querySelector('[data-it]')
  const [start, end = start] = it?.dataset.it.match(/\\d+/g) ?? []
  if (it?.dataset.it) it.focus()
  if (start && it.isContentEditable) getSelection().setBaseAndExtent(it.firstChild, start, it.firstChild, end)
  else if (start) it.setSelectionRange(start, end)
  const events = []
  for (const name of ['click', 'input', 'change'])
    addEventListener(name, ({ inputType, data }) => events.push([name, inputType, data].filter(Boolean).join(' ')))
</script>`

export function fieldsAtWork() {
  const open = pageActionsAtWork()

  return async function openFields(html: string) {
    const shown = await open(html + PREPARE)
    return {
      ...shown,
      /** The message or the error for the person. */
      async say(kind: string, fields?: Fields) {
        const { ok, message, error } = await shown.act(kind, fields)
        return ok ? message : error
      },
      /** The field's value, or its markup. */
      held: () => shown.page.evaluate<string>('it.value ?? it.innerHTML'),
      /** Events that reached the window. */
      events: () => shown.page.evaluate<string[]>('events'),
      hasFocus: () => shown.page.evaluate<boolean>('document.activeElement === it'),
    }
  }
}
