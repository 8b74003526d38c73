/** Runs in a page: the sample screen with 5,000 rows, under a host that writes down what it is told. */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { AppExperienceView } from '../../src/renderer/apps/screen/AppExperienceView'
import { sampleScreen } from '../../src/renderer/apps/screen/sampleScreen'
import '../../src/renderer/look/theme.css'

const holder = document.body.appendChild(document.createElement('main'))
holder.style.cssText =
  'position: fixed; inset: 0; padding: 24px; overflow: auto; background: var(--background)'
const page = createRoot(holder)
const heard: unknown[] = []
const hear = (what: unknown) => heard.push(what)

export function showScreen({ canAct }: { canAct: boolean }) {
  const callbacks = canAct && {
    onAction: hear,
    onEmail: hear,
    onMutate: async (change: { values: Record<string, string> }) =>
      change.values.name === 'Taken' ? { ok: false, error: 'That name is taken.' } : { ok: hear(change) > 0 },
    onMakeView: async () => ({ ok: true, slug: 'best', name: 'Best fit', count: 2 }),
  }
  flushSync(() => page.render(<AppExperienceView experience={sampleScreen(5000)} {...callbacks} />))
}

Object.assign(window, { showScreen, heard })
