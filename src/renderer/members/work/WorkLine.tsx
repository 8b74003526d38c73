import { Check, CircleAlert, CircleSlash } from 'lucide-react'
import type { ComponentProps } from 'react'
import { useElapsedLabel } from '../../chat/model'
import { Spinner } from '../../ui'
import './work.css'
import type { WorkRow } from './workRows'

const STATES = {
  running: { word: 'Working', Mark: Spinner },
  needs_you: { word: 'Needs you', Mark: CircleAlert },
  blocked: { word: 'Blocked', Mark: CircleAlert },
  finished: { word: 'Done', Mark: Check },
  stopped: { word: 'Stopped', Mark: CircleSlash },
}

type WorkLineProps = Pick<WorkRow, 'state' | 'who' | 'what' | 'startedAt'> & ComponentProps<'button'>

export function WorkLine({ state, who, what, startedAt, ...button }: WorkLineProps) {
  const { word, Mark } = STATES[state]
  const elapsed = useElapsedLabel(startedAt, state === 'running')
  return (
    <button type="button" className="members-work-line" data-state={state} title={what} {...button}>
      <Mark />
      <strong>{who}</strong>
      <span>{what}</span>
      <small>{elapsed || (word !== what && word)}</small>
    </button>
  )
}
