import { MINUTE_MS } from '../../../lib/base/durations'
import { AllWorkList } from './AllWorkList'
import type { AllWorkRow } from './AllWorkView'

const nothing = () => {}
const ago = (minutes: number) => Date.now() - minutes * MINUTE_MS
const work: AllWorkRow[] = [
  { key: 'a', state: 'running', at: ago(2), who: 'Ada', slug: 'ada', what: 'Checking the valves of bed C' },
  {
    key: 'b',
    state: 'new',
    at: ago(40),
    who: 'Bo',
    slug: 'bo',
    seenKey: 'b',
    what: 'Seed order',
    result: 'Twelve kinds, 38 €',
  },
  { key: 'c', state: 'stopped', at: ago(3000), who: 'Night run', what: 'Weather report' },
]

export const Some = () => <AllWorkList work={work} onBack={nothing} onSeen={nothing} onOpenChat={nothing} />
export const None = () => <AllWorkList work={[]} onBack={nothing} onSeen={nothing} onOpenChat={nothing} />
