import { SlidersHorizontal } from 'lucide-react'
import { useStore } from 'zustand'
import { Button, IconButton, Popover } from '../../ui'
import { POLICY_CHOICES } from '../model/policy'
import { readable } from '../model/taskLines'
import { useBoardSession } from './boardContext'

const NAMES = Object.keys(POLICY_CHOICES) as (keyof typeof POLICY_CHOICES)[]

/** Who drives a task, who reviews it, for how long, and how far they go alone. */
export function PolicyControls() {
  const { policy } = useBoardSession()
  const chosen = useStore(policy)
  return (
    <Popover
      label="Execution policy"
      align="end"
      trigger={<IconButton label="Execution policy" icon={<SlidersHorizontal />} />}
    >
      <div className="tasks-policy" data-task-operate-controls="true">
        {NAMES.map(name => (
          <fieldset key={name}>
            <legend>{readable(name)}</legend>
            {POLICY_CHOICES[name].map(choice => (
              <Button
                key={choice}
                look="quiet"
                size="small"
                aria-pressed={choice === chosen[name]}
                onClick={() => policy.setState({ [name]: choice })}
              >
                {readable(choice)}
              </Button>
            ))}
          </fieldset>
        ))}
      </div>
    </Popover>
  )
}
