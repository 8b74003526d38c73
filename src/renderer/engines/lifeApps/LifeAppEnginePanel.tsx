import { useState } from 'react'
import { Group, Row, Select } from '../../settings'
import { LIFE_APP_ENGINES, readLifeAppEngine, writeLifeAppEngine } from './lifeAppEngine'

/** The chats beside these apps have no picker of their own. */
export function LifeAppEnginePanel() {
  const [engine, setEngine] = useState(readLifeAppEngine)
  return (
    <Group title="Apps">
      <Row
        title="Inbox, Calendar, CRM and Studio ask"
        controls={
          <Select
            label="Engine for app chats"
            options={LIFE_APP_ENGINES}
            value={engine}
            onChange={chosen => {
              writeLifeAppEngine(chosen)
              setEngine(chosen)
            }}
          />
        }
      />
    </Group>
  )
}
